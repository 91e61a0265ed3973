/*
 * Turns the body, bends its spine towards the look and feeds the animator, once a frame and on top
 * of the pose that the animator has just written. The event hub supplies view, velocity and input;
 * from these the steps of PerFrame keep smoothed yaws, bone weights and speeds as members that
 * later steps and the next frame read. OnEnable has to find the hub before StartUp checks the
 * setup, and an incomplete body switches itself off there. While game time stands still, only the
 * spine is posed.
 */
#include "halvorn/player/body/FirstPersonBodyAnimator.h"

#include <cmath>

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/objects/DebugMarker.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonBodyAnimator,
         FIELDS(headBone, lowerSpineBone, maxBodyViewYaw, bodyFollowRate, bodyFollowRateMoving,
                lookFollowRate, maxLean, leanRate, leanSpread, aiming),
         CALLS(OnGet_BodyYaw, OnGet_AimDirection, OnEvent_FallImpact, PlayTrigger))

constexpr float kStill = 0.1f;  // metres per second

// ---- Life --------------------------------------------------------------------------------------

void FirstPersonBodyAnimator::OnEnable() {
  if (!hub_) hub_ = transform->Root()->GetComponentInChildren<PlayerEventHubBase>();
  if (hub_) hub_->Register(this);
}
void FirstPersonBodyAnimator::OnDisable() {
  if (hub_) hub_->Unregister(this);
}

bool FirstPersonBodyAnimator::IsComplete() const {
  // The climb in StartUp goes from parent to parent until it meets the hips, so the head must hang
  // below the lower spine bone, and that bone below this body.
  return headBone && lowerSpineBone && animator_ && hub_ &&
         FrameworkUtility::IsDescendantOf(headBone->transform, lowerSpineBone->transform) &&
         FrameworkUtility::IsDescendantOf(lowerSpineBone->transform, transform);
}

void FirstPersonBodyAnimator::StartUp() {
  animator_ = GetComponent<Animator>();
  if (!IsComplete()) {
    Log::Error("A body needs a player, an Animator, and a spine from head to hips", this);
    return SetEnabled(false);
  }
  const Ref<Transform> hips = lowerSpineBone->transform->Parent();
  // The lower spine bone is the last one taken; the hips themselves stay as the animator poses
  // them.
  for (Ref<Transform> bone = headBone->transform; bone != hips; bone = bone->Parent())
    boneChain_.push_back(bone);
  ComputeWeights();
  // Forward and up of the body are kept in the space of the hips as they stand now, so that
  // UpdateSpineLook can aim bones whose own axes point anywhere.
  const Quaternion turn = Quaternion::Inverse(hips->Rotation()) * transform->Rotation();
  forwardReference_ = turn * Vector3::Forward;
  upReference_ = turn * Vector3::Up;
  // All three begin at the present yaw, or the body would swing round from 0 in its first frames.
  bodyYaw_ = targetBodyYaw_ = previousBodyYaw_ = transform->EulerAngles().y;
  // UpdateSpeeds divides by this speed, hence at least 0.1. Without a motor it stays at 4.
  if (const auto motor = transform->Root()->GetComponentInChildren<FirstPersonMotor>())
    walkSteadySpeed_ = Mathf::Max(0.1f, motor->ComputeSteadySpeed(ParameterWords::kDefaultProfile));
}

/// The first bone bears the most.
void FirstPersonBodyAnimator::ComputeWeights() {
  const auto count = static_cast<float>(boneChain_.size());
  float sum = 0;
  for (std::size_t i = 0; i < boneChain_.size(); ++i) {
    // With three bones the cubes are 1, 0.296 and 0.037, in all 1.333; divided by that, the shares
    // are 0.75, 0.222 and 0.028 from the head down.
    const float weight = std::pow((count - static_cast<float>(i)) / count, 3.f);
    weights_.push_back({weight, weight});
    sum += weight;
  }
  for (Weights& weight : weights_) weight.base /= sum;
  // The present shares begin in reverse, with the lowest bone bearing the most, as UpdateSpineLook
  // wants them in first person.
  for (std::size_t i = 0; i < weights_.size(); ++i)
    weights_[i].current = weights_[weights_.size() - 1 - i].base;
}

