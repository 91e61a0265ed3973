#include "tests/playtest/Practice.h"

#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

void Practice::Use(const WeaponItem& weapon, float seconds) {
  records_[weapon.displayNameFallback].seconds += seconds;
}

void Practice::Hurt(const WeaponItem& weapon, float health) {
  records_[weapon.displayNameFallback].health += health;
}

float Practice::Worth(const WeaponItem& weapon) const {
  constexpr float kTrial = 10;  // seconds
  // What he reads about it: some only pull, seize or shield.
  const bool hurts = weapon.damage > 0 || weapon.detonationDamage > 0 || weapon.kind == "Blades";
  const float hope = hurts ? 8 : 1;  // health a second
  const auto found = records_.find(weapon.displayNameFallback);
  const Record record = found == records_.end() ? Record() : found->second;
  return (record.health + hope * kTrial) / (record.seconds + kTrial);
}

}  // namespace halvorn
