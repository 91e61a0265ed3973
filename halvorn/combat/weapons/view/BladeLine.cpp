/*
 * Draws a short streak behind a blade's tip while it is swung. Start moves the line under the
 * camera, and from then on places are kept in the camera's space, so a turn of the head alone adds
 * no length. LateUpdate ages the points, drops old ones, adds the tip's new place early in a
 * swing, and has Draw lay a curve through them.
 */
#include "halvorn/combat/weapons/view/BladeLine.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"

namespace halvorn {

DESCRIBE(BladeLine, FIELDS(line, time, swingTime), MUST_HAVE(line))

void BladeLine::Start() {
  const auto camera = GetComponentInParent<Camera>();
  if (!line) return;
  line->SetEnabled(false);
  hand_ = GetComponentInParent<FirstPersonWeaponModel>();
  if (!camera || !hand_) return;
  eye_ = camera->transform;
  line->transform->SetParent(eye_, false);  // he may leap ahead as he cuts
  line->transform->SetLocalPosition({});
  line->transform->SetLocalRotation(Quaternion::Identity);
  last_ = eye_->InverseTransformPoint(transform->Position());
}

void BladeLine::LateUpdate() {
  const float seconds = Time::deltaTime;
  if (!eye_ || !line || seconds == 0) return;
  const Vector3 here = eye_->InverseTransformPoint(transform->Position());
  const Vector3 before = std::exchange(last_, here);
  for (Point& point : points_) point.age += seconds;
  std::erase_if(points_, [this](const Point& point) { return point.age > time; });
  const bool isSwung = hand_ && hand_->IsProfileActive(FirstPersonWeaponRig::kSwingState);
  swung_ = isSwung ? swung_ + seconds : 0;
  if (isSwung && swung_ <= swingTime) {
    // The tip's place a frame ago goes in first, so a swing has two points, enough for a line,
    // from its first frame.
    if (points_.empty()) points_.push_back({before, seconds});
    points_.push_back({here, 0});
  }
  line->SetEnabled(points_.size() > 1);
  if (line->enabled()) Draw();
}

/// Bent, as between two frames a blade goes a long way round.
void BladeLine::Draw() {
  constexpr int kParts = 5;  // of the way from one point to the next
  // A Catmull-Rom curve, which passes through the points. Three of them give last = 2 and 11
  // places: i = 7 lies at t = 0.4 between points 1 and 2, and i = 10 is point 2 itself. Beyond
  // either end the clamp repeats the end point.
  const int last = static_cast<int>(points_.size()) - 1;
  const auto at = [&](int i) { return points_[std::clamp(i, 0, last)].place; };
  line->SetPositionCount(last * kParts + 1);
  for (int i = 0; i <= last * kParts; ++i) {
    const int from = i / kParts;
    const float t = static_cast<float>(i % kParts) / kParts;
    const Vector3 a = at(from - 1), b = at(from), c = at(from + 1), d = at(from + 2);
    line->SetPosition(i, (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) +
                          (b * 3 - a - c * 3 + d) * (t * t * t)) /
                             2);
  }
}

void BladeLine::OnDisable() {
  points_.clear();
  if (line) line->SetEnabled(false);
}

void BladeLine::OnDestroy() {
  // Start has hung the line on the eye, so it would not go along with the blade.
  if (line) Destroy(line->gameObject);
}

}  // namespace halvorn