/// The game may stop in the middle of a frame: whatever has begun to move his eye ends it. The
/// Animator writes its pose also while the game waits.
void FirstPersonBodyAnimator::LateUpdate() { Time::deltaTime > 0 ? PerFrame() : UpdateSpineLook(); }

void FirstPersonBodyAnimator::PerFrame() {
  // The yaw must be set before the spine is bent, as the bones hang on the body and lean about its
  // right side. The animator's values come after the speeds and the ground state that they report.
  grounded_ = UpdateGroundState();
  UpdateBodyYaw();
  UpdateSpineLook();
  UpdateSpeeds();
  UpdateAnimatorParameters();
  UpdateAimObjects();
}

bool FirstPersonBodyAnimator::UpdateGroundState() {
  // The ball starts 0.1 above the body's origin and sinks by 1, so ground as much as 0.9 below the
  // origin still counts.
  return bool(Physics::SphereCast(transform->Position() + Vector3::Up * 0.5f, 0.4f, Vector3::Down,
                                  1, FirstPersonMotor::kCollisionMask));
}

bool FirstPersonBodyAnimator::IsMoving() {
  return SpatialMath::Flatten(hub_->Velocity.Get()).Magnitude() > 0.01f;
}

float FirstPersonBodyAnimator::OnGet_BodyYaw() { return transform->EulerAngles().y; }
Vector3 FirstPersonBodyAnimator::OnGet_AimDirection() {
  return (hub_->LookPoint.Get() - headBone->transform->Position()).Normalized();
}

void FirstPersonBodyAnimator::OnEvent_FallImpact(float speed) {
  constexpr float kFelt = 0.1f;  // metres a step: a jump
  if (speed > kFelt) PlayTrigger();
}

// ---- Turning -----------------------------------------------------------------------------------

/// The feet stay where they are until he looks too far aside, or walks.
void FirstPersonBodyAnimator::UpdateBodyYaw() {
  constexpr float kMost = 90, kPull = 0.1f;  // degrees from the view; share in 1/60 s
  const float view = hub_->Rotation.Get().y, root = transform->Root()->EulerAngles().y;
  const bool walks = hub_->Velocity.Get().Magnitude() > kStill;
  // This goes to the target of the frame before; the target itself is moved on at the end.
  bodyYaw_ = Mathf::LerpAngle(bodyYaw_, targetBodyYaw_,
                              Time::deltaTime * (walks ? bodyFollowRateMoving : bodyFollowRate));
  const float aside = Mathf::DeltaAngle(view, bodyYaw_);
  // With view and root at 100 and the body at 0, aside is -100 and the body is put at 10. The
  // target goes along, or it would pull the body back out of range.
  if (std::abs(aside) > kMost) bodyYaw_ = targetBodyYaw_ = root + std::copysign(kMost, aside);
  bodyYaw_ = Mathf::DeltaAngle(0, bodyYaw_);
  // The yaw is set in world space, so that the feet do not turn along when the root does.
  transform->SetEulerAngles({0, bodyYaw_, 0});
  // In a frame of 1/60 s the target goes a tenth of the way to the root, in one of 1/30 s 1 - 0.9
  // * 0.9 = 0.19, so the pace does not hang on the frame rate. Once he stands and looks less far
  // aside, the target rests.
  if (walks || std::abs(aside) > maxBodyViewYaw)
    targetBodyYaw_ =
        Mathf::LerpAngle(targetBodyYaw_, root, 1 - std::pow(1 - kPull, Time::deltaTime * 60));
}

