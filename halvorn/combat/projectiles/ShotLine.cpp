/*
 * Draws a line from a lagging end to the moving object. Each frame draws first and moves the end
 * or ages the line afterwards, so a shot that stops at once is still seen. The line returns to the
 * pool only when it has no parent any more.
 */
#include "halvorn/combat/projectiles/ShotLine.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(ShotLine, FIELDS(time, stay), NEEDS(LineRenderer))

void ShotLine::Awake() {
  // Draw overwrites both widths in every frame, so the full ones are kept here.
  line_ = GetComponent<LineRenderer>();
  startWidth_ = line_->startWidth;
  endWidth_ = line_->endWidth;
}

void ShotLine::OnEnable() {
  end_ = transform->Position();
  age_ = 0;
  Draw();
}

void ShotLine::LateUpdate() {
  constexpr float kShortest = 0.1f;  // metres
  Draw();
  const Vector3 start = transform->Position();
  age_ += Time::deltaTime;
  // With the default of 0.06 the end makes up about 63 percent of its distance in 0.06 seconds,
  // whatever the frame rate.
  if (stay == 0) end_ = Vector3::Lerp(end_, start, 1 - std::exp(-Time::deltaTime / time));
  const bool isGone = stay > 0 ? age_ >= stay : Vector3::Distance(start, end_) < kShortest;
  if (!transform->Parent() && isGone) ObjectPool::DespawnObject(gameObject);  // the shot is over
}

/// What is left of its width where it comes close to the eye, or it would stand there as a beam.
static float ShareSeen(Vector3 from, Vector3 to, float endWidth) {
  constexpr float kWidest = 0.03f;  // metres, for each metre from the eye
  const auto eye = Camera::main();
  if (!eye) return 1;
  const Vector3 way = to - from, back = eye->transform->Position() - from;
  // Where along the line it is closest to the eye, 0 at the lagging end and 1 at the shot. The
  // lower bound keeps a line of no length from dividing by 0.
  const float part =
      Mathf::Clamp01(Vector3::Dot(back, way) / Mathf::Max(way.SqrMagnitude(), 1e-6f));
  const float distance = Vector3::Distance(back, way * part);
  // With an end width of 0.06 and the eye half a metre from its middle, 0.015 is allowed and 0.03
  // is there, so half remains.
  return Mathf::Min(kWidest * distance / Mathf::Max(endWidth * part, 1e-6f), 1.f);
}

void ShotLine::Draw() {
  const float thin = stay > 0 ? 1 - Mathf::Clamp01(age_ / stay) : 1;
  const float left = thin * ShareSeen(end_, transform->Position(), endWidth_);
  line_->startWidth = startWidth_ * left;
  line_->endWidth = endWidth_ * left;
  line_->SetPosition(0, end_);
  line_->SetPosition(1, transform->Position());
}

}  // namespace halvorn
