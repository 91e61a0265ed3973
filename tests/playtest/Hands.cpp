#include "tests/playtest/Hands.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Quaternion.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"

namespace halvorn {

void Hands::Hold(KeyCode key, bool down) {
  if (down ? !held_.insert(key).second : !held_.erase(key)) return;
  if (down)
    InputEvents::Press(key);
  else
    InputEvents::Release(key);
}

void Hands::Tap(KeyCode key, float pause) {
  constexpr float kPress = 0.1f;
  const float since = Time::unscaledTime - tapTime_;
  if (tapped_ != KeyCode::None && since > kPress)
    Hold(std::exchange(tapped_, KeyCode::None), false);
  if (since < pause) return;
  Hold(key);
  tapped_ = key;
  tapTime_ = Time::unscaledTime;
}

void Hands::LetGo() {
  while (!held_.empty()) Hold(*held_.begin(), false);
  tapped_ = KeyCode::None;
}

void Hands::Walk(Vector3 direction) {
  const float yaw = PlayerCharacter::Instance()->cameraRig->Yaw();
  const Vector3 way = Quaternion::Euler(0, -yaw, 0) * direction.Normalized();
  constexpr float kSideways = 0.38f;  // eight directions
  Hold(KeyCode::W, way.z > kSideways);
  Hold(KeyCode::S, way.z < -kSideways);
  Hold(KeyCode::D, way.x > kSideways);
  Hold(KeyCode::A, way.x < -kSideways);
}

float Hands::LookAlong(Vector3 direction) {
  constexpr float kPixels = 10;  // for a degree
  constexpr float kGain = 0.25f, kFastest = 9;
  if (direction.SqrMagnitude() < 1e-4f) return 0;
  const auto eye = PlayerCharacter::Instance()->cameraRig;
  const Vector3 wanted = Quaternion::LookRotation(direction).EulerAngles();
  const float yaw = Mathf::DeltaAngle(eye->Yaw(), wanted.y);
  const float pitch = Mathf::DeltaAngle(eye->Pitch(), wanted.x);
  const auto turn = [&](float left) {
    return std::clamp(left * kGain, -kFastest, kFastest) * quickness;
  };
  InputEvents::MoveMouse(Vector2(turn(yaw), -turn(pitch)) * kPixels);
  return std::hypot(yaw, pitch);
}

}  // namespace halvorn
