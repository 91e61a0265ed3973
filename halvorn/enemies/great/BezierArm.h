#pragma once

#include <array>
#include <vector>

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

class CubicBezierCurve;

/// An arm or tail of many links that bends from its root to a place before its head, and follows
/// the player as fast as the head turns. Drawn back it lies as its rest links do.
class BezierArm : public StunPart {
 public:
  Ref<Transform> root;                    ///< where it begins, forwards
  Ref<Transform> head;                    ///< its turn says where it reaches
  Ref<Transform> tip;                     ///< the last piece, part of the last link
  Ref<Transform> follower;                ///< goes with the tip and looks at the player
  Ref<Transform> upCentre;                ///< the links turn their backs to it; none for upwards
  Ref<Transform> groundRef;               ///< it reaches to this height; none for its root's
  Ref<Transform> restRef;                 ///< how the tip is turned when it has drawn back
  std::vector<Ref<Transform>> links;      ///< the first stays at the root
  std::vector<float> linkParams;          ///< 0 to 1, where each is on the way; none for evenly
  std::vector<Ref<Transform>> restLinks;  ///< where they are when it has drawn back; none: it can't
  Ref<CubicBezierCurve> curvePoints;      ///< told how it bends, for whatever runs along it
  bool chainMode = true;                  ///< otherwise the head alone goes to where it reaches
  float turnRate = 90;                    ///< degrees a second
  float reachScale = 1;                   ///< of how far it reached at the start
  float controlDistance = 3;              ///< metres; how roundly it bends
  float retractTime = 1.4f;               ///< seconds
  bool spinning = false;                  ///< its head turns by itself and follows nobody
  float maxSpin = 30, spinAcceleration = 30;  ///< degrees a second, and that a second

  void ReachFor(float metres) { reachScale = metres / reach_; }
  float Reach() const { return reach_ * reachScale; }  ///< metres
  void BeginRetract() { retracting_ = true; }
  void LieAtRest();  ///< has drawn back, without the way there
  void Extend() { retracting_ = false; }
  bool IsRetracted() const { return retracted_ > 0; }  ///< even a little
  /// Along its bend, t from 0 to 1.
  Vector3 GetVelocity(float t) const;
  Vector3 GetDirection(float t) const { return GetVelocity(t).Normalized(); }

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void TurnHead();
  void Bend();
  void LayLinks();
  void DrawBack(float share);
  void TurnToPlayer(Transform& piece, Vector3 from) const;

  std::array<Vector3, 4> curve_;
  std::vector<Quaternion> turns_;  ///< of the links along it, since it began to draw back or reach
  float reach_ = 1;                ///< metres
  float spin_ = 0;                 ///< degrees a second
  float retracted_ = 0;            ///< seconds of its way back
  bool retracting_ = false;

  TYPE(BezierArm, StunPart)
};

}  // namespace halvorn
