#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/motion/MotionHistory.h"

namespace halvorn {

class SolverComponent;

/// Draws how a leg has stepped in the last seconds, a line for each channel, and tells how often it
/// does. Seen while `drawGizmos on` stands in the console.
class StepGraph : public Behaviour {
 public:
  Ref<SolverComponent> leg;
  std::vector<GraphChannel> channels{{MotionChannels::kPhase, {0, 0.76f, 0.85f}},
                                     {MotionChannels::kHeight, {1, 0.8f, 0.3f}},
                                     {MotionChannels::kStepUrge, {1, 0.4f, 0.35f}}};

 protected:
  void Update() override;
  void OnGUI() override;
  void OnDisable() override;

 private:
  float lastLift_ = 0;  ///< seconds
  bool wasPlanted_ = true;
  RollingAverage pauses_{50};  ///< milliseconds from step to step

  TYPE(StepGraph, Behaviour)
};

}  // namespace halvorn
