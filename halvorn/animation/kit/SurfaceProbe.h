#pragma once

#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/GroundProbe.h"
#include "halvorn/animation/kit/MotionKit.h"
#include "halvorn/core/BindingReceiver.h"

namespace halvorn {

/// Marks the nearest surface along its own x axis: where an arm may lean on a wall, say.
class SurfaceProbe : public MotionKitBehaviour {
 public:
  SurfaceProbe() { order = 100; }

  Ref<Transform> marker;  ///< put there, its up along the normal; may be none
  LayerMask layerMask = kFirmLayers;
  float maxDistance = 30;  ///< metres

  // Stay as they were while nothing is in reach.
  bool found = false;
  RaycastHit bestHit;
  Vector3 probeOrigin;

  void KitUpdate(float dt) override;

 protected:
  void OnDrawGizmos() override;

 private:
  TYPE(SurfaceProbe, MotionKitBehaviour)
};

/// Pushes whatever body a SurfaceProbe has found, away from it.
class ProbeImpulse : public Behaviour, public BindingReceiver {
 public:
  Ref<SurfaceProbe> probe;  ///< none for the one beside it
  float strength = 1;       ///< newton seconds

  void Push();
  void Receive() override { Push(); }

 protected:
  void Awake() override;

 private:
  TYPE(ProbeImpulse, Behaviour)
};

/// How large its object is in the world: the length of its line, for who builds.
class ScaleProbe : public Behaviour {
 public:
  float scaleX = 0;

 protected:
  void Update() override;
  void OnDrawGizmos() override;

 private:
  TYPE(ScaleProbe, Behaviour)
};

/// Keeps something hovering over the ground below it.
class GroundFollower : public Behaviour {
 public:
  Ref<Transform> hoverTarget;
  float radius = 0;       ///< metres above the ground; also of the ball that feels for it
  float followSpeed = 2;  ///< share of the way per second
  LayerMask layerMask = kFirmLayers;

 protected:
  void Update() override;
  void OnDrawGizmos() override;

 private:
  TYPE(GroundFollower, Behaviour)
};

}  // namespace halvorn
