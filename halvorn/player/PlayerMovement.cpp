// Hovering on a tank of energy, flying, and dashes.

#include <cmath>

#include "engine/base/Time.h"
#include "engine/particles/ParticleSystem.h"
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
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

constexpr float kStreakingSpeed = 16;  ///< metres per second: a long fall, or thrown by a pad

static Ref<PlayerModifierAsset> ToolOf(const PlayerCharacter& player) {
  return player.toolHolder && !player.toolHolder->IsToolEmpty() ? player.toolHolder->HeldTool()
                                                                : nullptr;
}

int PlayerCharacter::GetMovementMode() const {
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
  return (motor->Grounded() ? 1 : 0) + jumpAbility->RemainingJumps();
}

bool PlayerCharacter::IsThrottleMoving() const {
  const Vector3 throttle = hub->MotorThrottle.Get();
  return std::hypot(throttle.x, throttle.z) > 0.1f;
}

// ---- The fixed step ----------------------------------------------------------------------------

void PlayerCharacter::FixedUpdate() {
  if (IsDead() || controlLocked_) return hub->MotorThrottle.Set(Vector3::Zero);
  if (outOfPlay || IsFreeFlightMode()) {
    if (InputManager::GetButton(InputActionId::Jump))
      Lift(verticalFlySpeed);
    else if (InputManager::GetButton(InputActionId::Descend))
      Lift(-verticalFlySpeed);
  }
  if (IsHoverMode() && hub->InputAllowed.Get() && !controlLocked_) UpdateHover();

  if (runMode && characterDefinition) motor->speedScale = characterDefinition->speedMultiplier;
}

void PlayerCharacter::Lift(float speed) {
  AddToThrottle(Vector3::Up * (speed * Time::deltaTime / Time::timeScale));
}

void PlayerCharacter::UpdateHover() {
  if (!hoverEngaged) {
    const float rate = motor->Grounded() ? groundedRechargeRate : airborneRechargeRate;
    if (energy < maxEnergy) energy += rate * Time::fixedDeltaTime;
    return;
  }
  if (InputManager::GetButton(InputActionId::Jump) && !outOfPlay && energy > 0) {
    if (!IsEnergyFree() && !*DebugCommands::unlimitedHoverEnergy)
      energy -= hoverDrainRate * Time::fixedDeltaTime;
    Lift(verticalFlySpeed);
    if (!std::exchange(hoverSoundPlaying_, true) && !hoverStartSound.empty())
      SoundEventManager::PostEvent(hoverStartSound, gameObject);
    return;
  }
  hoverEngaged = false;
  motor->gravityOff = outOfPlay || IsDashGliding();
  if (std::exchange(hoverSoundPlaying_, false) && !hoverStopSound.empty())
    SoundEventManager::PostEvent(hoverStopSound, gameObject);
}

// ---- Each frame --------------------------------------------------------------------------------

/// Until then a dash that went ahead, for want of another way, may take one.
static Static<float> turnsUntil;

void PlayerCharacter::UpdateMovement() {
  SetDashing(IsDashGliding());
  motor->gravityOff = outOfPlay || hoverEngaged || IsDashGliding() || IsFreeFlightMode();
  if (InputManager::GetButtonDown(InputActionId::Dash) && CanDash()) Dash();
  // Fingers don't come down together: a way that is meant a moment later still turns a dash.
  if (const Vector2 way = hub->MoveInput.Get(); Time::time < *turnsUntil && way != Vector2::Zero) {
    turnsUntil = 0;
    ApplyDashImpulse(dashForce, way);
  }
  if (IsHoverMode() && InputManager::GetButton(InputActionId::Jump) && !IsControlLocked() &&
      (hoverReplacesJump || !motor->Grounded()) && !IsLevelOver())
    hoverEngaged = true;
  if (!jetEffectEnabled) return;
  const bool flies = (outOfPlay || hoverEngaged) && IsThrottleMoving();
  SetJetsOn(!IsInputPaused() && (flies || motor->Velocity().Magnitude() > kStreakingSpeed));
}

// ---- Dashes ------------------------------------------------------------------------------------

bool PlayerCharacter::IsDashCoolingDown() const { return dashReadyTime > Time::time; }

bool PlayerCharacter::IsDashGliding() const {
  return Time::time < dashReadyTime - dashCooldown + dashGlideWindow;
}

bool PlayerCharacter::CanDash() const {
  return hub->InputAllowed.Get() && !IsControlLocked() && !outOfPlay && !IsFreeFlightMode() &&
         !IsLevelOver() && energy >= dashEnergyCost && !IsDashCoolingDown();
}

void PlayerCharacter::Dash() {
  const Vector2 direction = hub->MoveInput.Get();
  constexpr float kHaste = 0.07f;  // seconds
  turnsUntil = direction == Vector2::Zero ? Time::time + kHaste : 0;
  ApplyDashImpulse(dashForce, direction == Vector2::Zero ? Vector2(0, 1) : direction);
  if (GetMovementMode() != 2 && !IsEnergyFree() && !*DebugCommands::dashCostFree)
    energy -= dashEnergyCost;
  dashReadyTime = Time::time + dashCooldown;
  SetDashing(true);
  SoundEventManager::PostEvent("Dash", gameObject);
  Vibrate(0.5f, 0.1f);
  for (ParticleSystem& jet : Alive(jets_)) jet.Emit(30);
}

void PlayerCharacter::ApplyDashImpulse(float force, Vector2 direction) {
  motor->StopSoftForces();
  motor->gravityOff = true;
  const Vector3 way = Vector3(direction.x, 0, direction.y).Normalized();
  const Vector3 push = cameraRig->transform->TransformDirection(way) * (force / Time::timeScale);
  if (std::isfinite(push.SqrMagnitude())) hub->MotorThrottle.Set(push);
}

/// In a dash the legs don't brake him, and he sees wider.
void PlayerCharacter::SetDashing(bool dashing) {
  if (std::exchange(dashing_, dashing) == dashing) return;
  hub->Broadcast(PlayerState::kDashing, dashing);
  cameraRig->Zoom();
}

// ---- Jets --------------------------------------------------------------------------------------

void PlayerCharacter::PrepareJets() {
  if (!jetEffectRoot) return;
  jetEffectRoot->SetActive(true);
  jets_ = jetEffectRoot->GetComponentsInChildren<ParticleSystem>();
  for (const auto& jet : jets_) {
    jetRates_.push_back(SceneObjectUtility::GetEmissionRate(jet));
    SceneObjectUtility::SetEmissionRate(jet, 0);
  }
}

void PlayerCharacter::SetJetsOn(bool on) {
  if (std::exchange(jetsOn_, on) == on) return;
  for (std::size_t i = 0; i < jets_.size(); ++i)
    SceneObjectUtility::SetEmissionRate(jets_[i], on ? jetRates_[i] : 0);
}

}  // namespace halvorn
