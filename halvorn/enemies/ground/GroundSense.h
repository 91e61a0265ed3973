#pragma once

#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class TargetTracker;

/// What a creature that leaps can tell of the ground by looking about: where it can stand and land,
/// and what it can leap onto. Whole ways are for GroundPath.
class GroundSense {
 public:
  static constexpr float kHighestStep = 0.8f;   ///< metres that it walks up at once, as he does
  static constexpr float kHighestLedge = 4.5f;  ///< metres that it leaps up at once
  static constexpr float kRunUp = 2;            ///< metres from a wall that it leaps up
  static constexpr float kOvershoot = 2.5f;     ///< metres that a leap may go too far
  static constexpr float kDeepest = 2.6f;       ///< metres below its eye that it walks down
  static constexpr float kHisFoot = 0.7f;       ///< metres; an edge so far aside still holds him

  GroundSense() = default;
  GroundSense(Ref<Transform> feet, Ref<Transform> eye, Ref<TargetTracker> tracker)
      : feet_(feet), eye_(eye), tracker_(tracker) {}

  bool IsClear(Vector3 way, float distance) const;
  /// What something so wide would strike there, from a place at the height of its eye; no stairs.
  RaycastHit FindWall(Vector3 from, Vector3 way, float radius) const;
  bool IsStep(Vector3 point) const;
  bool IsStepUp(Vector3 way) const;  ///< right before it, and low enough to walk up
  bool IsGroundAhead(Vector3 way) const;
  bool IsStepDown(Vector3 way) const;  ///< too high to walk up again
  /// Below a place at the height of its eye: at most so deep, or as deep as its target stands.
  bool IsGround(Vector3 place, float deepest = kDeepest) const;

  // While it has a target; `way` leads to him.
  bool IsGroundBelowHim(Vector3 way) const;
  bool IsOpenAboveHim(Vector3 way) const;         ///< up to where it stands, high above him
  bool IsOpenUpTo(Vector3 way) const;             ///< straight up, and over to him; no higher wall
  bool CanLand(Vector3 from, Vector3 way) const;  ///< from a place at the height of its eye
  struct Ledge {
    float height = 0, distance = 0;  ///< metres, from its feet; no height where there is none
    Vector3 into;                    ///< at right angles to its wall
  };
  /// The edge within its reach that it can leap onto on its way up to him.
  Ledge FindLedge(Vector3 way, float reach) const;

 private:
  float Deepest(Vector3 place, float deepest) const;  ///< that ground there may lie below it

  Ref<Transform> feet_, eye_;
  Ref<TargetTracker> tracker_;
};

}  // namespace halvorn
