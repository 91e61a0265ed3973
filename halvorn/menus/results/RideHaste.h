#pragma once

namespace halvorn {

/// How fast he wants to ride. Whoever knows the way holds the key that chose it, and is there
/// sooner. Where a press counts as held, one on the way does so to its end.
class RideHaste {
 public:
  /// In each frame. True when he has just found out how to be quicker.
  bool Follow(bool isOnTheWay);
  float Pace() const { return pace_; }  ///< times the ride's own

  static bool IsToBeTold();

 private:
  float pace_ = 1;
  bool isPressed_ = false;  ///< once, which is enough for him
  float heldFor_ = 0;       ///< seconds
};

}  // namespace halvorn
