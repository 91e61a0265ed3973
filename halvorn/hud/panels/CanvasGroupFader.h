#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

/// Covers the picture and uncovers it again.
class CanvasGroupFader : public Behaviour {
 public:
  Ref<CanvasGroup> group;

  void FadeIn(float seconds);  ///< ignored while it fades
  void BeginFade();            ///< out, in the time of the last fade in
  void Hide();                 ///< at once

 protected:
  void Update() override;

 private:
  void Begin(float from, float to);

  float fadeDuration_ = 0;
  bool isRunning_ = false;
  float elapsed_ = 0;
  float fromAlpha_ = 0, toAlpha_ = 0;

  TYPE(CanvasGroupFader, Behaviour)
};

}  // namespace halvorn
