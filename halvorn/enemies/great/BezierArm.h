#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A jointed arm: its links lie along a curve that leads from its root to before its head, and the
/// head looks for the player, or spins.
class BezierArm : public Behaviour {
 public:
  Ref<Transform> root;                    ///< where it begins, forwards
  Ref<Transform> head;                    ///< its turn says where it reaches
  Ref<Transform> tip;                     ///< the last piece; may be none
  Ref<Transform> groundRef;               ///< it reaches to this height; none for its root's
  std::vector<Ref<Transform>> links;      ///< the first stays at the root
  std::vector<Ref<Transform>> restLinks;  ///< how they are turned when it has drawn back
  float turnRate = 90;                    ///< degrees a second
  float reachScale = 1;                   ///< of how far it reached at the start
  float controlDistance = 3;              ///< metres; how roundly it bends
  float retractTime = 1.4f;               ///< seconds
  bool spinning = false;
  float maxSpin = 30, spinAcceleration = 30;  ///< degrees a second, and that a second

  void BeginRetract();

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Retract();
  void TurnHead();
  void Lay();

  float reach_ = 1;      ///< metres
  float spin_ = 0;       ///< degrees a second
  float retracted_ = 0;  ///< seconds
  bool retracting_ = false;
  std::vector<Quaternion> from_;  ///< how the links were turned when it began to draw back

  TYPE(BezierArm, Behaviour)
};

}  // namespace halvorn
