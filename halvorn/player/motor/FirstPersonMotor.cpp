#include "halvorn/player/motor/FirstPersonMotor.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/Terrain.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/physics/CharacterController.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/core/InputService.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/body/AnimationSoundRelay.h"
#include "halvorn/player/motor/FootstepSurfaceManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(FirstPersonMotor,
         FIELDS(speedScale, acceleration, damping, backwardFactor, airFactor, uphillFactor,
                downhillFactor, freeFly, jumpImpulse, jumpDamping, jumpHoldImpulse, jumpHoldDamping,
                forceDamping, pushStrength, gravityScale, gravityOff, slideAngle, slideRate,
                wallBounce, wallFriction, makeTriggerCapsule),
         CALLS(OnGet_Position, OnSet_Position, OnGet_Velocity, OnSet_Velocity, OnGet_StepOffset,
               OnGet_SlopeLimit, OnGet_Radius, OnGet_Height, OnGet_MotorThrottle,
               OnSet_MotorThrottle, OnGet_MotorJumpDone, OnGet_FallSpeed, OnSet_FallSpeed,
               OnGet_FallSpeedFloor, OnSet_FallSpeedFloor, OnGet_Platform, OnSet_Platform,
               OnGet_GroundTexture, OnGet_MotorFlag, OnSet_MotorFlag, OnEvent_Move,
               OnEvent_ForceImpact, OnEvent_Stop, CanStart_Jump, OnStart_Jump, OnStop_Jump,
               OnStop_Crouch))

constexpr float kSkinWidth = CharacterController::kSkinWidth;

Ref<PlayerEventHubBase> FirstPersonMotor::Hub() {
  if (!hub_) hub_ = dynamic_cast<PlayerEventHubBase*>(Router().Get());
  return hub_;
}

Ref<CharacterController> FirstPersonMotor::Controller() {
  if (!controller_) controller_ = GetComponent<CharacterController>();
  return controller_;
}

float FirstPersonMotor::SkinWidth() const { return kSkinWidth; }
Vector3 FirstPersonMotor::Velocity() { return Controller()->velocity; }
float FirstPersonMotor::SquaredWalkingSpeed() {
  const float perSecond = 60 * Time::timeScale;
  const Vector3 legs = SpatialMath::Flatten(Hub()->MotorThrottle.Get()) * perSecond;
  const Vector3 walked = Velocity() - externalForce_ * perSecond;  // also against a belt
  return std::min(walked.SqrMagnitude(), legs.SqrMagnitude());
}

// ---- Life --------------------------------------------------------------------------------------

void FirstPersonMotor::Awake() {
  FrameworkBehaviour::Awake();
  CharacterController& controller = *Controller();
  standHeight_ = controller.height;
  standCenter_ = {0, standHeight_ / 2, 0};
  controller.center = standCenter_;
  controller.radius = standHeight_ * 0.35f;
}

void FirstPersonMotor::Start() {
  ReloadParameters();
  Place(transform->Position());
  ProbeGround();  // who stands here from the start has not landed
  if (!makeTriggerCapsule) return;
  const auto object = GameObject::Create("BodyTrigger", transform);
  object->layer = Layer::Player;
  triggerCapsule_ = object->AddComponent<CapsuleCollider>();
  triggerCapsule_->SetTrigger(true);
  FitTriggerCapsule();
}

void FirstPersonMotor::FitTriggerCapsule() {
  const CharacterController& controller = *Controller();
  triggerCapsule_->SetRadius(controller.radius + kSkinWidth);
  triggerCapsule_->SetHeight(controller.height + 2 * kSkinWidth);
  triggerCapsule_->SetCenter(controller.center);
}

void FirstPersonMotor::OnEnable() {
  FrameworkBehaviour::OnEnable();
  NamedHandlerRegistry::Register<void(Vector3)>(CachedRoot(), PlayerHandler::kPush,
                                                Bind<&FirstPersonMotor::AddForce>(this));
}

