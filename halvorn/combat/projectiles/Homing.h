#pragma once

#include <optional>

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class Projectile;
class StunnableBody;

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
  /// Where a machine can be hurt; none if it can't. Some are shut for a while. A great one is
  /// large: of what it shows now, the nearest.
  static Ref<Transform> WeakSpot(const StunnableBody& machine, Vector3 from);

 private:
  Ref<Transform> target_;
  float searchPause_ = 0;  ///< seconds until it looks for somebody
};

}  // namespace halvorn
