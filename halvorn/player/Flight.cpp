#include "halvorn/player/Flight.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/core/InputService.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/DebugCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

constexpr float kStreakingSpeed = 16;  ///< metres per second: a long fall, or thrown by a pad
constexpr float kEarly = FirstPersonInputHandler::kEarly;

static Ref<PlayerModifierAsset> ToolOf(const PlayerCharacter& player) {
  return player.toolHolder && !player.toolHolder->IsToolEmpty() ? player.toolHolder->HeldTool()
                                                                : nullptr;
}

int Flight::MovementMode() const {
  if (CheatCommands::zeroGravity) return 3;
  const auto tool = ToolOf(player_);
  return tool ? tool->movementMode : 0;
}

bool Flight::IsEnergyFree() const {
  const auto tool = ToolOf(player_);
  return tool && tool->noEnergyUse;
}

bool Flight::IsHeldUp() const {
  return player_.FliesFreely() || player_.hoverEngaged || IsDashGliding();
}

void Flight::Start() {
  if (player_.jetEffectRoot) jets_.FindBelow(*player_.jetEffectRoot);
}

// ---- The fixed step ----------------------------------------------------------------------------

void Flight::Fly() {
  if (!player_.FliesFreely()) return;
  if (InputManager::GetButton(InputActionId::Jump))
    Lift(player_.verticalFlySpeed);
  else if (InputManager::GetButton(InputActionId::Descend))
    Lift(-player_.verticalFlySpeed);
}

void Flight::Lift(float speed) {
  player_.AddToThrottle(Vector3::Up * (speed * Time::deltaTime / Time::timeScale));
}

void Flight::UpdateHover(bool isFree) {
  if (isFree) TakeOff();  // in the very frame of his press, or a short one would be half lost
  float& energy = player_.energy;
  if (!player_.hoverEngaged) {
    if (!isFree || !player_.IsHoverMode()) return;
    const bool isGrounded = player_.motor->Grounded();
    const float rate = isGrounded ? player_.groundedRechargeRate : player_.airborneRechargeRate;
    if (energy < player_.maxEnergy) energy += rate * Time::fixedDeltaTime;
    return;
  }
  if (isFree && player_.IsHoverMode() && InputManager::GetButton(InputActionId::Jump) &&
      !player_.outOfPlay && energy > 0) {
    if (!IsEnergyFree() && !*DebugCommands::unlimitedHoverEnergy)
      energy -= player_.hoverDrainRate * Time::fixedDeltaTime;
    Lift(player_.verticalFlySpeed);
    return SetHoverSound(true);
  }
  player_.hoverEngaged = false;
  ranDry_ = energy <= 0;
  player_.motor->gravityOff = IsHeldUp();
  SetHoverSound(false);
}

void Flight::SetHoverSound(bool on) {
  if (std::exchange(hoverSoundPlaying_, on) == on) return;
  const std::string& event = on ? player_.hoverStartSound : player_.hoverStopSound;
  if (!event.empty()) SoundEventManager::PostEvent(event, player_.gameObject);
}

// ---- Each frame --------------------------------------------------------------------------------

void Flight::Update() {
  SetDashing(IsDashGliding());
  player_.motor->gravityOff = IsHeldUp();
  if (player_.motor->Grounded()) standTime_ = Time::unscaledTime;
  ReadDash();
  ReadJump();
  ShowJets();
}

void Flight::ReadDash() {
  if (InputManager::GetButtonDown(InputActionId::Jump)) jumpTime_ = Time::unscaledTime;
  if (InputManager::GetButtonDown(InputActionId::Dash) && player_.hub->InputAllowed.Get() &&
      !player_.IsInputPaused()) {  // or he would dash out of each page that this button closes
    dashWish_ = Time::unscaledTime;
    if (LacksBreath() && !player_.FliesFreely()) SoundLibrary::PlayWeaponCue(player_.gameObject);
  }
  if (Time::unscaledTime - dashWish_ < kEarly && CanDash()) Dash();
  // A finger that this frame hears of may have come as it began.
  if (Time::unscaledTime - Time::unscaledDeltaTime < dashTurnEnd_) TurnDash();
}

bool Flight::MayRise() const {
  return player_.IsHoverMode() && !player_.outOfPlay && !ranDry_ &&
         player_.hub->InputAllowed.Get() && !player_.IsControlLocked() &&
         !LevelManager::IsLevelOver() && (player_.hoverReplacesJump || !player_.motor->Grounded());
}

/// While he holds the jump he hovers.
void Flight::TakeOff() {
  // Jets take some energy to light, or whoever taps would float for ever.
  constexpr float kLight = 4, kLeast = 6;
  const bool isFree = IsEnergyFree() || *DebugCommands::unlimitedHoverEnergy;
  if (player_.hoverEngaged || !InputManager::GetButton(InputActionId::Jump) ||
      (!isFree && player_.energy <= kLeast) || !MayRise())
    return;
  player_.hoverEngaged = true;
  player_.motor->gravityOff = true;  // from the next step on, or he would fall for a frame more
  player_.hub->Jump.Deactivate(0);   // or its force would lift him, too
  if (!isFree) player_.energy -= kLight;
}