void FirstPersonMotor::OnDisable() {
  FrameworkBehaviour::OnDisable();
  NamedHandlerRegistry::Unregister<void(Vector3)>(CachedRoot(), PlayerHandler::kPush,
                                                  Bind<&FirstPersonMotor::AddForce>(this));
}

void FirstPersonMotor::SetPosition(Vector3 position) {
  if (const auto hub = dynamic_cast<PlayerAbilityHub*>(Hub().Get())) hub->LedgeClimb.Deactivate();
  Place(position);
}

void FirstPersonMotor::Place(Vector3 position) {
  transform->SetPosition(position);
  previousPosition_ = position;
  covered_ = carried_ = Vector3::Zero;
  carrier_.Forget();
  if (!held) eye_.JumpTo(position);  // else he is being moved, step by step
}

void FirstPersonMotor::Stop() {
  const Vector3 before = transform->Position();
  Hub()->Move.Send(Vector3::Zero);
  const bool isCarried = carrier_.IsBelowFeet();
  if (isCarried) transform->SetPosition(before);  // a lift takes him along in the next step
  throttle_ = Vector3::Zero;
  jumpDone_ = true;
  jumpHoldForce_ = 0;
  externalForce_ = Vector3::Zero;
  StopSoftForces();
  Hub()->MoveInput.Set(Vector2::Zero);
  fallSpeed_ = lastFallSpeed_ = lowestFallSpeed_ = 0;
  // The eye goes on from where it was seen, which may be before the last step. A lift doesn't stop.
  const Vector3 eye = covered_ != Vector3::Zero && !isCarried ? eye_.seenFrom : SmoothPosition();
  previousPosition_ = transform->Position();
  covered_ = Vector3::Zero;
  if (!isCarried) carried_ = Vector3::Zero;
  eye_.GoOnFrom(eye, BetweenSteps());
}

void FirstPersonMotor::ApplyLaunchBoost() {
  if (Time::timeScale == 0) return;
  FollowTimeScale();
  RestartFall();
  throttle_.y += GameSettings::Instance()->launchBoost / Time::timeScale;
  lastGroundedTime_ = 0;
}

// ---- Between the steps -------------------------------------------------------------------------

Vector3 FirstPersonMotor::StepOf(Vector3 motion) {
  return VectorMath::ReplaceNaN3(motion * (FrameDelta() * Time::timeScale), Vector3::Zero);
}

/// Between two steps he is seen on the way that he has gone in the last one, so the eye never runs
/// ahead of what may stop him. A lift moves after him in each step, and he would be seen to sink
/// into it.
Vector3 FirstPersonMotor::BetweenSteps() const {
  return previousPosition_ - (covered_ + carried_) * (1 - Time::stepProgress);
}

Vector3 FirstPersonMotor::SmoothPosition() const { return eye_.Above(BetweenSteps()); }

void FirstPersonMotor::Update() {
  InitializeOnce();
  SmoothMove();
}

void FirstPersonMotor::SmoothMove() {
  eye_.Follow(carried_.y);
  if (held || IsProfileActive(PlayerState::kLocked)) previousPosition_ = transform->Position();
}

// ---- The fixed step ----------------------------------------------------------------------------

void FirstPersonMotor::FixedUpdate() {
  if (Time::timeScale == 0) return;
  carriedYaw_ = 0;
  if (held || IsProfileActive(PlayerState::kLocked)) {
    covered_ = carried_ = Vector3::Zero;  // or the eye would go on, and back, in each step
    return held ? carrier_.Forget() : Ride();
  }
  FollowTimeScale();
  const Vector3 before = previousPosition_;  // since then something may have pushed him
  UpdateMotor();
  UpdateJump();
  UpdateForces();
  UpdateSliding();
  UpdateOutOfControl();
  FixedMove();
  UpdateCollisions();
  UpdatePlatformMove();
  previousPosition_ = transform->Position();
  covered_ = previousPosition_ - before - carried_;
  covered_ = grounded_ ? eye_.OverGround(covered_, GroundNormal())
                       : eye_.OverLift(covered_, StepOf(moveDirection_).y);
  Controller()->velocity = covered_ / Time::fixedDeltaTime;  // not only that of the last move
  Stride();
}

