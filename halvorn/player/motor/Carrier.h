#pragma once

#include <optional>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class Transform;
}

namespace halvorn {

/// What takes the player along: the platform that he stands on, or has hopped off and is still
/// above.
class Carrier {
 public:
  Ref<Transform> Platform() const { return platform_; }
  bool IsBelowFeet() const { return platform_ && !hops_; }
  bool IsHoppedOn() const { return platform_ && hops_; }

  void Receive(Ref<Transform> platform);  ///< he lands on it; null for ground that stays
  void LetHop();
  void LetGo();
  /// Wherever it goes until he is free to move: it doesn't take him there afterwards.
  void Forget();

  /// Metres that he has to go to stand on it, or above it, as he did before it moved.
  std::optional<Vector3> WayFrom(Vector3 feet) const;
  /// He has gone as far as he goes in this step. Returns by how many degrees it has turned below
  /// his feet.
  float Settle(Vector3 feet);

 private:
  Ref<Transform> platform_;
  bool hops_ = false;
  std::optional<Vector3> place_;  ///< on it; none until a step has ended there
  float yaw_ = 0;                 ///< of it, then
};

}  // namespace halvorn
