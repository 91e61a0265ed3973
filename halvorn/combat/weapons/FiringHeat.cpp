/*
 * Moves three running values of a weapon on by one frame: growth drives each towards its own
 * limit, and recovery takes a share of what is left from each, so that it falls fast at first and
 * then slowly.
 */
#include "halvorn/combat/weapons/FiringHeat.h"

#include <cmath>

#include "engine/base/Time.h"
#include "halvorn/combat/weapons/WeaponItem.h"

namespace halvorn {

void FiringHeat::WarmUp(const WeaponItem& weapon) {
  const auto grow = [](float& heat, float rate, float limit) {  // which lies on either side of 0
    if (rate > 0) heat = Mathf::Min(heat + rate * Time::deltaTime, limit);
    if (rate < 0) heat = Mathf::Max(heat + rate * Time::deltaTime, limit);
  };
  grow(spread, weapon.spreadGrowth, weapon.spreadLimit);
  grow(pause, weapon.delayGrowth, weapon.delayLimit);
  grow(shake, weapon.shakeGrowth, weapon.shakeLimit);
}

void FiringHeat::CoolDown(const WeaponItem& weapon) {
  const auto cool = [](float& heat, float recovery) {
    heat -= heat * Mathf::Clamp01(Time::deltaTime * recovery);
    // A share below 1 never gets to 0 by itself. Without recovery the value stays.
    if (recovery > 0 && std::fabs(heat) < 0.005f) heat = 0;
  };
  cool(spread, weapon.spreadRecovery);
  cool(pause, weapon.delayRecovery);
  cool(shake, weapon.shakeRecovery);
}

}  // namespace halvorn