void FirstPersonMotor::Stride() {
  constexpr float kFirst = 0.11f;  // seconds to the first step
  const bool stands = grounded_ && SquaredWalkingSpeed() < 1;
  strideTime_ = stands ? -kFirst : strideTime_ + Time::fixedDeltaTime;
}

void FirstPersonMotor::UpdateMotor() {
  if (freeFly)
    UpdateThrottleFree();
  else
    UpdateThrottleWalk();
  throttle_ = VectorMath::DeadZone3(throttle_, 0.0001f);
}

Vector2 FirstPersonMotor::Legs() {
  if (legsRest || (!grounded_ && Time::time < fliesUntil)) return Vector2::Zero;
  const float tilt = Vector2(InputService::GetAxis(InputService::kMoveX),
                             InputService::GetAxis(InputService::kMoveY))
                         .Magnitude();
  // Nobody tilts anything while something else makes him walk.
  return Hub()->MoveInput.Get() * (tilt > 0 ? std::min(tilt, 1.f) : 1);
}

void FirstPersonMotor::UpdateThrottleWalk() {
  UpdateSlopeFactor();
  const float control = grounded_ ? 1 : airFactor;
  const Vector2 input = Legs();
  const float forward = input.y > 0 ? input.y : input.y * backwardFactor;
  const Vector3 push = Vector3::Forward * forward + Vector3::Right * input.x;
  throttle_ += transform->TransformDirection(push) *
               (speedScale * acceleration * 0.1f * control * slopeFactor_);

  const float brake = !grounded_ && airDamping > 0 ? airDamping : damping;
  const float kept = 1 / (1 + brake * control * Time::timeScale);
  throttle_.x *= kept;
  throttle_.z *= kept;
}

void FirstPersonMotor::UpdateThrottleFree() {
  auto& hub = dynamic_cast<PlayerEventHub&>(*Hub());
  const Vector2 input = Legs();
  const float push = acceleration * 0.1f;
  throttle_ += hub.LookDirection.Get() * (push * input.y) + transform->Right() * (push * input.x);
  const float kept = 1 / (1 + Time::timeScale * damping);
  throttle_.x *= kept;
  throttle_.z *= kept;
}

void FirstPersonMotor::UpdateSlopeFactor() {
  slopeFactor_ = 1;
  if (!grounded_) return;
  const bool isTooSteep = GroundAngle() > std::max(Hub()->SlopeLimit.Get(), slideAngle);
  // What presses him down, such as the kick of a weapon held up, is no way uphill. And where he
  // can't go on, it counts where he wants to go, or he could not turn back.
  const Vector2 legs = Legs();
  const Vector3 way = isTooSteep ? transform->TransformDirection({legs.x, 0, legs.y})
                                 : SpatialMath::Flatten(throttle_);
  // 1 across the slope, above it downhill, below it uphill.
  const float slope = 2 - Vector3::Angle(GroundNormal(), way) / 90;
  if (std::abs(1 - slope) < 0.01f) return;
  if (slope > 1) {
    slopeFactor_ = downhillFactor != 1 ? slope * downhillFactor : 1.2f / slope;
    return;
  }
  slopeFactor_ = slope * (uphillFactor != 1 ? uphillFactor : 1.2f);
  if (isTooSteep) slopeFactor_ = 0;
}

// ---- Jumping -----------------------------------------------------------------------------------

void FirstPersonMotor::UpdateJump() {
  if (headContact_) Hub()->Jump.Deactivate(1);
  if (freeFly)
    UpdateJumpForceFree();
  else
    UpdateJumpForceWalk();
  throttle_.y += jumpHoldForce_ * Time::timeScale;
  jumpHoldForce_ /= 1 + Time::timeScale * jumpHoldDamping;
  throttle_.y /= 1 + Time::timeScale * jumpDamping;
}

