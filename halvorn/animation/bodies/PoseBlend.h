#pragma once

#include <vector>

#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/MotionKit.h"

namespace halvorn {

class PoseBlend;

/// Remembers for a PoseBlend what the animation has done, before anything else changes it.
class PoseSampler : public MotionKitBehaviour {
 public:
  Ref<PoseBlend> owner;

  void KitUpdate(float dt) override;

 private:
  TYPE(PoseSampler, MotionKitBehaviour)
};

/// Fades all that the motion kit does to the bones below it in and out. What it moves in fixed
/// steps, such as the legs of walkers, goes on as it is.
class PoseBlend : public MotionKitBehaviour {
 public:
  PoseBlend() { order = 100; }

  float weight = 1;            ///< 0 keeps the animation's pose, 1 the kit's
  int samplerOrder = -100500;  ///< before all that is to be faded
  /// Otherwise bones that no clip moves drift along with the kit. What swings on a spring has to:
  /// it goes on from where it is.
  bool restoreEachFrame = true;
  bool skipOwnObject = true;
  Vector3 rootOffset;  ///< moves the first bone of the animation's pose

  void Sample();
  void KitUpdate(float dt) override;

 protected:
  void OnEnable() override;
  void Start() override;
  void Update() override;

 private:
  struct PoseRecord {
    Ref<Transform> transform;
    Vector3 localPosition;
    Quaternion localRotation;
    Vector3 shownPosition{};  ///< once all have moved it
    Quaternion shownRotation{};

    void Restore() const;
  };
  std::vector<PoseRecord> records_;

  TYPE(PoseBlend, MotionKitBehaviour)
};

}  // namespace halvorn
