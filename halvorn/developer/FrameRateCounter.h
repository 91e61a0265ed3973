#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
}

namespace halvorn {

/// Writes the frames per second on the label of its object.
class FrameRateCounter : public Behaviour {
 public:
  float interval = 1;             ///< seconds that are measured at a time
  bool realTime = false;          ///< by the clock on the wall instead of the game's
  int targetFrameRate = 0;        ///< frames a second that it allows; 0 leaves that as it is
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

/// Lets the game stutter while Space is held, to see what effects are like then.
class SlowFrameRateKey : public Behaviour {
 public:
  int slowFrameRate = 10;

 protected:
  void Update() override;
  void OnDisable() override { SetSlow(false); }

 private:
  void SetSlow(bool slow);

  bool slow_ = false;
  int savedFrameRate_ = 0, savedVSyncCount_ = 0;

  TYPE(SlowFrameRateKey, Behaviour)
};

}  // namespace halvorn