void FirstPersonMotor::UpdateJumpForceWalk() {
  if (!Hub()->Jump.IsActive() || grounded_) return;
  if (jumpHoldFrames_ < 3)
    ++jumpHoldFrames_;
  else if (Hub()->Velocity.Get().y >= 0)
    jumpHoldForce_ += jumpHoldImpulse;
}

void FirstPersonMotor::UpdateJumpForceFree() {
  if (Hub()->Jump.IsActive()) jumpHoldForce_ += jumpHoldImpulse;
}

bool FirstPersonMotor::CanStart_Jump() {
  if (freeFly) return true;
  const auto player = PlayerCharacter::Instance();
  const double grace = player ? player->jumpGraceTime : 0.5;
  return jumpDone_ && Time::time - grace <= lastGroundedTime_;
}

void FirstPersonMotor::OnStart_Jump() {
  lastGroundedTime_ = 0;
  jumpDone_ = false;
  if ((freeFly && !grounded_) || Time::timeScale == 0) return;
  Leap(jumpImpulse);
}

void FirstPersonMotor::Leap(float speed) {
  FollowTimeScale();
  RestartFall();
  if (Time::unscaledTime - kickTime_ < kSameMoment) speed += kick_;
  throttle_.y = std::max(throttle_.y, speed / Time::timeScale);
}

// ---- Gravity and sliding -----------------------------------------------------------------------

float FirstPersonMotor::Pull() const { return gravityScale * 0.002f * Physics::gravity->y; }

/// While nothing is in the way.
Vector3 FirstPersonMotor::WayWithin(float steps) const {
  const auto spent = [steps](float damping) {  // of a push that fades: metres for each a step
    return damping > 0 ? (1 - std::pow(1 + damping, -steps)) / damping : steps;
  };
  const float lift = throttle_.y * spent(jumpDamping) + fallSpeed_ * steps;
  const Vector3 legs = SpatialMath::Flatten(throttle_) * steps;
  constexpr float kPace = 0.02f * 60;  // a step of physics, of those in which speeds are counted
  const Vector3 pushed = legs + externalForce_ * spent(forceDamping) + Vector3::Up * lift;
  return (pushed * Time::timeScale + Vector3::Up * (Pull() * steps * steps / 2)) * kPace;
}

RaycastHit FirstPersonMotor::Landing(float steps) const {
  constexpr int kPieces = 8;
  const Vector3 start = transform->Position();
  Vector3 from = start;
  for (int i = 1; i <= kPieces; ++i) {
    const Vector3 to = start + WayWithin(steps * i / kPieces);
    const RaycastHit hit =
        Physics::Raycast(from, to - from, Vector3::Distance(from, to), kCollisionMask);
    if (hit) return hit;
    from = to;
  }
  return {};
}

/// Not while he still rises, nor where he will get hold of an edge.
bool FirstPersonMotor::WillLandFasterThan(float speed) const {
  constexpr float kGround = 0.3f;            // of a normal's height; below that it is a wall
  constexpr float kAside = 0.4f, kGrip = 2;  // metres: his body's radius, and how high he reaches
  const bool isSlowed = fallSpeedFloor_ != 0 && -fallSpeedFloor_ * Time::timeScale <= speed;
  if (grounded_ || freeFly || gravityOff || held || isSlowed) return false;
  if (throttle_.y + externalForce_.y + fallSpeed_ > 0) return false;
  const float steps = (speed + fallSpeed_ * Time::timeScale) / -Pull();  // until he is that fast
  if (steps <= 0) return true;
  const Vector3 place = transform->Position();
  const float end = place.y + WayWithin(steps).y;
  const auto isGroundBelow = [end](Vector3 from) {
    return Physics::Raycast(from, Vector3::Down, from.y - end, kCollisionMask);
  };
  if (isGroundBelow(place)) return false;
  const RaycastHit ahead = Landing(steps);
  if (!ahead || ahead.normal.y >= kGround) return !ahead;
  const Vector3 aside = ahead.normal * kAside, above = ahead.point - aside + Vector3::Up * kGrip;
  return !isGroundBelow(ahead.point + aside) &&
         !Physics::Raycast(above, Vector3::Down, kGrip, kCollisionMask);
}

