#include "halvorn/player/eye/EyeLens.h"

#include <cmath>

#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"

namespace halvorn {

void EyeLens::Set(float degrees) { start_ = now_ = last_ = degrees; }

void EyeLens::Widen(float degrees) {
  for (float* angle : {&start_, &now_, &last_}) *angle += degrees;
}

void EyeLens::BeginChange(float seconds) {
  start_ = now_;
  duration_ = seconds;
  endsAt_ = Time::time + seconds;
}

void EyeLens::Step(float goal) {
  const float left = duration_ > 0 ? (endsAt_ - Time::time) / duration_ : 0;
  last_ = now_;
  now_ = Mathf::Lerp(start_, goal, Mathf::SmoothStep(0, 1, 1 - left));
}

/// Cameras know the angle from bottom to top. A narrow picture shows more above and below instead
/// of less at its sides, where boards and hands would be cut off.
void EyeLens::Show(Camera& camera) const {
  const float degrees = Mathf::Lerp(last_, now_, Time::stepProgress);
  const float aspect = Mathf::Min(camera.aspect(), 16 / 9.f);
  const float half = std::tan(degrees / 2 * Mathf::kDeg2Rad) / aspect;
  camera.fieldOfView = 2 * std::atan(half) * Mathf::kRad2Deg;
}

}  // namespace halvorn
