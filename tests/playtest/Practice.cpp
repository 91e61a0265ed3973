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
  constexpr float kHope = 8, kTrial = 10;  // health a second; seconds
  const auto found = records_.find(weapon.displayNameFallback);
  const Record record = found == records_.end() ? Record() : found->second;
  return (record.health + kHope * kTrial) / (record.seconds + kTrial);
}

}  // namespace halvorn