void FirstPersonMotor::RestartFall() {
  fallSpeed_ = lowestFallSpeed_ = Pull();
  StopPush(Vector3::Down);  // a slide goes on for a while, also where the ground is even again
}

void FirstPersonMotor::UpdateForces() {
  if (gravityOff) {
    fallSpeed_ = 0;
  } else {
    const float pull = TimeScaleUtility::FixedStepScale() * Pull();
    fallSpeed_ = !grounded_ || fallSpeed_ > 0 ? fallSpeed_ + pull : pull;
  }
  if (fallSpeed_ < lastFallSpeed_) lowestFallSpeed_ = fallSpeed_;
  if (fallSpeedFloor_ != 0) {  // he lands softly, however fast he was before
    fallSpeed_ = std::max(fallSpeed_, fallSpeedFloor_);
    lowestFallSpeed_ = std::max(lowestFallSpeed_, fallSpeedFloor_);
  }
  lastFallSpeed_ = fallSpeed_;
  AdvanceForces();
}

/// Ever faster where it is too steep to stand.
void FirstPersonMotor::Slide(bool isTooSteep) {
  const float stepScale = TimeScaleUtility::StepShare(), least = slideRate * 0.01f;
  if (isTooSteep) {
    if (slideSpeed_ > 0.01f) slidingFast_ = true;
    if (slideStartTime_ == 0) slideStartTime_ = Time::time;
    slideSpeed_ += stepScale * (Time::time - slideStartTime_) * 0.125f * least;
    slideSpeed_ = std::max(slideSpeed_, least);
  } else {
    slideSpeed_ = std::max(slideSpeed_, least) / (stepScale * 0.05f + 1);
    if (std::abs(slideSpeed_) < 0.0001f) slideSpeed_ = 0;
  }
  const Vector3 normal = GroundNormal();
  const Vector3 downhill = Vector3::Cross(Vector3::Cross(normal, Vector3::Down), normal);
  AddForce(downhill * (slideSpeed_ * stepScale));
}

void FirstPersonMotor::UpdateSliding() {
  const bool wasSliding = sliding_, wasSlidingFast = slidingFast_;
  sliding_ = grounded_ && GroundAngle() > slideAngle;
  const bool isTooSteep = sliding_ && GroundAngle() > Hub()->SlopeLimit.Get();
  if (!isTooSteep) {
    slideStartTime_ = 0;
    slidingFast_ = false;
  }
  if (sliding_)
    Slide(isTooSteep);
  else if (grounded_)
    slideSpeed_ = 0;
  if (throttle_ != Vector3::Zero) sliding_ = false;

  const float height = transform->Position().y;
  if (slidingFast_)
    slideStartY_ = height;
  else if (wasSlidingFast && !grounded_)
    // The push of the slide goes on by itself, and who jumps off is not thrown up.
    fallSpeed_ = std::min(0.f, height - slideStartY_ - externalForce_.y);

  if (sliding_ != wasSliding) Hub()->Broadcast(PlayerState::kSliding, sliding_, true, false);
}

void FirstPersonMotor::RestartSlide() {
  slideStartTime_ = slideSpeed_ = 0;
  slidingFast_ = false;
  StopPush(Vector3::Down);
}

void FirstPersonMotor::UpdateOutOfControl() {
  constexpr float kFast = 0.2f;  // metres a step, however slow time is
  TimedToggle& outOfControl = Hub()->OutOfControl;
  const float pushed = externalForce_.Magnitude() * Time::timeScale;
  if (pushed > kFast || -fallSpeed_ * Time::timeScale > kFast || slidingFast_)
    outOfControl.ActivateFor(0);
  else if (outOfControl.IsActive())
    outOfControl.Deactivate(0);
}

