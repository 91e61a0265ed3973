#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

/// Writes the frames per second of game time on the label of its object.
class FrameRateCounter : public Behaviour {
 public:
  float interval = 1;             ///< seconds that are measured at a time
  std::string format = "{} fps";  ///< the number stands in place of the brackets

 protected:
  void Awake() override;
  void Update() override;

 private:
  Ref<Label> label_;
  int frameCount_ = 0;
  float elapsed_ = 0;

  TYPE(FrameRateCounter, Behaviour)
};

}  // namespace halvorn
