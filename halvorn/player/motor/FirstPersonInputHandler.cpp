#include "halvorn/player/motor/FirstPersonInputHandler.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/InputService.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/input/InputSensitivityScaler.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/motion/Noise.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonInputHandler,
         FIELDS(lookSensitivity, smoothSteps, smoothWeight, lookAcceleration, accelerationThreshold,
                invertLook, cursorZones, cursorFree, lookNeedsLockedCursor),
         CALLS(OnGet_MoveInput, OnSet_MoveInput, OnGet_Paused, OnSet_Paused, OnGet_InputAllowed,
               OnSet_InputAllowed, OnGet_MousePosition, OnGet_SmoothLook, OnGet_RawLook,
               OnGet_VerticalMoveInput, OnEvent_ButtonHeld, OnEvent_ButtonPressed,
               OnEvent_ButtonReleased, OnStart_AirJump))
DESCRIBE(CameraNoiseShaker,
         CALLS(CanStart_CameraShake, OnGet_CameraShakeOffset, OnSet_CameraShakeOffset,
               OnStart_CameraShake, OnEvent_ShakeRequest))

static Vector2 LookAxes() {
  return {InputService::GetAxis(InputService::kLookX), InputService::GetAxis(InputService::kLookY)};
}

/// The length of this frame for his hands, in sixtieths of a second.
static float HandFrames() { return TimeScaleUtility::HandDelta() * 60; }

Ref<PlayerEventHub> FirstPersonInputHandler::GetHub() {
  if (!hub_) hub_ = transform->Root()->GetComponentInChildren<PlayerEventHub>();
  return hub_;
}

void FirstPersonInputHandler::Start() {
  ReloadParameters();
  savedLookSensitivity_ = lookSensitivity;
}

void FirstPersonInputHandler::OnEnable() {
  if (GetHub()) hub_->Register(this);
}
void FirstPersonInputHandler::OnDisable() {
  if (GetHub()) hub_->Unregister(this);
}

void FirstPersonInputHandler::Update() {
  if (!GetHub()) return;
  UpdateCursor();
  ReadLegs();
}

/// Steps come before Update; who waited for that would walk one frame late.
void FirstPersonInputHandler::FixedUpdate() {
  if (GetHub()) ReadLegs();
}

void FirstPersonInputHandler::ReadLegs() {
  if (hub_->Paused.Get()) return;
  if (!inputAllowed) {  // he doesn't walk on by himself
    hub_->MoveInput.Set(Vector2::Zero);
    if (hub_->Jump.IsActive()) hub_->Jump.Deactivate(0);
    return;
  }
  UpdateMoveInput();
  UpdateJumpInput();
}

void FirstPersonInputHandler::UpdateMoveInput() {
  hub_->MoveInput.Set(
      {InputService::GetAxis(InputService::kMoveX), InputService::GetAxis(InputService::kMoveY)});
}

/// Whoever taps a little before he lands means the next jump. Each press is one: who has hit his
/// head or been stopped doesn't hop on by himself, but jumps when he presses anew.
void FirstPersonInputHandler::UpdateJumpInput() {
  TimedToggle& jump = hub_->Jump;
  const bool isNew = jumpWish_ != Time::unscaledTime;  // each step of a frame sees its presses
  if (InputManager::GetButtonDown(InputActionId::Jump) && isNew && !jump.IsActive()) {
    jumpWish_ = Time::unscaledTime;
    jump.BlockActivationFor(0);
    hasJumped_ = false;
  }
  const bool isWished = !jump.IsActive() && Time::unscaledTime - jumpWish_ < kEarly;
  if (!isWished && !InputManager::GetButton(InputActionId::Jump))
    jump.Deactivate(0);
  else if (!hasJumped_ && jump.TryActivate(true))
    hasJumped_ = true;
}

/// Or he would jump once more if he lands at once, as where the Cat puts him.
void FirstPersonInputHandler::OnStart_AirJump() {
  jumpWish_ = Time::unscaledTime;
  hasJumped_ = true;
}

void FirstPersonInputHandler::UpdateCursor() {
  if (hub_->Paused.Get()) return;
  const Vector2 mouse = Input::mousePosition();
  mousePosition_ = {mouse.x, static_cast<float>(Screen::height()) - mouse.y};
  const bool free =
      cursorFree || std::any_of(cursorZones.begin(), cursorZones.end(),
                                [&](const Rect& zone) { return zone.Contains(mousePosition_); });
  if (FrameworkUtility::CursorLocked() == free) FrameworkUtility::SetCursorLocked(!free);
}

// ---- Looking -----------------------------------------------------------------------------------

Vector2 FirstPersonInputHandler::GetRawLook() {
  if (lookNeedsLockedCursor && !FrameworkUtility::CursorLocked()) return {};
  return LookAxes();
}