/// Where the bones turn to: at once from inside, slowly for others.
void FirstPersonBodyAnimator::FollowLook(bool isInside) {
  constexpr float kSteepest = 88;  // degrees; straight down is no way to turn to
  const Vector2 angles = hub_->Rotation.Get();
  const float pitch = std::clamp(angles.x, -kSteepest, kSteepest);
  const Vector3 look = Quaternion::Euler(pitch, angles.y, 0) * Vector3::Forward;
  if (isInside) {
    lookDirection_ = look;
    return;
  }
  Vector3 seen = transform->InverseTransformDirection(look);
  // In the body's own space a negative z lies behind him; such a look is brought round to his
  // side.
  seen.z = Mathf::Max(0.f, seen.z);  // nobody looks through his own neck
  lookDirection_ = Vector3::Slerp(lookDirection_, transform->TransformDirection(seen),
                                  lookFollowRate * Time::deltaTime);
}

void FirstPersonBodyAnimator::UpdateSpineLook() {
  constexpr float kBendRate = 2.6f;  // share of the way per second
  const bool isInside = hub_->FirstPersonView.Get();
  const bool bendsLow = isInside || hub_->Aim.IsActive();
  // This is still the value of the last frame, since UpdateAnimatorParameters writes it later.
  const bool moves = animator_->GetBool("Moving");
  // True for the one frame in which he comes to a halt: then the shares jump to their targets
  // instead of drifting there.
  const bool hasStopped = std::exchange(wasMoving_, moves) && !moves;
  const Quaternion hips = lowerSpineBone->transform->Parent()->Rotation();
  FollowLook(isInside);
  const float pitch = std::clamp(hub_->Rotation.Get().x, -maxLean, maxLean);
  if (!isInside)
    lean_ = Mathf::Lerp(lean_, pitch, Mathf::SmoothStep(0, 1, Time::deltaTime * leanRate));

  const std::size_t count = boneChain_.size();
  for (std::size_t i = 0; i < count; ++i) {
    // Seen from outside and not aiming, the head bears the most; otherwise the same shares are
    // dealt out from the other end.
    const float target = weights_[bendsLow ? count - 1 - i : i].base;
    float& weight = weights_[i].current;
    weight = hasStopped ? target : Mathf::Lerp(weight, target, Time::deltaTime * kBendRate);
    // Whatever bears the most only turns; the others look up and down as well.
    const Vector3 way = Vector3::Slerp(lookDirection_, SpatialMath::Flatten(lookDirection_),
                                       weight / weights_[0].base);
    // The pose under this is new from the animator, so each turn is added once and does not pile
    // up over frames. The share of the bend says how far this bone goes.
    Transform& bone = *boneChain_[i];
    bone.SetRotation(SpatialMath::AlignRotation(
        bone.Rotation(), hips, way, weight, forwardReference_, upReference_, Quaternion::Identity));
    if (isInside) continue;
    // Both kinds of shares add up to 1, so the whole spine leans by lean_. With three bones,
    // spread 0.25 and a low bend, the head takes 0.75 + 0.25 * (0.028 - 0.75), about 0.57 of it.
    const float share = Mathf::Lerp(weights_[i].base, weight, leanSpread);
    bone.SetRotation(Quaternion::AngleAxis(share * lean_, transform->Right()) * bone.Rotation());
  }
}

// ---- Walking -----------------------------------------------------------------------------------

/// Comes to rest once it is small, but in short frames it begins no less small.
static float Follow(float value, float target, float share, float still) {
  const float next = Mathf::Lerp(value, target, share);
  // The target decides about the dead zone: on the way to 1 a first step to 0.01 is kept, though
  // it is less than a limit of 0.03.
  return std::abs(target) < still ? VectorMath::DeadZone(next, still) : next;
}

