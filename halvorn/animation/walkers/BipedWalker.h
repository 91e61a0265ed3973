#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Finds the ground below a point.
struct GroundProbe {
  LayerMask layerMask = 0;
  float maxDistance = 3;  ///< metres

  bool hasHit = false;
  Vector3 groundPoint;
  Ref<Transform> ground;  ///< what was hit: a foot on it goes where it goes

  /// Begin at the height of the hips: a ceiling below the start would pass for ground.
  Vector3 Probe(Vector3 position, Vector3 up);
};

/// Turns a distance into a speed and a speed into a push, each with its limit.
struct CascadedGainController {
  float positionGain;       ///< metres per second for each metre
  float speedLimit;         ///< metres per second
  float speedGain;          ///< per second; above 1 / step, 50, it shakes
  float accelerationLimit;  ///< metres per second squared
};

/// One foot: it stands on what carries it, or swings to where it is needed next.
struct SteppingLeg {
  struct Link {
    int leg;  ///< whose urge to step changes
    float offset, gain;
  };

  Ref<Transform> transform;  ///< the hip
  Vector3 hipOffset;         ///< where the foot rests (not the hip), in the body's space
  float legLength = 1;       ///< metres, stretched
  float strideScale = 1;     ///< a stride goes half a leg to each side, times this
  float liftHeight = 0.25f;  ///< metres
  float swingDuration =
      0.3f;  ///< seconds at a stroll; 0.25 times the root of legLength looks right
  std::vector<Link> swingLinks, stanceLinks;

  bool planted = false;
  float plantedTime = 0;    ///< seconds
  float swingProgress = 1;  ///< 0 to 1
  float stepNeed = 0;       ///< how far it is from where it should be, in strides
  float stepUrge = 0;       ///< the highest one above 0 lifts
  Vector3 hipPosition, restFoot, stepTarget, footPosition, footVelocity;

  float StrideRadius() const { return legLength * 0.5f * strideScale; }
  float Stretch() const { return Vector3::Distance(hipPosition, footPosition) / legLength; }

  /// Looks where it would step now. `moving` is the body's velocity over the ground, `catching` the
  /// way to where a foot would catch it, `swing` the seconds that a step takes.
  void SupportUpdate(GroundProbe& probe, Vector3 moving, Vector3 catching, float swing);
  void Lift();
  /// Stands on the ground below a place, if it can reach that.
  void StandAt(Vector3 place, GroundProbe& probe);
  void StepUpdate(float swing, float dt);

 private:
  void Plant(const GroundProbe& found);
  void Swing();

  Vector3 liftPosition_;
  Vector3 liftOffset_;  ///< from the foot to its rest when it was lifted
  GroundProbe target_;  ///< what was found at stepTarget
  Ref<Transform> ground_;
  Vector3 placeOnGround_;  ///< in the ground's space
};

/// Holds a body up on its legs, moves it to where it should be and steps under it.
/// Works with numbers alone: its owner brings the body's state and takes force and torque.
class BipedWalker {
 public:
  // The limits of their pushes hold for each foot on the ground; that of turning for all together.
  CascadedGainController positionController{4, 2, 8, 6};
  CascadedGainController heightController{8, 4, 14, 25};
  CascadedGainController turnController{7, 5, 12, 60};  ///< in radians
  float crouchFactor = 0.85f;    ///< its height when its feet are a stride apart
  float swingTiltAngle = 0.07f;  ///< radians that it leans away from each foot in the air
  float leanGain = 0.35f;  ///< 0 stays level, 1 leans into a start and a stop as a runner does
  float groundAlign = 0;   ///< 0 stays upright on a slope, 1 follows the ground
  float fallReach = 0.8f;  ///< in legs; a push that takes a longer step to catch throws it over
  float standHeight = 1;   ///< metres above its feet, about 0.8 of a leg
  GroundProbe groundProbe;
  std::vector<SteppingLeg> legs;

  // What the owner brings before each step.
  Vector3 position, velocity, angularVelocity;
  Quaternion rotation = Quaternion::Identity;
  Vector3 targetPosition;  ///< its height doesn't count
  Quaternion targetRotation = Quaternion::Identity;
  float effort = 1;  ///< 0 to 1: how fast it dares to rise and turn; less while it gets up

  // What he takes afterwards.
  Vector3 force, torque;  ///< as accelerations
  float imbalance = 0;    ///< above 1 it can't stay on its feet

  /// Links for up to three legs: one after the other.
  void WireFew(float selfGain = 2, float otherGain = 2);
  /// For more: the first half steps together, then the second.
  void WireMany(float strength = 5);
  /// Puts all feet down below it.
  void Reset();
  void Step(float dt);

 private:
  Vector3 GroundNormal() const;
  void BodyUpdate(float dt);
  void UpdateLegs();
  void GaitUpdate(float dt);

  Vector3 desiredVelocity_;  ///< changes no faster than its legs can push
  Vector3 groundVelocity_;   ///< of what carries it
  Vector3 catching_;
  float swing_ = 0.3f;
};

}  // namespace halvorn
