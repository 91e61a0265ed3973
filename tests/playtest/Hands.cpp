/*
 * Turns what a player wants to do into input events, for keyboard and mouse or for a controller if
 * one was taken. Walk and Tap go through Hold, which remembers the keys that are down and passes
 * on changes alone. On a controller Move translates them, and LookAlong tilts a stick instead of
 * moving the mouse. BeginFrame has to come first in each frame: it ends taps and sends the tilt
 * that the frame before asked for.
 */
#include "tests/playtest/Hands.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Quaternion.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"

namespace halvorn {

void Hands::Hold(KeyCode key, bool down) {
  // Goes on only if the key's state changes. held_ is up to date before Move reads it.
  if (down ? !held_.insert(key).second : !held_.erase(key)) return;
  if (pad_)
    Move(key);
  else if (down)
    InputEvents::Press(key);
  else
    InputEvents::Release(key);
}

/// What a key does is elsewhere on a controller, and some of it on the same button.
void Hands::Move(KeyCode key) {
  struct Place {
    KeyCode key;
    std::string_view element;
    float value = 1;
  };
  using enum KeyCode;
  static constexpr Place kPlaces[] = {
      {W, "Left Stick Y"},
      {S, "Left Stick Y", -1},
      {D, "Left Stick X"},
      {A, "Left Stick X", -1},
      {Space, "A"},
      {Return, "A"},
      {LeftShift, "B"},
      {Escape, "B"},
      {F, "X"},
      {R, "Y"},
      {C, "D-Pad Down"},
      {DownArrow, "D-Pad Down"},
      {UpArrow, "D-Pad Up"},
      {LeftArrow, "D-Pad Left"},
      {RightArrow, "D-Pad Right"},
      {I, "D-Pad Right"},
      {Mouse0, "Right Trigger"},
      {Mouse1, "Left Trigger"},
      {Q, "Left Shoulder"},
      {E, "Right Shoulder"},
  };
  const auto moved = std::ranges::find(kPlaces, key, &Place::key);
  if (moved == std::end(kPlaces)) return;
  float value = 0;
  // Sums up all held keys of the element: W and S together give 0, and with Space let go but
  // Return still down, A stays pressed.
  for (const Place& place : kPlaces)
    if (place.element == moved->element && held_.count(place.key)) value += place.value;
  InputEvents::Set(pad_, InputElement::Find(ControllerKind::Joystick, moved->element)->id,
                   std::clamp(value, -1.f, 1.f));
}

void Hands::BeginFrame() {
  constexpr float kPress = 0.1f;
  if (tapped_ != KeyCode::None && Time::unscaledTime - tapTime_ > kPress)
    Hold(std::exchange(tapped_, KeyCode::None), false);
  if (!pad_) return;
  const auto set = [&](std::string_view axis, float value) {
    InputEvents::Set(pad_, InputElement::Find(ControllerKind::Joystick, axis)->id, value);
  };
  set("Right Stick X", tilt_.x);
  set("Right Stick Y", tilt_.y);
  // The stick goes back to the middle in the next frame unless LookAlong asks again.
  tilt_ = {};
}

/// So far that a stick turns the view by them within a moment.
void Hands::Tilt(Vector2 degrees) {
  constexpr float kFull = 25, kPower = 1 / 1.5f;  // sticks are finer near the middle
  const float far = degrees.Magnitude();
  // 25 degrees or more tilt it fully, 3.125 give 0.125 to the power of two thirds, a quarter. At 0
  // there is no direction to divide by.
  if (far > 0) tilt_ = degrees / far * std::pow(std::min(far * quickness / kFull, 1.f), kPower);
}

void Hands::Tap(KeyCode key, float pause) {
  // One tapped key is remembered, so the pause has to be longer than the press in BeginFrame, or
  // the former key would stay down.
  if (Time::unscaledTime - tapTime_ < pause) return;
  Hold(key);
  tapped_ = key;
  tapTime_ = Time::unscaledTime;
}

void Hands::LetGo() {
  while (!held_.empty()) Hold(*held_.begin(), false);
  // Otherwise BeginFrame would let go of that key even if it were held anew by then.
  tapped_ = KeyCode::None;
}

void Hands::Walk(Vector3 direction) {
  const float yaw = PlayerCharacter::Instance()->cameraRig->Yaw();
  const Vector3 way = Quaternion::Euler(0, -yaw, 0) * direction.Normalized();
  // About the sine of 22.5 degrees: 30 degrees to the right holds W and D, 20 degrees W alone.
  constexpr float kSideways = 0.38f;  // eight directions
  Hold(KeyCode::W, way.z > kSideways);
  Hold(KeyCode::S, way.z < -kSideways);
  Hold(KeyCode::D, way.x > kSideways);
  Hold(KeyCode::A, way.x < -kSideways);
}

float Hands::LookAlong(Vector3 direction) {
  constexpr float kPixels = 10;                 // for a degree
  constexpr float kGain = 0.25f, kFastest = 9;  // in a 60th of a second
  if (direction.SqrMagnitude() < 1e-4f) return 0;
  const auto eye = PlayerCharacter::Instance()->cameraRig;
  const Vector3 wanted = Quaternion::LookRotation(direction).EulerAngles();
  const float yaw = Mathf::DeltaAngle(eye->Yaw(), wanted.y);
  const float pitch =
      Mathf::DeltaAngle(eye->Pitch(), wanted.x) * (SaveManager::Options().invertLookY ? -1 : 1);
  if (pad_) {
    Tilt({yaw, -pitch});
    return std::hypot(yaw, pitch);
  }
  // As far in a second at any frame rate.
  const float frames = Time::unscaledDeltaTime * 60;
  // At 60 frames a second a quarter of the rest is turned, at 30 it is 1 - 0.75² = 0.4375, as much
  // as two such steps. Needs a quickness of at most 4, or the base becomes negative.
  const float share = 1 - std::pow(1 - kGain * quickness, frames);
  const float most = kFastest * quickness * frames;
  // Of 90 degrees a quarter would be 22.5, but 9 is the most at 60 frames a second, or 90 pixels.
  const auto turn = [&](float left) { return std::clamp(left * share, -most, most); };
  InputEvents::MoveMouse(Vector2(turn(yaw), -turn(pitch)) * kPixels);
  return std::hypot(yaw, pitch);
}

}  // namespace halvorn