void FirstPersonBodyAnimator::UpdateSpeeds() {
  constexpr float kTurnSample = 0.1f, kTurnShare = 0.2f;  // seconds; of the degrees in 1/60 s
  const float frames = Time::deltaTime * 60;
  if (Time::time > nextTurnSampleTime_) {
    // The time since the last sample, which is longer than 0.1 s when frames are long. If 9
    // degrees were turned in 0.15 s, that is 1 degree in 1/60 s, and the target becomes 0.2.
    const float passed = Time::time - nextTurnSampleTime_ + kTurnSample;
    const float turned = Mathf::DeltaAngle(std::exchange(previousBodyYaw_, bodyYaw_), bodyYaw_);
    targetTurn_ = turned * kTurnShare / (passed * 60);
    nextTurnSampleTime_ = Time::time + kTurnSample;
  }
  const float root = transform->Root()->EulerAngles().y;
  turn_ = Follow(turn_, targetTurn_, Time::deltaTime, 0.0001f);
  const float turned = Mathf::DeltaAngle(std::exchange(previousRootYaw_, root), root);
  // Once the root turns more slowly than 30 degrees a second, the turn dies away quickly, to 0.6
  // of itself in each 1/60 s.
  if (std::abs(turned) < 0.5f * frames) turn_ *= std::pow(0.6f, frames);

  const Vector3 way = transform->Root()->InverseTransformDirection(hub_->Velocity.Get());
  const float input = hub_->MoveInput.Get().x;
  constexpr float kStands = 0.03f;
  forwardSpeed_ = Follow(forwardSpeed_, way.z / walkSteadySpeed_, Time::deltaTime * 100, kStands);
  // Only the side counts: a stick pushed halfway strafes as much as one pushed fully.
  const auto side = static_cast<float>((input > 0) - (input < 0));
  strafe_ = Follow(strafe_, side, Time::deltaTime * 5, kStands);
}

void FirstPersonBodyAnimator::UpdateAnimatorParameters() {
  Animator& body = *animator_;
  body.SetBool("SelectSlot", hub_->SelectSlot.IsActive());
  body.SetBool("OutOfControl", hub_->OutOfControl.IsActive());
  body.SetBool("Aim", hub_->Aim.IsActive());
  body.SetBool("Grounded", grounded_);
  body.SetBool("Moving", IsMoving());
  body.SetFloat("Turn", turn_);
  constexpr float kFastest = 2, kPace = 12;  // times his usual speed; no legs follow a dash
  const float forward = Mathf::Clamp(forwardSpeed_, -kFastest, kFastest);
  // The animator's own value is the state that is moved on; from 0 to 2 it takes a sixth of a
  // second.
  body.SetFloat("Forward",
                Mathf::MoveTowards(body.GetFloat("Forward"), forward, kPace * Time::deltaTime));
  body.SetFloat("Strafe", strafe_);
  body.SetFloat("Pitch", -hub_->Rotation.Get().x / 90);
  float up = 0;
  // Falling slides from the last value towards -1, rising follows the throttle at once, and on the
  // ground it is 0.
  if (!grounded_)
    up = hub_->Velocity.Get().y < 0
             ? Mathf::Lerp(body.GetFloat("Vertical"), -1, Time::deltaTime * 3)
             : hub_->MotorThrottle.Get().y * 10;
  body.SetFloat("Vertical", up);
}

void FirstPersonBodyAnimator::UpdateAimObjects() {
  // The markers are made when they are first wanted, so until then both are null and the return
  // below keeps them from being used.
  if (aiming && !aimTarget_) {
    aimTarget_ = DebugMarker::CreateSmall({});
    aimLine_ = DebugMarker::CreateThin(headBone->transform);
  }
  for (const auto& marker : {aimTarget_, aimLine_})
    if (marker && marker->activeSelf() != aiming) marker->SetActive(aiming);
  if (!aiming) return;
  aimTarget_->transform->SetPosition(hub_->LookPoint.Get());
  aimLine_->transform->LookAt(hub_->LookPoint.Get());
}

void FirstPersonBodyAnimator::PlayTrigger() { animator_->SetTrigger("Action"); }

}  // namespace halvorn
