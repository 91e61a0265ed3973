/*
 * Ties a physics body to a BipedWalker and its limbs. WireLegs collects the legs below it and
 * links them; a KitUpdate then reads the body, lets the walker step, poses the limbs to the new
 * feet, places the visual and, if it carries or is rising, pushes the body. Due skips steps while
 * it rests, or is far away and carries nothing. walker.legs, solvers_ and handles_ share their
 * indices, and walker.legs points into the solvers, so the three have to be rebuilt together.
 */
#include "halvorn/animation/walkers/WalkerBodyComponent.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/kit/KitDebugDraw.h"
#include "halvorn/animation/kit/TargetHandle.h"
#include "halvorn/animation/walkers/SolverComponent.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/MotionDebugLog.h"

namespace halvorn {

ENUM(WalkerGait, Usual, Pair, Alternating)
DESCRIBE(WalkerBodyComponent, FIELDS(walker, gait, walkSpeed, carries, visual, followSource),
         CALLS(Rewire, ResetBody, Rise), NEEDS(Rigidbody))

WalkerBodyComponent::WalkerBodyComponent() {
  runsInUpdate = false;
  runsInFixedUpdate = true;
}

// ---- Its legs ----------------------------------------------------------------------------------

void WalkerBodyComponent::Start() {
  // Has to come before ResetBody, which tunes walker. Tune starts from this copy each time; if it
  // scaled walker's own gains, they would shrink again with every rewiring.
  set_ = walker;
  body_ = GetComponent<Rigidbody>();
  ResetBody();
  if (!visual || !body_) return;
  const Quaternion back = Quaternion::Inverse(walker.rotation);
  visualPositionOffset_ = back * (visual->Position() - walker.position) - walker.visualOffset;
  visualRotationOffset_ = back * visual->Rotation();
}

void WalkerBodyComponent::OnEnable() {
  MotionKitBehaviour::OnEnable();
  // Before Start there is no body_ yet. While it rises, a reset would take its feet from where
  // Rise left them.
  if (body_ && !IsRising()) ResetBody();  // it may have been carried off
}

void WalkerBodyComponent::OnDisable() {
  MotionKitBehaviour::OnDisable();
  for (const auto& solver : solvers_)
    if (solver) solver->leg.planted = false;  // it stands no more
}

void WalkerBodyComponent::SetGroundProbe(std::shared_ptr<GroundProbe> probe) {
  groundProbe_ = std::move(probe);
  Rewire();
}

void WalkerBodyComponent::WireLegs() {
  MotionDebugLog::Log(*this, "looks for its legs");
  needsRewire_ = false;
  walker.legs.clear();
  solvers_.clear();
  handles_.clear();
  // The hip offsets below are measured against walker.position and walker.rotation, so these have
  // to be fresh.
  ReadBody();
  float length = 0;
  for (const auto& solver : GetComponentsInChildren<SolverComponent>()) {
    const auto handle = solver->GetComponent<TargetHandle>();
    if (!handle) continue;                                     // nothing that could stand
    handle->runsInUpdate = handle->runsInFixedUpdate = false;  // it runs with its foot
    handle->KitUpdate(0);                                      // and knows now how long it is
    if (handle->maxDistance <= 0) {
      Log::Warning("A leg of no length carries nothing: it takes a limb, or a maxDistance",
                   handle.Get());
      continue;
    }
    SteppingLeg& leg = solver->leg;
    leg.transform = solver->transform;
    leg.groundProbe = groundProbe_;
    leg.legLength = handle->maxDistance;
    leg.scale = solver->transform->LossyScale().y;
    const Vector3 rest = solver->transform->TransformPoint(handle->localOffset);
    // The flag is set either way, so a rewiring keeps the first measure. With an unturned body at
    // (0, 1, 0) and a rest at (0.2, 0, 0), hipOffset becomes (0.2, -1, 0).
    if (!std::exchange(leg.keepHipOffset, true))  // later a clip may have moved its hip
      leg.hipOffset = Quaternion::Inverse(walker.rotation) * (rest - walker.position);
    walker.legs.push_back(&leg);
    solvers_.push_back(solver);
    handles_.push_back(handle);
    length = std::max(length, leg.legLength);
  }
  // Pair holds for exactly two legs; with another number it falls through to the wiring by count.
  // Alternating is taken whatever the count.
  if (gait == WalkerGait::Pair && walker.legs.size() == 2)
    LegLinkWiring::WirePair(walker.legs);
  else if (gait == WalkerGait::Alternating)
    LegLinkWiring::WireAlternating(walker.legs);
  else if (walker.legs.size() < 4)
    LegLinkWiring::WireFew(walker.legs, walker.selfStanceGain, walker.otherStanceGain);
  else
    LegLinkWiring::WireMany(walker.legs, walker.linkStrength);
  Tune(length);
}

/// What is twice as long takes 1.4 times as long for everything.
void WalkerBodyComponent::Tune(float length) {
  // Up to 1.3 metres the pace is 1; at 5.2 it is the root of 0.25, so a gain of 8 becomes 4.
  // Without legs the length is 0, and the 0.1 avoids dividing by it.
  const float pace = std::min(1.f, std::sqrt(1.3f / std::max(length, 0.1f)));
  walker.standHeight = set_.standHeight * transform->LossyScale().y;
  walker.heightController = set_.heightController;
  walker.turnController = set_.turnController;
  walker.turnController.accelerationLimit *= pace;
  for (auto* controller : {&walker.heightController, &walker.turnController}) {
    controller->positionGain *= pace;
    controller->speedGain *= pace;
  }
}

/// Also from however it lies: limbs bend as if it stood already.
void WalkerBodyComponent::TurnLegs(float dt) {
  // The turn from how it lies to how it will stand. Once it is up, frameTurn runs back to none at
  // a limited rate, so that the knees don't jump.
  const Quaternion upright = walker.targetRotation * Quaternion::Inverse(walker.rotation);
  for (const auto& handle : handles_)
    handle->frameTurn = IsRising() ? upright
                                   : Quaternion::RotateTowards(
                                         handle->frameTurn, Quaternion::Identity, kStraighten * dt);
}

void WalkerBodyComponent::PoseLegs(float dt) {
  constexpr float kGather = 0.5f;  // as fast as usual, whoever gets up turns his knees
  TurnLegs(dt);
  for (std::size_t i = 0; i < handles_.size(); ++i) {
    if (!handles_[i]->enabled()) continue;  // something else moves that limb now
    const SteppingLeg& leg = *walker.legs[i];
    handles_[i]->SetTarget(leg.footPosition, leg.groundAlignRotation);
    // WireLegs switched off the handles' own updates, so the limbs move only by this call, after
    // their feet. At effort 0 they get half of dt, at 0.5 three quarters.
    handles_[i]->KitUpdate(Mathf::Lerp(kGather, 1, walker.effort) * dt);
  }
}

// ---- Walking -----------------------------------------------------------------------------------

void WalkerBodyComponent::ReadBody() {
  // followSource replaces only the pose; both velocities still come from the body, which is
  // therefore needed in any case.
  walker.position = followSource ? followSource->Position() : body_->WorldCenterOfMass();
  walker.rotation = followSource ? followSource->Rotation() : body_->Rotation();
  walker.velocity = body_->Velocity();
  walker.angularVelocity = body_->AngularVelocity();
}

/// As it will stand, wherever it leans or lies now.
Quaternion WalkerBodyComponent::Upright() const {
  const Vector3 ahead = SpatialMath::Flatten(walker.rotation * Vector3::Forward);
  // Below 0.3 its forward axis is within about 17 degrees of the vertical and gives no steady
  // heading. Its up axis is then nearly level, so it stands up facing where its head points.
  const bool looksUp = ahead.Magnitude() < 0.3f;  // or down
  return Quaternion::LookRotation(looksUp ? SpatialMath::Flatten(walker.rotation * Vector3::Up)
                                          : ahead);
}

void WalkerBodyComponent::ResetBody() {
  if (!body_) return;
  WireLegs();
  ReadBody();
  walkerTargetPosition = walker.position;
  walkerTargetRotation = walker.targetRotation = Upright();
  resting_ = 0;
  walker.Reset();
  PoseLegs(1);  // it may be seen before the first step
}

void WalkerBodyComponent::KitUpdate(float dt) {
  if (!body_) return;
  const auto isGone = [](const auto& solver) { return !solver; };
  // A solver that is gone leaves a dangling pointer in walker.legs, so this comes before anything
  // that touches the legs.
  if (needsRewire_ || std::ranges::any_of(solvers_, isGone)) WireLegs();
  if (walker.legs.empty()) return;
  dt = Due(dt);
  if (dt == 0) return;
  const bool drives = carries || IsRising();
  // Still the position of the last step, until ReadBody overwrites it. dt holds the time gathered
  // by Due, so skipped steps don't look like a jump.
  const Vector3 before = walker.position;
  ReadBody();
  if (HasJumped(before, dt)) walker.Reset();
  // When it doesn't drive, the body is its own target: the legs follow wherever it goes, and no
  // force is applied below.
  walker.targetPosition = drives ? walkerTargetPosition : walker.position;
  walker.targetRotation = drives ? walkerTargetRotation : walker.rotation;
  stoodHeight_ = walker.standHeight;
  walker.positionController.speedLimit = walkSpeed;
  // Grows evenly: with a riseTime_ of 2 and a dt of 0.02 it gains 0.01 a step and is full after
  // 100.
  walker.effort = std::min(1.f, walker.effort + dt / riseTime_);
  walker.Step(dt);
  PoseLegs(dt);
  PlaceVisual();
  if (!drives) return;
  body_->AddForce(walker.force, ForceMode::Acceleration);
  body_->AddTorque(walker.torque, ForceMode::Acceleration);
}

/// Whether something has put it elsewhere: its feet would swing after it through walls.
bool WalkerBodyComponent::HasJumped(Vector3 before, float dt) const {
  // At 3 metres per second and a dt of 0.02 the way is 0.06, so a leg of 1 metre decides: more
  // than 2 metres counts as a jump. The leg keeps small shifts of a slow body from counting.
  float reach = walker.velocity.Magnitude() * dt;
  for (const SteppingLeg* leg : walker.legs) reach = std::max(reach, leg->legLength);
  return Vector3::Distance(before, walker.position) > 2 * reach;
}

void WalkerBodyComponent::PlaceVisual() {
  if (!visual) return;
  visual->SetPositionAndRotation(
      walker.visualPosition + walker.visualRotation * visualPositionOffset_,
      walker.visualRotation * visualRotationOffset_);
}

/// Whether it stands as it should, and nothing has moved since the last step.
bool WalkerBodyComponent::IsStill() const {
  constexpr float kStill = 0.02f, kNear = 0.1f;  // metres per second; metres
  if (IsRising() || body_->Velocity().Magnitude() > kStill ||
      body_->AngularVelocity().Magnitude() > kStill)
    return false;
  const Vector3 way = SpatialMath::Flatten(walkerTargetPosition - walker.position);
  // walker.targetRotation is the target of the last step taken. It isn't written during a rest, so
  // slow turns of the new target add up until they wake it.
  if (carries && (way.Magnitude() > kNear || walker.standHeight != stoodHeight_ ||
                  Quaternion::Angle(walkerTargetRotation, walker.targetRotation) > 1))
    return false;
  // IsLeftBehind also holds for a foot in the air, so it is never still in the middle of a step.
  return std::ranges::none_of(walker.legs, [](const SteppingLeg* leg) {
    return leg->IsLeftBehind() || leg->transform->Position() != leg->hipPosition;
  });
}

/// Seconds to go on by in this step; 0 while there is nothing to do, or nobody to see it.
float WalkerBodyComponent::Due(float dt) {
  constexpr float kFar = 60, kFarStep = 0.15f;  // metres, for small legs; seconds
  constexpr float kFarForLegs = 45;             // times their length
  resting_ = IsStill() ? resting_ + dt : 0;
  if (IsResting()) {
    if (carries) body_->Sleep();  // a push wakes it
    return 0;
  }
  const Camera* camera = MainCameraHolder::MainCamera->Get();
  float far = kFar;
  for (const SteppingLeg* leg : walker.legs) far = std::max(far, kFarForLegs * leg->legLength);
  const bool isFar = !carries && camera &&
                     Vector3::Distance(camera->transform->Position(), transform->Position()) > far;
  missed_ += dt;
  // With a dt of 0.02 a far one waits seven times and goes on by 0.16 at the eighth. One that
  // carries is never far, since its body needs its push in each step.
  return isFar && missed_ < kFarStep ? 0 : std::exchange(missed_, 0.f);
}

void WalkerBodyComponent::Rise(float seconds) {
  riseTime_ = seconds;
  walker.effort = 0;
  ReadBody();
  walker.velocity = {};
  walkerTargetPosition = walker.position;
  walkerTargetRotation = walker.targetRotation = Upright();
  resting_ = 0;
  walker.Reset();
  // Needs the new targetRotation, and has to bend the limbs' frames before TakePose is asked for
  // the feet.
  TurnLegs(0);
  // It begins with its feet where they lie: a limp leg is one that the limb could have bent.
  for (std::size_t i = 0; i < handles_.size(); ++i) {
    handles_[i]->needsReset = false;  // though it may have been asleep
    // Overrides where walker.Reset put the foot. One that lies within a tenth of its leg's length
    // of the ground found stays planted there if in reach; a higher one swings down from its pose.
    walker.legs[i]->GoOnFrom(handles_[i]->TakePose());
  }
}

void WalkerBodyComponent::OnDrawGizmos() {
  for (const SteppingLeg* leg : walker.legs) {
    // Green stands, yellow is in the air; the line leads to where it would step now.
    Gizmos::color = leg->planted ? Color(0.4f, 1, 0.5f) : Color(1, 0.8f, 0.3f);
    Gizmos::DrawWireSphere(leg->footPosition, 0.08f);
    Gizmos::DrawLine(leg->footPosition, leg->stepTarget);
  }
  if (walker.recordValues) DrawHistories();
}

/// How each leg did in the last steps, one graph above the other.
void WalkerBodyComponent::DrawHistories() const {
  using Channels = MotionChannels;
  static const GraphChannel kGraph[] = {{Channels::kStepNeed, Color(1, 0.8f, 0.3f)},
                                        {Channels::kStepUrge, Color(1, 0.4f, 0.3f)},
                                        {Channels::kSwingProgress, Color(0.5f, 0.9f, 1)},
                                        {Channels::kPlanted, Color(0.4f, 1, 0.5f)}};
  constexpr int kShown = 20;                            // records
  constexpr float kWide = 12, kHigh = 24, kApart = 70;  // pixels
  Vector2 corner(700, 60);
  for (const SteppingLeg* leg : walker.legs) {
    for (const GraphChannel& channel : kGraph) {
      if (!leg->history || !channel.visible) continue;
      Gizmos::color = channel.color;
      const auto at = [&](int record) {
        // Clamped to 24 pixels up or down, so that graphs 70 apart don't overlap; a stepNeed of 3
        // is drawn as 1.
        const float value = leg->history->Get(record)[channel.name];
        return corner +
               Vector2(kWide * static_cast<float>(record), kHigh * Mathf::Clamp(value, -1.f, 1.f));
      };
      // Joins records 1 to 20 by 19 lines, from 712 to 940 pixels across.
      for (int i = 2; i <= kShown; ++i) KitDebugDraw::DrawScreenLine(at(i - 1), at(i), 2);
    }
    corner.y += kApart;
  }
}

}  // namespace halvorn
