#include "halvorn/animation/walkers/WalkerBodyComponent.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Joint.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {

DESCRIBE(MotionKitBehaviour, FIELDS(order, runsInUpdate, runsInFixedUpdate))
DESCRIBE(TwoBoneRig,
         FIELDS(upper, lower, upperLength, lowerLength, bendAxis, kneeSpeed, localOffset))
DESCRIBE(SolverComponent, FIELDS(liftHeight, swingDuration, strideScale))
DESCRIBE(WalkerBodyComponent, FIELDS(walkSpeed, standHeight, acceleration, riseAcceleration,
                                     groundAlign, groundLayers, carries))
DESCRIBE(PoseKeeper)
DESCRIBE(WalkerFall, FIELDS(limpTime, restSpeed, riseTime), CALLS(GoLimp, GetUp))

// ---- The pass ----------------------------------------------------------------------------------

// The engine's own work comes first: bodies have moved, clips have written their poses.
static const bool hooked = Frame::On(Frame::kPhysics, &MotionKitBehaviour::FixedTick) &&
                           Frame::On(Frame::kAnimation, &MotionKitBehaviour::Tick);

void MotionKitBehaviour::OnEnable() {
  const auto place = std::upper_bound(behaviours_->begin(), behaviours_->end(), order,
                                      [](int order, const auto& it) { return order < it->order; });
  behaviours_->insert(place, this);
}

void MotionKitBehaviour::OnDisable() { std::erase(*behaviours_, Ref<MotionKitBehaviour>(this)); }

void MotionKitBehaviour::Tick() { Run(false, Time::deltaTime); }
void MotionKitBehaviour::FixedTick() { Run(true, Time::fixedDeltaTime); }

void MotionKitBehaviour::Run(bool fixed, float dt) {
  const std::vector<Ref<MotionKitBehaviour>> now = *behaviours_;  // they may come and go meanwhile
  for (MotionKitBehaviour& part : Alive(now)) {
    if (!part.isActiveAndEnabled()) continue;
    Log::Guard("MotionKit", &part, [&] {
      if (fixed && part.runsInFixedUpdate) part.KitFixedUpdate(dt);
      if (!fixed && part.runsInUpdate) part.KitUpdate(dt);
    });
  }
}

// ---- A limb ------------------------------------------------------------------------------------

Vector3 TwoBoneRig::End() const {
  return lower->Position() + lower->Forward() * (lowerLength * Scale());
}

void TwoBoneRig::TakePose() {
  const Vector3 hip = transform->Position();
  knee_ = Vector3::ProjectOnPlane(lower->Position() - hip, End() - hip).Normalized();
}

void TwoBoneRig::Reach(Vector3 target, Quaternion upright, float dt) {
  const Vector3 hip = transform->Position();
  const float first = upperLength * Scale(), second = lowerLength * Scale();
  const float least = std::abs(first - second) * 1.01f;
  target = VectorOps::ClampDistance(target, hip, least, MaxDistance());
  const float distance = Vector3::Distance(target, hip);
  const Vector3 line = (target - hip) / distance;

  const Vector3 wanted = Vector3::ProjectOnPlane(upright * bendAxis, line).Normalized();
  const Vector3 before = Vector3::ProjectOnPlane(knee_, line).Normalized();
  knee_ =
      before == Vector3::Zero ? wanted : Vector3::RotateTowards(before, wanted, kneeSpeed * dt, 1);

  const float along = (first * first - second * second + distance * distance) / (2 * distance);
  const float across = std::sqrt(std::max(0.f, first * first - along * along));
  const Vector3 knee = hip + line * along + knee_ * across;
  upper->SetPositionAndRotation(hip, Quaternion::LookRotation(knee - hip, knee_));
  lower->SetPositionAndRotation(knee, Quaternion::LookRotation(target - knee, knee_));
}

// ---- The body ----------------------------------------------------------------------------------

void WalkerBodyComponent::Start() {
  body_ = GetComponent<Rigidbody>();
  WireLegs();
  walker.position = walkerTargetPosition = transform->Position();
  walker.targetRotation = walkerTargetRotation = transform->Rotation();
  walker.Reset();
  PoseLegs(1);  // it may be seen before the first step
}

void WalkerBodyComponent::PoseLegs(float dt) {
  for (std::size_t i = 0; i < rigs_.size(); ++i)
    rigs_[i]->Reach(walker.legs[i].footPosition, walker.targetRotation, dt);
}

void WalkerBodyComponent::WireLegs() {
  walker.legs.clear();
  rigs_.clear();
  float length = 0;
  for (const auto& solver : GetComponentsInChildren<SolverComponent>()) {
    const auto rig = solver->GetComponent<TwoBoneRig>();
    if (!rig) continue;
    const Vector3 rest = solver->transform->TransformPoint(rig->localOffset);
    SteppingLeg& leg = walker.legs.emplace_back();
    leg.transform = solver->transform;
    leg.hipOffset = transform->InverseTransformDirection(rest - transform->Position());
    leg.legLength = rig->MaxDistance();
    leg.strideScale = solver->strideScale;
    leg.liftHeight = solver->liftHeight * rig->Scale();
    leg.swingDuration = solver->swingDuration;
    rigs_.push_back(rig);
    length = std::max(length, leg.legLength);
  }
  walker.legs.size() < 4 ? walker.WireFew() : walker.WireMany();
  Tune(length);
}

