#pragma once

#include <map>
#include <string>

namespace halvorn {

class WeaponItem;

/// What each weapon has done for somebody so far: he learns it in his fights, and goes by it.
class Practice {
 public:
  void Use(const WeaponItem& weapon, float seconds);
  void Hurt(const WeaponItem& weapon, float health);
  /// Health that it takes from machines in a second. He hopes for much from what he hardly knows.
  float Worth(const WeaponItem& weapon) const;

 private:
  struct Record {
    float seconds = 0, health = 0;
  };
  std::map<std::string, Record> records_;  ///< by name
};

}  // namespace halvorn
