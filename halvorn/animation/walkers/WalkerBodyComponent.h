#pragma once

#include <vector>

#include "halvorn/animation/kit/MotionKit.h"
#include "halvorn/animation/walkers/BipedWalker.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class SolverComponent;
class TargetHandle;

/// How its legs make one another step.
enum class WalkerGait {
  Usual,       ///< up to three in turn; of more, the first half and then the second
  Pair,        ///< two, never both in the air
  Alternating  ///< the first two, then the next two
};

/// A body that its legs carry: each SolverComponent below it is one. Whoever steers it writes the
/// target and the speed.
class WalkerBodyComponent : public MotionKitBehaviour {
 public:
  static constexpr float kStraighten = 150;  ///< degrees per second, as whoever gets up last

  WalkerBodyComponent();

  BipedWalker walker;
  WalkerGait gait = WalkerGait::Usual;
  float walkSpeed = 2;  ///< metres per second
  bool carries = true;  ///< false: something else moves the body, and its legs only keep up

  Ref<Transform> visual;  ///< its hull, if that moves apart from it; see BipedWalker::visualOffset

  Ref<Transform> followSource;  ///< then: what its legs step round with; none for the body itself

  /// At least a third of a second ahead, or it slows down. Its height doesn't count.
  Vector3 walkerTargetPosition;
  Quaternion walkerTargetRotation = Quaternion::Identity;

  /// Has the ground found in another way.
  void SetGroundProbe(std::shared_ptr<GroundProbe> probe);
  /// Legs have come, gone or changed their size.
  void Rewire() { needsRewire_ = true; }
  /// Stands with all feet below it where it is now.
  void ResetBody();
  /// Stands up from however it lies, within some `seconds`.
  void Rise(float seconds);
  bool IsRising() const { return walker.effort < 1; }
  bool IsResting() const { return resting_ > kRestTime; }
  const std::vector<Ref<TargetHandle>>& LegHandles() const { return handles_; }

  void KitUpdate(float dt) override;

 protected:
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  static constexpr float kRestTime = 0.5f;  // seconds without any motion until it stops working

  void WireLegs();
  void Tune(float length);
  void ReadBody();
  Quaternion Upright() const;
  bool HasJumped(Vector3 before, float dt) const;
  void TurnLegs(float dt);
  void PlaceVisual();
  void DrawHistories() const;
  void PoseLegs(float dt);
  bool IsStill() const;
  float Due(float dt);

  Ref<Rigidbody> body_;
  std::vector<Ref<SolverComponent>> solvers_;
  std::vector<Ref<TargetHandle>> handles_;  ///< one for each of the walker's legs
  std::shared_ptr<GroundProbe> groundProbe_ = std::make_shared<RaycastGroundProbe>();
  BipedWalker set_;  ///< as it was set, for legs of 1.3 m and a body that isn't scaled
  bool needsRewire_ = true;
  Vector3 visualPositionOffset_;
  Quaternion visualRotationOffset_ = Quaternion::Identity;
  float riseTime_ = 1;
  float resting_ = 0;      ///< seconds
  float stoodHeight_ = 0;  ///< metres that its last step meant it to stand at
  float missed_ = 0;       ///< seconds since its last step, far away

  TYPE(WalkerBodyComponent, MotionKitBehaviour)
};

}  // namespace halvorn