/// What is twice as long takes 1.4 times as long for everything.
void WalkerBodyComponent::Tune(float length) {
  const float pace = std::min(1.f, std::sqrt(1.3f / std::max(length, 0.1f)));
  walker.standHeight = standHeight;
  walker.groundAlign = groundAlign;
  walker.groundProbe.layerMask = groundLayers;
  walker.groundProbe.maxDistance = 2 * length;
  walker.positionController.accelerationLimit = acceleration;
  walker.heightController.accelerationLimit = riseAcceleration;
  walker.turnController.accelerationLimit *= pace;
  for (auto* controller : {&walker.heightController, &walker.turnController}) {
    controller->positionGain *= pace;
    controller->speedGain *= pace;
  }
}

void WalkerBodyComponent::KitUpdate(float dt) {
  if (!body_ || walker.legs.empty()) return;
  walker.position = body_->Position();
  walker.rotation = body_->Rotation();
  walker.velocity = body_->Velocity();
  walker.angularVelocity = body_->AngularVelocity();
  walker.targetPosition = carries ? walkerTargetPosition : walker.position;
  walker.targetRotation = carries ? walkerTargetRotation : walker.rotation;
  walker.positionController.speedLimit = walkSpeed;
  walker.effort = std::min(1.f, walker.effort + dt / riseTime_);
  walker.Step(dt);
  PoseLegs(dt);
  if (!carries) return;
  body_->AddForce(walker.force, ForceMode::Acceleration);
  body_->AddTorque(walker.torque, ForceMode::Acceleration);
}

void WalkerBodyComponent::Rise(float seconds) {
  riseTime_ = seconds;
  const Vector3 ahead = SpatialMath::Flatten(transform->Forward());
  const bool looksUp = ahead.Magnitude() < 0.3f;  // or down
  walkerTargetPosition = transform->Position();
  walkerTargetRotation =
      Quaternion::LookRotation(looksUp ? SpatialMath::Flatten(transform->Up()) : ahead);
  walker.effort = 0;
  walker.velocity = {};
  walker.position = walkerTargetPosition;
  walker.targetRotation = walkerTargetRotation;
  walker.Reset();
  // It begins with its feet where they lie: a limp leg is one that the rig could have bent.
  for (std::size_t i = 0; i < rigs_.size(); ++i) {
    rigs_[i]->TakePose();
    walker.legs[i].StandAt(rigs_[i]->End(), walker.groundProbe);
  }
}

// ---- Limp --------------------------------------------------------------------------------------

void PoseKeeper::Start() {
  for (const auto& body : GetComponentsInChildren<Rigidbody>())
    if (body->gameObject != gameObject) bones_.push_back(body);
  SetKinematic(true);
}

void PoseKeeper::SetKinematic(bool kinematic) {
  const auto body = GetComponent<Rigidbody>();
  for (Rigidbody& bone : Alive(bones_)) {
    bone.SetKinematic(kinematic);
    for (const auto& joint : bone.GetComponents<Joint>()) joint->SetEnabled(!kinematic);
    // Held bones would push their own body away.
    for (const auto& collider : bone.GetComponents<Collider>())
      for (const auto& own : GetComponents<Collider>())
        Physics::IgnoreCollision(collider, own, kinematic);
    if (kinematic || !body) continue;
    bone.SetVelocity(body->GetPointVelocity(bone.WorldCenterOfMass()));
    bone.SetAngularVelocity(body->AngularVelocity());
  }
}

void WalkerFall::Start() {
  walker_ = GetComponent<WalkerBodyComponent>();
  keeper_ = GetComponent<PoseKeeper>();
  body_ = GetComponent<Rigidbody>();
}

void WalkerFall::KitUpdate(float dt) {
  constexpr float kStill = 0.6f;  // radians per second
  since_ += dt;
  if (!limp_ && !walker_->IsRising() && walker_->walker.imbalance > 1) GoLimp();
  const bool rests =
      body_->Velocity().Magnitude() < restSpeed && body_->AngularVelocity().Magnitude() < kStill;
  if (limp_ && rests && since_ > limpTime) GetUp();
}

void WalkerFall::GoLimp() {
  if (std::exchange(limp_, true)) return;
  since_ = 0;
  walker_->SetEnabled(false);
  keeper_->EnableRagdoll();
}

void WalkerFall::GetUp() {
  if (!std::exchange(limp_, false)) return;
  keeper_->DisableRagdoll();
  walker_->SetEnabled(true);
  walker_->Rise(riseTime);
}

}  // namespace halvorn
