#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lines up its children on the edge of a disc, whose middle it is. It turns until the chosen one
/// is on top, where it is larger.
class SunArc : public Behaviour {
 public:
  float radius = 857;       ///< canvas units
  float step = 13.5f;       ///< degrees from one to the next
  float chosenSize = 1.6f;  ///< times that of the others
  float turnTime = 0.08f;   ///< seconds for two thirds of the way
  int chosen = 0;

 protected:
  void OnEnable() override { shown_ = static_cast<float>(chosen); }
  void LateUpdate() override;

 private:
  float shown_ = 0;

  TYPE(SunArc, Behaviour)
};

}  // namespace halvorn
