/*
 * Plays one scaling run at a time: calls only note what is wanted, and Update carries a run to its
 * end before Follow compares wish and state again. Of several calls during a run, only the last
 * one counts.
 */
#include "halvorn/effects/movers/CurveTween.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(CurveTween,
         FIELDS(target, showCurve, hideCurve, showDuration, hideDuration, deactivateWhenHidden),
         CALLS(Play, Hide), MUST_HAVE(target))

void CurveTween::Start() {
  // The target has to be at full size by now, as this becomes the size to return to.
  if (target) fullScale_ = target->transform->LocalScale();
}

void CurveTween::Play() {
  wanted_ = true;
  Follow();
}

void CurveTween::Hide() {
  wanted_ = false;
  Follow();
}

void CurveTween::Follow() {
  if (running_ || shown_ == wanted_ || !target) return;
  running_ = true;
  elapsed_ = 0;
  if (wanted_) target->SetActive(true);
}

void CurveTween::Update() {
  if (!running_ || !target) return;
  elapsed_ += Time::deltaTime;
  const float duration = CurrentDuration();
  const float part = duration > 0 ? Mathf::Clamp01(elapsed_ / duration) : 1;
  const float size = Mathf::Clamp01(CurrentCurve().Evaluate(part));
  target->transform->SetLocalScale(Vector3::Lerp(HiddenScale(), fullScale_, size));
  if (elapsed_ <= duration) return;
  running_ = false;
  // Changed only now, since curve and duration are chosen by the state that is being left.
  shown_ = !shown_;
  if (!shown_ && deactivateWhenHidden) target->SetActive(false);
  Follow();
}

}  // namespace halvorn