void Flight::ReadJump() {
  const bool isAloft = InputManager::GetButton(InputActionId::Jump) && !player_.motor->Grounded();
  if (!isAloft) ranDry_ = false;
  TakeOff();
  // Or he would hop on with an empty tank, and never fill it. Just before he lands he means a jump.
  heldAloft_ = isAloft && player_.IsHoverMode() ? heldAloft_ + TimeScaleUtility::HandDelta() : 0;
  if (heldAloft_ > kEarly) player_.jumpAbility->SpendPress();
}

void Flight::ShowJets() {
  const bool isPaused = player_.IsInputPaused();
  if (isPaused) SetHoverSound(false);
  if (!player_.jetEffectEnabled) return;
  const bool flies = (player_.outOfPlay || player_.hoverEngaged) && player_.IsThrottleMoving();
  jets_.SetOn(!isPaused && (flies || player_.motor->Velocity().Magnitude() > kStreakingSpeed));
}

// ---- Dashes ------------------------------------------------------------------------------------

bool Flight::IsDashGliding() const {
  return !player_.suppressDashGlide &&
         Time::time < player_.dashReadyTime - player_.dashCooldown + player_.dashGlideWindow;
}

bool Flight::LacksBreath() const {
  return player_.dashEnergyCost > 0 && player_.energy < player_.dashEnergyCost;
}

bool Flight::CanDash() const {
  return player_.hub->InputAllowed.Get() && !player_.IsControlLocked() && !player_.FliesFreely() &&
         !LevelManager::IsLevelOver() && !LacksBreath() && !player_.IsDashCoolingDown();
}

/// In this very frame; his legs may hear of it in the next one, and he would leap ahead first. A
/// thumb that presses its stick to dash tilts it a little, to any side.
static Vector2 HeldDirection() {
  constexpr float kMeant = 0.3f;
  const Vector2 way{InputService::GetAxis(InputService::kMoveX),
                    InputService::GetAxis(InputService::kMoveY)};
  return way.Magnitude() < kMeant ? Vector2::Zero : way;
}

void Flight::Dash() {
  dashWish_ = -1;
  const Vector2 direction = HeldDirection();
  const bool isAimed = direction != Vector2::Zero;
  Push(player_.dashForce, isAimed ? direction : Vector2(0, 1));
  dashTurnEnd_ = isAimed ? 0 : Time::unscaledTime + FirstPersonMotor::kSameMoment;
  if (MovementMode() != 2 && !IsEnergyFree() && !*DebugCommands::dashCostFree)
    player_.energy -= player_.dashEnergyCost;
  player_.dashReadyTime = Time::time + player_.dashCooldown;
  SetDashing(true);
  SoundEventManager::PostEvent("Dash", player_.gameObject);
  PlayerCharacter::Vibrate(0.5f, 0.1f);
  jets_.Burst();
}

/// He meant to dodge aside, and his other finger was late.
void Flight::TurnDash() {
  const Vector2 direction = HeldDirection();
  if (direction == Vector2::Zero || !player_.hub->InputAllowed.Get()) return;
  dashTurnEnd_ = 0;
  Push(player_.dashForce, direction);
}

static bool IsNow(float time) { return Time::unscaledTime - time < kEarly; }

bool Flight::IsThrown() const { return IsNow(liftTime_); }

void Flight::Push(float force, Vector2 direction) {
  player_.motor->StopSoftForces();
  player_.motor->gravityOff = true;
  player_.motor->RestartFall();  // the next frame may bring gravity back before any step
  const Vector3 wish = Vector3(direction.x, 0, direction.y).Normalized();
  Vector3 way = player_.cameraRig->transform->TransformDirection(wish);
  const bool stands = player_.motor->Grounded(), hasJustStood = !stands && IsNow(standTime_);
  if (way.y < 0 && (stands || hasJustStood))  // along the ground, which would swallow it
    way = Quaternion::AngleAxis(player_.hub->Rotation.Get().y, Vector3::Up) * wish;
  const Vector3 before = player_.hub->MotorThrottle.Get();
  // Whoever is that way already, and faster, keeps that: he strikes in the middle of a dash.
  Vector3 push = way * std::max(force / Time::timeScale, Vector3::Dot(before, way));
  // Also if he turns the dash aside now.
  if (hasJustStood || IsNow(jumpTime_) || IsThrown()) push.y = std::max(push.y, before.y);
  player_.hub->MotorThrottle.Set(push);
}

void Flight::NoteLift(float seconds) { liftTime_ = Time::unscaledTime + seconds; }

/// In a dash the legs don't brake him, and he sees wider.
void Flight::SetDashing(bool dashing) {
  if (std::exchange(dashing_, dashing) == dashing) return;
  player_.hub->Broadcast(PlayerState::kDashing, dashing);
  player_.cameraRig->Zoom();
}

}  // namespace halvorn
