/*
 * Fades the alpha of a canvas group up from 0 or down from where it stands; Begin sets the course
 * and Update follows it until the time is up.
 */
#include "halvorn/hud/panels/CanvasGroupFader.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(CanvasGroupFader, FIELDS(group), CALLS(FadeIn, BeginFade, Hide), MUST_HAVE(group))

void CanvasGroupFader::FadeIn(float seconds) {
  if (isRunning_) return;
  fadeDuration_ = seconds;
  Begin(0, 1);
}

// Starting from the present alpha lets it break into a running fade without a jump.
void CanvasGroupFader::BeginFade() { Begin(group->Alpha(), 0); }

void CanvasGroupFader::Begin(float from, float to) {
  elapsed_ = 0;
  fromAlpha_ = from;
  toAlpha_ = to;
  isRunning_ = true;
}

void CanvasGroupFader::Hide() {
  group->SetAlpha(0);
  isRunning_ = false;
}

void CanvasGroupFader::Update() {
  if (!isRunning_) return;
  // Whoever opens a page while it is still dark wants to read it.
  elapsed_ += toAlpha_ > 0 ? Time::deltaTime : Time::unscaledDeltaTime;
  const float part = fadeDuration_ > 0 ? Mathf::Clamp01(elapsed_ / fadeDuration_) : 1;
  group->SetAlpha(TweenUtility::EaseOutCubic(part, fromAlpha_, toAlpha_ - fromAlpha_, 1));
  // Checked after the alpha is set, so the step that passes the end still writes the exact target.
  isRunning_ = elapsed_ <= fadeDuration_;
}

}  // namespace halvorn