// ---- The move ----------------------------------------------------------------------------------

/// Down to the next stair or along a slope. Nothing where he runs off the end of the ground, or he
/// would be pulled round its edge before he falls.
float FirstPersonMotor::PressToGround() {
  const float step = Hub()->StepOffset.Get();
  const Vector3 way = SpatialMath::Flatten(moveDirection_), next = StepOf(way);
  const auto goesOn = [&](Vector3 ahead) {
    const Vector3 from = transform->Position() + ahead + Vector3::Up * step;
    const float reach = 2 * step + kSkinWidth + next.Magnitude();
    return bool(Physics::Raycast(from, Vector3::Down, reach, kCollisionMask));
  };
  constexpr float kOff = 3;  // metres a second; who rolls off an edge slower would touch it again
  const Vector3 aside = SpatialMath::Flatten(transform->Position() - groundHit_.point);
  const float off = Vector3::Dot(next, aside.Normalized());
  const bool rolls = off > 0 && off < kOff * Time::deltaTime;
  const Vector3 acrossGap = way.Normalized() * Hub()->Radius.Get();
  if (!rolls && !goesOn(next) && !goesOn(next + acrossGap)) return 0;

  constexpr float kTread = 0.48f;  // metres, however slow time is
  return std::max(std::min(step, kTread) / StepOf(Vector3::Up).y, way.Magnitude());
}

/// On a wreck, which is no ground, or between two steep slopes he would fall ever faster without
/// getting anywhere, and no jump would lift him.
void FirstPersonMotor::RestIfHeldUp(float fell) {
  constexpr int kSettled = 5;  // steps; a landing takes one or two
  const float due = -StepOf(moveDirection_ + Vector3::Up * antiBumpOffset_).y;
  const bool isHeldUp = (!grounded_ || slidingFast_) && due > 0 && fell < due / 2;
  heldUpFor_ = isHeldUp ? heldUpFor_ + 1 : 0;
  if (heldUpFor_ <= kSettled) return;
  lastGroundedTime_ = Time::time;  // he can jump off it, and once more in the air
  if (heldUpFor_ == kSettled + 1) Hub()->FallImpact.Send(0);
  RestartFall();
  if (grounded_) RestartSlide();
}

void FirstPersonMotor::FixedMove() {
  PlayerEventHubBase& hub = *Hub();
  const bool hasStood = grounded_;  // perhaps on a crate that has burst since
  moveDirection_ = throttle_ + externalForce_ + Vector3::Up * fallSpeed_;

  // Pressed to the ground, the body follows slopes and steps instead of hopping off them.
  const bool isThrown = externalForce_.y * Time::timeScale >= hub.StepOffset.Get();
  const bool isOnFoot = grounded_ && throttle_.y <= 0.001f && !isThrown;
  antiBumpOffset_ = isOnFoot ? PressToGround() : 0;
  moveDirection_ += Vector3::Down * antiBumpOffset_;
  const Vector3 position = transform->Position();
  predictedPosition_ = position + StepOf(moveDirection_);

  FollowPlatform();
  if (carrier_.IsHoppedOn()) FlyOnIfBeside(position);
  hub.Move.Send(StepOf(moveDirection_));

  if (hub.Dead.IsActive()) {
    hub.MoveInput.Set(Vector2::Zero);
    return;
  }
  ProbeGround();
  ProbeHead();
  RestIfHeldUp(position.y + carried_.y - transform->Position().y);
  if (!grounded_ && hasStood) LeaveGround();
}

void FirstPersonMotor::ProbeGround() {
  const float radius = Hub()->Radius.Get();
  groundHit_ = Physics::SphereCast(transform->Position() + Vector3::Up * radius, radius,
                                   Vector3::Down, kSkinWidth + 0.001f, kCollisionMask);
  // Whoever rises past the side of a round way flies on: no jump ends where nobody can stand.
  if (groundHit_ && moveDirection_.y > 0 && GroundAngle() > Hub()->SlopeLimit.Get())
    groundHit_ = {};
  grounded_ = bool(groundHit_);
  if (grounded_) lastGroundedTime_ = Time::time;
}

