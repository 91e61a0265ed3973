#include "halvorn/bodies/WalkerFall.h"

#include <algorithm>
#include <utility>

#include "engine/animation/Animation.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/util/LayerRules.h"

namespace halvorn {

DESCRIBE(WalkerFall, FIELDS(limpTime, restSpeed, riseTime), CALLS(GoLimp, GetUp), NEEDS(Rigidbody))

WalkerFall::WalkerFall() {
  order = 10;  // after its walker
  runsInUpdate = false;
  runsInFixedUpdate = true;
}

void WalkerFall::Start() {
  walker_ = GetComponent<WalkerBodyComponent>();
  keeper_ = GetComponent<PoseKeeper>();
  body_ = GetComponent<Rigidbody>();
  constraints_ = body_->Constraints();
}

/// Whoever is held upright has to be so, others stand as they can.
bool WalkerFall::IsUpright() const {
  constexpr float kHeld = 2, kFree = 25;  // degrees
  if (constraints_)
    return Quaternion::Angle(body_->Rotation(), walker_->walkerTargetRotation) < kHeld;
  return Vector3::Angle(transform->Up(), Vector3::Up) < kFree;
}

/// On what it lies on, which may be a lift on its way.
bool WalkerFall::IsSlow() const {
  constexpr float kDeep = 3;  // metres
  const auto ground =
      Physics::Raycast(body_->WorldCenterOfMass(), Vector3::Down, kDeep, kFirmLayers);
  const Vector3 carried =
      ground.rigidbody ? ground.rigidbody->GetPointVelocity(ground.point) : Vector3::Zero;
  return (body_->Velocity() - carried).Magnitude() < restSpeed;
}

/// On the ground itself, where it came down harder than its legs could hold.
bool WalkerFall::Sits() const {
  const auto stands = [](const SteppingLeg* leg) { return leg->planted; };
  return body_->Velocity().Magnitude() < restSpeed &&
         std::ranges::none_of(walker_->walker.legs, stands);
}

void WalkerFall::OnStunStarted() {
  stunned_ = true;
  if (walker_) GoLimp();
}

void WalkerFall::KitUpdate(float dt) {
  constexpr float kStill = 0.6f;    // radians per second
  constexpr float kLongEnough = 8;  // seconds; it gets up from a slope that it slides down
  constexpr float kPatience = 3;    // times as long as it takes to rise
  constexpr float kSits = 0.5f;     // seconds; a leap is as slow at its top
  since_ += dt;
  if (state_ == State::Limp) {
    walker_->SetEnabled(false);  // whatever sleeps is switched on when it wakes
    if (stunned_ || since_ <= limpTime) return;
    const bool rests = body_->AngularVelocity().Magnitude() < kStill && IsSlow();
    if (rests || since_ > kLongEnough) GetUp();
  } else if (state_ == State::Rising) {
    if (walker_->IsRising()) return;
    if (IsUpright()) return StandFirm();
    if (since_ > riseTime * kPatience) return GoLimp();  // and tries it from how it lies then
    if (!constraints_) return;
    body_->SetAngularVelocity({});
    body_->SetRotation(Quaternion::RotateTowards(body_->Rotation(), walker_->walkerTargetRotation,
                                                 WalkerBodyComponent::kStraighten * dt));
  } else if (walker_->carries) {
    if (!Sits()) since_ = 0;
    if (walker_->walker.imbalance > 1 || since_ > kSits) GoLimp();
  }
}

void WalkerFall::GoLimp() {
  if (std::exchange(state_, State::Limp) == State::Limp) return;
  since_ = 0;
  walker_->SetEnabled(false);
  body_->SetConstraints(Rigidbody::kFreezeNone);
  HoldClips(true);
  keeper_->EnableRagdoll();
}

/// A clip that went on would turn its hips away from its limp legs.
void WalkerFall::HoldClips(bool held) {
  for (const auto& clips : GetComponentsInChildren<Animation>()) clips->speed = held ? 0 : 1;
}

void WalkerFall::GetUp() {
  if (state_ != State::Limp) return;
  state_ = State::Rising;
  since_ = 0;
  keeper_->DisableRagdoll();
  HoldClips(false);
  walker_->Rise(riseTime);
  walker_->SetEnabled(true);
}

/// What is held upright again must be so.
void WalkerFall::StandFirm() {
  state_ = State::Up;
  if (!constraints_) return;
  body_->SetRotation(walker_->walkerTargetRotation);
  body_->SetConstraints(constraints_);
}

}  // namespace halvorn
