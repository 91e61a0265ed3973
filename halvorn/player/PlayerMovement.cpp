// Hovering on a tank of energy, flying, and dashes.

#include <cmath>

#include "engine/base/Time.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/DebugCommands.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

constexpr float kStreakingSpeed = 16;  ///< metres per second: a long fall, or thrown by a pad

// Null when he has no tool holder or its hands are empty, so callers must test the result before
// they read from it.
static Ref<PlayerModifierAsset> ToolOf(const PlayerCharacter& player) {
  return player.toolHolder && !player.toolHolder->IsToolEmpty() ? player.toolHolder->HeldTool()
                                                                : nullptr;
}

int PlayerCharacter::GetMovementMode() const {
  // The cheat is asked first and wins over whatever tool he holds; without a tool the mode is 0.
  if (CheatCommands::zeroGravity) return 3;
  const auto tool = ToolOf(*this);
  return tool ? tool->movementMode : 0;
}

bool PlayerCharacter::IsEnergyFree() const {
  const auto tool = ToolOf(*this);
  return tool && tool->noEnergyUse;
}

int PlayerCharacter::GetJumpsAvailable() const {
  if (outOfPlay) return bonusJumps + 1;
  // The jump from the ground counts as one more on top of those in the air: with one air jump left
  // this gives 2 on the floor and 1 off it.
  return (motor->Grounded() ? 1 : 0) + jumpAbility->RemainingJumps();
}

bool PlayerCharacter::IsThrottleMoving() const {
  const Vector3 throttle = hub->MotorThrottle.Get();
  // The upward part is left out, so rising straight up doesn't count as moving.
  return std::hypot(throttle.x, throttle.z) > 0.1f;
}

// ---- The fixed step ----------------------------------------------------------------------------

bool PlayerCharacter::IsHeldUp() const { return FliesFreely() || hoverEngaged || IsDashGliding(); }

void PlayerCharacter::FixedUpdate() {
  // Must come before the return for the dead and the locked: UpdateHover is then told that he
  // isn't free, and so ends a hover that is under way.
  if (IsHoverMode() || hoverEngaged)
    UpdateHover(!IsDead() && !controlLocked_ && hub->InputAllowed.Get());
  if (IsDead() || controlLocked_) return hub->MotorThrottle.Set(Vector3::Zero);
  if (FliesFreely()) {
    if (InputManager::GetButton(InputActionId::Jump))
      Lift(verticalFlySpeed);
    else if (InputManager::GetButton(InputActionId::Descend))
      Lift(-verticalFlySpeed);
  }
  if (runMode && characterDefinition) motor->speedScale = characterDefinition->speedMultiplier;
}

void PlayerCharacter::Lift(float speed) {
  // Dividing by the time scale makes up for slow motion: at a scale of 0.5, the same deltaTime
  // adds twice as much.
  AddToThrottle(Vector3::Up * (speed * Time::deltaTime / Time::timeScale));
}

/// `isFree`: nothing holds him, nor what he does with his hands.
void PlayerCharacter::UpdateHover(bool isFree) {
  // The tank refills only while he doesn't hover, and not while he is dead, locked or denied
  // input.
  if (!hoverEngaged) {
    if (!isFree) return;
    const float rate = motor->Grounded() ? groundedRechargeRate : airborneRechargeRate;
    if (energy < maxEnergy) energy += rate * Time::fixedDeltaTime;
    return;
  }
  // This is asked anew in every step; as soon as one condition fails, control falls through to the
  // end of the hover below.
  if (isFree && IsHoverMode() && InputManager::GetButton(InputActionId::Jump) && !outOfPlay &&
      energy > 0) {
    if (!IsEnergyFree() && !*DebugCommands::unlimitedHoverEnergy)
      energy -= hoverDrainRate * Time::fixedDeltaTime;
    Lift(verticalFlySpeed);
    return SetHoverSound(true);
  }
  hoverEngaged = false;
  // Has to follow the clearing of hoverEngaged, which IsHeldUp reads. Gravity still stays off if
  // he flies freely or glides in a dash.
  motor->gravityOff = IsHeldUp();
  SetHoverSound(false);
}

void PlayerCharacter::SetHoverSound(bool on) {
  // UpdateHover calls this in each step of a hover, so only a change of state posts an event.
  if (std::exchange(hoverSoundPlaying_, on) == on) return;
  const std::string& event = on ? hoverStartSound : hoverStopSound;
  if (!event.empty()) SoundEventManager::PostEvent(event, gameObject);
}

// ---- Each frame --------------------------------------------------------------------------------