double FirstPersonMotor::AirTime() const { return Time::time - lastGroundedTime_; }

void FirstPersonMotor::ProbeHead() {
  headContact_ = false;
  if (grounded_ || Hub()->Velocity.Get().y <= 0) return;
  const float radius = Hub()->Radius.Get();
  headHit_ =
      Physics::SphereCast(transform->Position(), radius, Vector3::Up,
                          Hub()->Height.Get() - (radius - kSkinWidth) + 0.01f, kCollisionMask);
  headContact_ = bool(headHit_);
  if (headContact_ && GameSettings::Debug().logMotion)
    Log::Info(Text("The head touches ", headHit_.collider->Name()), this);
}

/// The first step in the air after ground.
void FirstPersonMotor::LeaveGround() {
  carrier_.LetHop();
  if (antiBumpOffset_ == 0) return;
  // Takes back how far it was pressed down, which is less where something was in the way.
  const Vector3 pressed = Vector3::Up * antiBumpOffset_;
  const float sunk = std::max(0.f, previousPosition_.y + carried_.y - transform->Position().y);
  const Vector3 back = Vector3::Up * std::min(StepOf(pressed).y, sunk);
  Hub()->Move.Send(back);
  predictedPosition_ += back;
  moveDirection_ += pressed;
}

/// Whoever hops on the spot comes down on that spot, however far it moves meanwhile, and gets as
/// high above a lift as anywhere. Beside it he flies on as he was carried.
void FirstPersonMotor::FlyOnIfBeside(Vector3 feet) {
  constexpr float kAbove = 0.5f, kHigh = 6;  // metres
  const float radius = Hub()->Radius.Get();  // on its rim, too, he stands on it
  const RaycastHit below = Physics::SphereCast(feet + Vector3::Up * (kAbove + radius), radius,
                                               Vector3::Down, kAbove + kHigh, 1 << Layer::Platform);
  if (!gravityOff && below.transform == carrier_.Platform()) return;
  AddForce(carried_ / FrameDelta());
  carrier_.LetGo();
}

void FirstPersonMotor::UpdateCollisions() {
  fallImpact_ = 0;
  if (groundHit_.transform && groundHit_.transform != lastGroundHit_.transform) Land();
  lastGroundHit_ = groundHit_;

  const Vector3 position = transform->Position();
  if (position.y < predictedPosition_.y && (externalForce_.y > 0 || throttle_.y > 0))
    DeflectUpForce();
  if ((position.x != predictedPosition_.x || position.z != predictedPosition_.z) &&
      externalForce_ != Vector3::Zero)
    DeflectHorizontalForce();
}

void FirstPersonMotor::Land() {
  fallImpact_ = (freeFly ? -Velocity().y * 0.01f : -lowestFallSpeed_) * Time::timeScale;
  DeflectDownForce();
  lowestFallSpeed_ = 0;
  if (!freeFly) Hub()->FallImpact.Send(fallImpact_);
  constexpr float kHeard = 0.05f;  // metres a step; a dash lifts him by a hair, too
  const auto player = PlayerCharacter::Instance();
  if (fallImpact_ > kHeard && player && !player->outOfPlay && player->runMode &&
      player->HasStarted() && player->soundRelay)
    player->soundRelay->PostLandingSound();
  throttle_.y = 0;
  jumpHoldFrames_ = 0;
  jumpHoldForce_ = 0;

  carrier_.Receive(SceneObjectUtility::CarrierOf(groundHit_));
}

void FirstPersonMotor::FollowPlatform() {
  const std::optional<Vector3> way = carrier_.WayFrom(transform->Position());
  carried_ = way.value_or(Vector3::Zero);
  if (way) Hub()->Move.Send(carried_);
}