Vector2 FirstPersonInputHandler::GetSmoothedLook() {
  if (lookNeedsLockedCursor && !FrameworkUtility::CursorLocked()) return {};
  const int frames = Time::frameCount - std::exchange(lastLookFrame_, Time::frameCount);
  if (frames == 0) return look_;
  if (frames > 1) toTurn_.clear();  // a page was open, and he has long stopped turning

  // He turns as fast as ever in slow motion, and not at all while the game stands still.
  const Vector2 sample = Time::timeScale > 0 ? LookAxes() : Vector2::Zero;
  look_ = SaveManager::Options().SmoothsLook() ? Smoothed(sample) : sample;

  float acceleration = 0;
  if (lookAcceleration && HandFrames() > 0) {
    const float speed = look_.Magnitude() / HandFrames();
    if (speed > accelerationThreshold) acceleration = speed;
  }
  look_.x *= lookSensitivity.x + acceleration;
  look_.y *= lookSensitivity.y + acceleration;
  look_ *= InputSensitivityScaler::Multiplier();
  if (!invertLook) look_.y = -look_.y;
  return look_;
}

/// His view is as far behind his hand as the mean of the last samples would be, of which each
/// counts `smoothWeight` times as much as the next. Unlike that it goes on at an even pace however
/// uneven the frames are, and turns exactly as far.
Vector2 FirstPersonInputHandler::Smoothed(Vector2 sample) {
  smoothSteps = std::clamp(smoothSteps, 1, 20);
  smoothWeight = Mathf::Clamp01(smoothWeight);
  constexpr float kLeast = 0.001f;
  const float behind = Mathf::Min(smoothWeight / Mathf::Max(1 - smoothWeight, kLeast),
                                  static_cast<float>(smoothSteps - 1) / 2);  // 1/60 s
  const float passed = Mathf::Max(HandFrames(), kLeast) / Mathf::Max(behind, kLeast);
  const float kept = std::exp(-passed);

  Vector2 way;
  for (Vector2& turn : toTurn_) {
    way += turn * (1 - kept);
    turn *= kept;
  }
  // The hand has moved during the whole frame. The very first look only begins.
  const float left = toTurn_.empty() ? 1 : (1 - kept) / passed;
  way += sample * (1 - left);
  toTurn_.push_back(sample * left);
  while (std::ssize(toTurn_) >= smoothSteps) {
    way += toTurn_.front();
    toTurn_.erase(toTurn_.begin());
  }
  return way;
}

void FirstPersonInputHandler::OnSet_MoveInput(Vector2 input) {
  moveInput_ = input.SqrMagnitude() < 1e-10f ? input : input.Normalized();
}

bool FirstPersonInputHandler::OnGet_Paused() { return TimeScaleUtility::IsPaused(); }
void FirstPersonInputHandler::OnSet_Paused(bool paused) { TimeScaleUtility::SetPaused(paused); }
float FirstPersonInputHandler::OnGet_VerticalMoveInput() {
  return InputService::GetAxis(InputService::kMoveY);
}
bool FirstPersonInputHandler::OnEvent_ButtonHeld(std::string button) {
  return InputService::GetButton(button);
}
bool FirstPersonInputHandler::OnEvent_ButtonPressed(std::string button) {
  return InputService::GetButtonDown(button);
}
bool FirstPersonInputHandler::OnEvent_ButtonReleased(std::string button) {
  return InputService::GetButtonUp(button);
}

// ---- Shaking -----------------------------------------------------------------------------------

Ref<PlayerEventHub> CameraNoiseShaker::GetHub() {
  if (!hub_) hub_ = FindObjectOfType<PlayerEventHub>();
  return hub_;
}

void CameraNoiseShaker::OnEnable() {
  if (GetHub()) hub_->Register(this);
}
void CameraNoiseShaker::OnDisable() {
  if (GetHub()) hub_->Unregister(this);
}

void CameraNoiseShaker::Update() {
  if (Time::timeScale != 0 && GetHub()) UpdateShake();
}

void CameraNoiseShaker::UpdateShake() {
  if (!hub_->CameraShake.IsActive()) {
    shakeOffset_ = Vector3::Zero;
    return;
  }
  const float fade = std::min(shakeEndTime_ - Time::time, 1.f);
  const Vector3 noise = NoiseShake::GetOffsetDelta(1) * (shakeStrength_.x * fade * Time::timeScale);
  shakeOffset_.x = noise.x;
  shakeOffset_.y = 0;
  shakeOffset_.z = noise.z;
  if (Looks::Chance().value() < Time::timeScale * 0.3f)
    shakeOffset_.y = Looks::Chance().Range(0.f, shakeStrength_.y * 0.35f) * fade;
}

bool CameraNoiseShaker::OnEvent_ShakeRequest(float strength) {
  return hub_->CameraShake.TryActivateWith(Vector3(0.5f * strength, 0.5f * strength, 1));
}

bool CameraNoiseShaker::CanStart_CameraShake() { return SaveManager::Options().cameraShake; }
void CameraNoiseShaker::OnStart_CameraShake() {
  const Vector3 request = hub_->CameraShake.GetPayload();
  shakeStrength_ = {request.x, request.y};
  shakeEndTime_ = Time::time + request.z;
  hub_->CameraShake.SetMaxActiveDuration(request.z);
}

}  // namespace halvorn
