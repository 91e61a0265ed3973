#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class BreakApartEnemy;
class SegmentRig;
class SolverComponent;

/// A limb that the walker stands on: its foot steps after the hull by itself.
class PosedLimb : public Behaviour {
 public:
  Ref<BreakApartEnemy> owner;
  Ref<SolverComponent> solver;                 ///< its foot
  Ref<SegmentRig> solverChain;                 ///< what bends it to there
  std::vector<Ref<Transform>> bones;           ///< its joints
  std::vector<Ref<Transform>> poseTransforms;  ///< one for each: how it stands at first

  /// From now on it stands on its foot.
  void Hold();
  /// It stands below the hull again, wherever it was carried.
  void RestorePose();
  /// Each physics step on the ground. Lifted too high, its foot comes back below the hull.
  void Step();

 protected:
  void Start() override;

 private:
  void TakePose();

  Vector3 savedLocalPosition_;
  Quaternion savedLocalRotation_ = Quaternion::Identity;
  float nextSnapTime_ = 0;  ///< game time

  TYPE(PosedLimb, Behaviour)
};

}  // namespace halvorn