/// Whoever uses something stands still on what carries him. A lift would rise through him, or be
/// gone from below him.
void FirstPersonMotor::Ride() {
  FollowPlatform();
  if (carrier_.WayFrom(transform->Position())) UpdatePlatformMove();  // else he was taken elsewhere
  previousPosition_ = transform->Position();
}

void FirstPersonMotor::UpdatePlatformMove() {
  carriedYaw_ = carrier_.Settle(transform->Position());
  if (carriedYaw_ == 0) return;
  const Vector2 view = Hub()->Rotation.Get();
  Hub()->Rotation.Set({view.x, view.y + carriedYaw_});
}

// ---- What the hub asks -------------------------------------------------------------------------

Vector3 FirstPersonMotor::OnGet_Position() { return transform->Position(); }
float FirstPersonMotor::OnGet_StepOffset() { return Controller()->stepOffset; }
float FirstPersonMotor::OnGet_SlopeLimit() { return Controller()->slopeLimit; }
float FirstPersonMotor::OnGet_Radius() { return Controller()->radius; }
float FirstPersonMotor::OnGet_Height() { return Controller()->height; }

Vector3 FirstPersonMotor::OnGet_MotorThrottle() {
  FollowTimeScale();  // or whoever adds to it would set that of before
  return throttle_;
}

void FirstPersonMotor::OnSet_MotorThrottle(Vector3 throttle) {
  if (!std::isfinite(throttle.SqrMagnitude())) return;  // pushed while time stands
  FollowTimeScale();                                    // it holds for the present one
  throttle_ = throttle;
}

/// In place of all that pushes him; what his legs do comes on top of it.
void FirstPersonMotor::OnSet_Velocity(Vector3 velocity) {
  FollowTimeScale();
  StopSoftForces();
  externalForce_ = velocity / (60 * timeScale_);
}

void FirstPersonMotor::OnEvent_Move(Vector3 way) {
  if (Controller()->enabled()) Controller()->Move(way);
}

void FirstPersonMotor::OnStop_Crouch() {
  Controller()->height = standHeight_;
  Controller()->center = standCenter_;
  if (triggerCapsule_) FitTriggerCapsule();
}

Ref<Texture> FirstPersonMotor::OnGet_GroundTexture() {
  if (!groundHit_.transform) return {};
  if (const auto terrain = groundHit_.transform->GetComponent<Terrain>()) {
    const int layer = FootstepSurfaceManager::DominantTerrainLayer(Hub()->Position.Get(), *terrain);
    return layer < static_cast<int>(terrain->layers.size()) ? terrain->layers[layer].texture
                                                            : nullptr;
  }
  const auto renderer = groundHit_.transform->GetComponent<Renderer>();
  const Ref<Material> material = renderer ? renderer->sharedMaterial() : nullptr;
  if (const Ref<Texture> texture = material ? material->mainTexture() : nullptr) return texture;
  const auto player = PlayerCharacter::Instance();  // most things are painted; their room knows
  const auto room = player ? player->GetCurrentRoom() : nullptr;
  return room ? room->ground : nullptr;
}

float FirstPersonMotor::ComputeSteadySpeed(std::string_view stateName) {
  ParameterRegistry& parameters = Parameters();
  const bool isDefault = stateName == PlayerState::kDefault;
  const auto named = [&](const ParameterProfile& profile) { return profile.name == stateName; };
  if (!isDefault && std::none_of(profiles.begin(), profiles.end(), named)) {
    Log::Error(Text("There is no state ", stateName), this);
    return 0;
  }
  const float scale = speedScale;
  std::vector<bool> before;
  for (const ParameterProfile& profile : profiles) before.push_back(profile.active);
  parameters.ResetToDefault();
  if (!isDefault) parameters.SetProfileActive(stateName, true);

  float speed = 0;
  for (int i = 0; i < 300; ++i) speed = (scale * acceleration * 0.1f * 60 + speed) / (damping + 1);

  for (std::size_t i = 0; i < before.size(); ++i) profiles[i].active = before[i];
  parameters.ReloadAll();
  return speed;
}

}  // namespace halvorn
