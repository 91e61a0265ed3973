/*
 * Turns presses of the jump button into jumps in the air, and drives the ledge climbing in each
 * frame. Update only asks the hub to start or stop an activity; the CanStart_ methods decide, and
 * the OnStart_ and OnStop_ methods carry it out. The count of remaining jumps is spent by each air
 * jump and refilled by Land, or whenever the source of the limit changes. The grip on a ledge is
 * shared state: while there is one, no air jump starts.
 */
#include "halvorn/player/abilities/JumpAbility.h"

#include "engine/animation/AnimationClip.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/InputService.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

DESCRIBE(NoLedgeGrab)
DESCRIBE(NoLedgeGrabArea)
DESCRIBE(JumpAbility,
         FIELDS(airPush, airJumpSpeed, jumpLimit, airDamping, reachDistance, headroomDistance,
                probeRadiusFactor, ledgeClearance, minHangHeight, maxLedgeHeight,
                hangOffsetFirstPerson, hangOffset, hangSinkStep, hangDuration, climbDuration,
                climbOffset, pushOffForce, excludedTag, ledgeEffect, ledgeEffectOffset,
                ledgeEffectClip),
         CALLS(CanStart_AirJump, OnStart_AirJump, OnStop_AirJump, CanStart_Jump, OnStart_Jump,
               OnEvent_FallImpact, CanStart_LedgeClimb, OnStart_LedgeClimb, OnStop_LedgeClimb,
               OnStart_Dead))

void JumpAbility::Awake() {
  GatherParts();
  motor_ = CachedRoot()->GetComponentInChildren<FirstPersonMotor>();
  hub_ = CachedRoot()->GetComponentInChildren<PlayerAbilityHub>();
  eye_ = CachedRoot()->GetComponentInChildren<FirstPersonCameraRig>();
  remainingJumps_ = jumpLimit;
}

// The count is refilled at once, even in mid-air, and not just at the next landing.
void JumpAbility::SetJumpLimitSource(Ref<Object> source) {
  jumpLimitSource_ = source;
  RefreshJumpLimit();
}

void JumpAbility::ClearJumpLimitSource() { SetJumpLimitSource(nullptr); }

int JumpAbility::RefreshJumpLimit() {
  // With no source, or an object that isn't a JumpLimitSource, the cast gives null and jumpLimit
  // counts.
  const auto* source = dynamic_cast<const JumpLimitSource*>(jumpLimitSource_.Get());
  return remainingJumps_ = source ? source->GetJumpLimit() : jumpLimit;
}

void JumpAbility::Update() {
  const bool isHeld = InputService::GetButton("Jump");  // no page can swallow this answer
  // A spent press stays spent for as long as the button is down, so holding it can't start a jump
  // later.
  if (!isHeld) pressIsSpent_ = false;
  if (InputManager::GetButtonDown(InputActionId::Jump)) {
    // The ledge comes first, so that a press which grabs one doesn't cost a jump as well.
    if (!hub_->LedgeClimb.TryActivate()) hub_->AirJump.TryActivate();
  } else if (!isHeld) {
    hub_->AirJump.TryDeactivate();
  }
  ApplyAirDamping();
  DetectLedge();
  FollowLedge();
  UpdateHang();
}

void JumpAbility::ApplyAirDamping() {
  const auto player = PlayerCharacter::Instance();
  const bool hasItsOwn = motor_->Grounded() || hub_->AirJump.IsActive() ||
                         (player && (player->FliesFreely() || player->IsDashGliding()));
  motor_->airDamping = hasItsOwn ? 0 : airDamping;
}

bool JumpAbility::CanStart_AirJump() {
  const auto player = PlayerCharacter::Instance();
  if (player && (player->outOfPlay || player->keepDefaultJumpLimit)) return false;
  if (!CanStart_Jump() || remainingJumps_ < 1 || motor_->Grounded() || Climbing()) return false;
  // A jump from the ground has precedence: if one is active or can start now, this press takes
  // nothing from the count.
  if (hub_->Jump.IsActive() || hub_->Jump.TryActivate(false)) return false;
  if (jumpFrame_ == Time::frameCount) return false;  // in a long one he may have hit his head, too
  // A spring has just thrown him up faster than that; he keeps it for when he has slowed down.
  if (player && player->IsThrown() && hub_->MotorThrottle.Get().y * Time::timeScale > airJumpSpeed)
    return false;
  return hub_->AirJumpAllowed.Ask();
}

void JumpAbility::OnStart_AirJump() {
  if (Time::timeScale == 0) return;
  SoundEventManager::PostEvent("Air_Jump", gameObject);
  --remainingJumps_;
  // Blocks CanStart_Jump, and with it jumps from the ground and in the air, until OnStop_AirJump
  // reports the release.
  buttonReleased_ = false;
  motor_->StopSoftForces();
  motor_->Leap(airJumpSpeed);
  const Vector2 input = hub_->MoveInput.Get();
  motor_->AddForce(transform->TransformDirection({input.x, 0, input.y}) * airPush);
}

void JumpAbility::OnStop_AirJump() { buttonReleased_ = true; }

void JumpAbility::Land() {
  // With a jumpLimit of 1 and no other source, a spent count of 0 goes back to 1 here. Only LetGo
  // is cleared below, as the other grips belong to a climb that is still moving him.
  RefreshJumpLimit();
  if (grip_ == Grip::LetGo) grip_ = Grip::None;
}

}  // namespace halvorn
