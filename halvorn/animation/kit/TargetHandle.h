#pragma once

#include "engine/base/Quaternion.h"
#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/MotionKit.h"

namespace halvorn {

/// Base of what reaches for something: a target that it follows, or a pose that its owner sets.
/// Without either it rests where `localOffset` says.
class TargetHandle : public MotionKitBehaviour {
 public:
  TargetHandle() { order = 1; }

  Ref<Transform> target;
  Vector3 localOffset = Vector3::Right;  ///< where it rests, in its own space
  Quaternion localRotation = Quaternion::Identity;
  float maxDistance = 0;     ///< metres that it can reach
  bool clampToReach = true;  ///< otherwise it stretches

  /// Turns the axes about which it bends: a body that lies on its back must not bend its knees into
  /// the ground.
  Quaternion frameTurn = Quaternion::Identity;

  // What it was given, and what it made of that.
  Vector3 targetPosition;
  Quaternion targetRotation = Quaternion::Identity;
  Vector3 outputPosition;  ///< where its end really is
  float reachRatio = 0;    ///< 1 is stretched out

  bool needsRebuild = true;  ///< sizes have changed: the next pass works out what depends on them
  bool needsReset = true;    ///< it was put elsewhere: the next pass poses it at once

  void MarkDirty() { needsRebuild = true; }
  virtual void SetTarget(Vector3 position, Quaternion rotation);
  /// Takes the rest pose as if it lay in the parent's space.
  void SnapToParentPose();
  /// Brings `outputPosition` as near to the target as it can reach.
  void ClampToReach();

  /// Goes on from where something else, say physics, has left what it moves. Gives the place of its
  /// end.
  virtual Vector3 TakePose() { return outputPosition; }

  void KitUpdate(float dt) override;

 protected:
  void OnEnable() override;
  void OnFieldsChanged() override { MarkDirty(); }

  // Overridden ones clear the flag by calling these.
  virtual void Rebuild();
  virtual void ResetPose() { needsReset = false; }
  void RunHooks();

 private:
  void Rest();

  bool rests_ = true;  ///< nobody has set its target

  TYPE(TargetHandle, MotionKitBehaviour)
};

}  // namespace halvorn
