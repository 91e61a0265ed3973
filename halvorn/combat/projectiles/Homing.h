#pragma once

#include <optional>

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class Projectile;

/// Whom a shot flies after, by its weapon's rules.
class Homing {
 public:
  bool hasGivenUp = false;

  /// Where it has to fly to now; nowhere while it has found nobody. By a frame or a step; `age` is
  /// that of the shot, in seconds.
  std::optional<Vector3> Goal(const Projectile& shot, float age, float seconds);
  bool HasTarget() const { return bool(target_); }

  /// What the player looks at.
  static Vector3 AimPoint();

 private:
  Ref<Transform> target_;
  float searchPause_ = 0;  ///< seconds until it looks for somebody
};

}  // namespace halvorn