void PlayerCharacter::UpdateMovement() {
  // Asked in every frame, this is what ends the dashing state once the glide window has run out;
  // Dash itself only switches it on.
  SetDashing(IsDashGliding());
  motor->gravityOff = IsHeldUp();
  if (InputManager::GetButtonDown(InputActionId::Dash) && CanDash()) Dash();
  if (Time::time < dashTurnEnd_) TurnDash();
  // Without hoverReplacesJump he must be off the ground already, which leaves the press on the
  // floor to the ordinary jump.
  const bool rises = IsHoverMode() && InputManager::GetButton(InputActionId::Jump) &&
                     hub->InputAllowed.Get() && !IsControlLocked() && !IsLevelOver() &&
                     (hoverReplacesJump || !motor->Grounded());
  // The exchange runs only if he rises, so letting go of the button doesn't clear hoverEngaged
  // here; UpdateHover does that in the next fixed step.
  if (rises && !std::exchange(hoverEngaged, true))
    hub->Jump.Deactivate(0);  // or its force would lift him, too
  if (IsInputPaused()) SetHoverSound(false);
  if (!jetEffectEnabled) return;
  const bool flies = (outOfPlay || hoverEngaged) && IsThrottleMoving();
  jets_.SetOn(!IsInputPaused() && (flies || motor->Velocity().Magnitude() > kStreakingSpeed));
}

// ---- Dashes ------------------------------------------------------------------------------------

bool PlayerCharacter::IsDashCoolingDown() const { return dashReadyTime > Time::time; }

bool PlayerCharacter::IsDashGliding() const {
  // Dash sets dashReadyTime to its own time plus the cooldown, so the subtraction gives back when
  // it began. With a cooldown of 2 s and a window of 0.3 s, a dash at 10 s is ready again at 12 s
  // and glides until 10.3 s.
  return !suppressDashGlide && Time::time < dashReadyTime - dashCooldown + dashGlideWindow;
}

bool PlayerCharacter::CanDash() const {
  return hub->InputAllowed.Get() && !IsControlLocked() && !outOfPlay && !IsFreeFlightMode() &&
         !IsLevelOver() && (energy >= dashEnergyCost || dashEnergyCost <= 0) &&
         !IsDashCoolingDown();
}

void PlayerCharacter::Dash() {
  constexpr float kLate = 0.06f;  // seconds; fingers don't press two keys at once
  const Vector2 direction = hub->MoveInput.Get();
  const bool isAimed = direction != Vector2::Zero;
  // Without a direction he dashes straight ahead, and TurnDash may still redirect him for the next
  // 0.06 s. An aimed dash sets dashTurnEnd_ to 0, which closes that window.
  ApplyDashImpulse(dashForce, isAimed ? direction : Vector2(0, 1));
  dashTurnEnd_ = isAimed ? 0 : Time::time + kLate;
  if (GetMovementMode() != 2 && !IsEnergyFree() && !*DebugCommands::dashCostFree)
    energy -= dashEnergyCost;
  dashReadyTime = Time::time + dashCooldown;
  SetDashing(true);
  SoundEventManager::PostEvent("Dash", gameObject);
  Vibrate(0.5f, 0.1f);
  jets_.Burst();
}

/// He meant to dodge aside, and his other finger was late.
void PlayerCharacter::TurnDash() {
  const Vector2 direction = hub->MoveInput.Get();
  if (direction == Vector2::Zero) return;
  // Closes the window, so a dash turns once at most. The turn costs no energy and leaves the
  // cooldown as it was.
  dashTurnEnd_ = 0;
  ApplyDashImpulse(dashForce, direction);
}

void PlayerCharacter::ApplyDashImpulse(float force, Vector2 direction) {
  motor->StopSoftForces();
  // UpdateMovement has worked out gravityOff earlier in the frame, before the dash began, so it is
  // switched off here at once.
  motor->gravityOff = true;
  const Vector3 way = Vector3(direction.x, 0, direction.y).Normalized();
  // The direction is relative to the camera, pitch included: who looks up and dashes ahead also
  // goes up.
  const Vector3 push = cameraRig->transform->TransformDirection(way) * (force / Time::timeScale);
  // At a time scale of 0 the division yields infinity or NaN, which must not get into the
  // throttle. A finite push replaces the throttle and isn't added to it.
  if (std::isfinite(push.SqrMagnitude())) hub->MotorThrottle.Set(push);
}

/// In a dash the legs don't brake him, and he sees wider.
void PlayerCharacter::SetDashing(bool dashing) {
  if (std::exchange(dashing_, dashing) == dashing) return;
  hub->Broadcast(PlayerState::kDashing, dashing);
  cameraRig->Zoom();
}

}  // namespace halvorn
