/*
 * Counts shots against a weapon's limits: one counter runs up until a rest falls due, the other
 * runs down through the shots of one pull.
 */
#include "halvorn/combat/weapons/Volley.h"

#include "engine/base/Time.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

void Volley::Count(const WeaponItem& weapon) {
  if (weapon.volleySize > 0 && ++shots_ >= weapon.volleySize)
    readyTime_ = Time::time + weapon.volleyCooldown;
}

void Volley::Break(const WeaponItem& weapon) {
  shots_ = weapon.volleySize;
  readyTime_ = Time::time;
}

bool Volley::IsOver(const WeaponItem& weapon) const {
  return weapon.volleySize > 0 && shots_ >= weapon.volleySize;
}

bool Volley::EndRest() {
  if (!IsResting() || Time::time <= readyTime_) return false;
  *this = {};
  return true;
}

void Salvo::Count(const WeaponItem& weapon, float pause) {
  if (weapon.salvoCount <= 1) return;
  // With a salvoCount of 3, the first shot leaves 2, then 1, then 0; a further call begins anew
  // and leaves 2.
  shotsLeft_ = (shotsLeft_ > 0 ? shotsLeft_ : weapon.salvoCount) - 1;
  nextShotTime_ = Time::time + pause;
}

bool Salvo::IsNextDue() const { return shotsLeft_ > 0 && Time::time > nextShotTime_; }

}  // namespace halvorn
