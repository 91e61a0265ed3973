#pragma once

namespace halvorn {

class WeaponItem;

/// What changes the longer a weapon fires, and comes back while it rests.
struct FiringHeat {
  float spread = 0;  ///< taken off its accuracy
  float pause = 0;   ///< seconds more, or less, between two shots
  float shake = 0;   ///< of the player's eye, on top of each shot's own

  void WarmUp(const WeaponItem& weapon);    ///< by a frame
  void CoolDown(const WeaponItem& weapon);  ///< the same
};

}  // namespace halvorn
