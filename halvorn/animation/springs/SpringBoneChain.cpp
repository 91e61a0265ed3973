/*
 * Makes a tree of bones swing behind the movement of its owner. SetupPoints lists the points with
 * parents before children, and later passes rely on that order. The rest pose is put back first,
 * so that animation starts from bones without swing; then UpdateChain moves the points in steps,
 * holds them by stiffness, colliders and bone length, and writes them to the bones. A point's
 * speed isn't stored: it is position less prevPosition, so whatever shifts a point without pushing
 * it must shift both.
 */
#include "halvorn/animation/springs/SpringBoneChain.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/springs/SpringBoneCollider.h"
#include "halvorn/util/MainCameraHolder.h"

namespace halvorn {

ENUM(SpringBoneUpdateMode, PerFrame, PhysicsStep)
ENUM(SpringBoneFreezeAxis, None, X, Y, Z)
DESCRIBE(SpringBoneChain,
         FIELDS(root, updateRate, updateMode, damping, dampingCurve, elasticity, elasticityCurve,
                stiffness, stiffnessCurve, inertia, inertiaCurve, radius, radiusCurve, endLength,
                endOffset, gravity, force, colliders, exclusions, freezeAxis, distantDisable,
                distanceReference, distanceToReference, weight_),
         CALLS(SetWeight, GetWeight, SetStiffness), MUST_HAVE(root))

// ---- Building ----------------------------------------------------------------------------------

void SpringBoneChain::Start() {
  SetupPoints();
  if (points_.size() == 1) Log::Error("A single bone swings only with an endLength", this);
}

void SpringBoneChain::SetupPoints() {
  points_.clear();
  if (!root) return;
  // Gravity as the root sees it at rest; IntegratePoints turns it back to find how much of it the
  // modelled shape already shows.
  restGravityLocal_ = root->InverseTransformDirection(gravity);
  objectScale_ = std::fabs(transform->LossyScale().x);
  owner_ = GetComponent<Rigidbody>() ? root : Ref<Transform>(transform);  // or it'd be pushed about
  carrier_ =
      owner_->GetComponent<Rigidbody>() ? nullptr : owner_->GetComponentInParent<SmoothMotion>();
  objectPrevPosition_ = owner_->Position();
  objectMove_ = carriedAhead_ = {};
  boneTotalLength_ = 0;
  // Has to run before Distribute, which divides by the total length found on the way.
  AppendPoints(root, -1, 0);
  Distribute(&SpringBonePoint::damping, damping, dampingCurve);
  Distribute(&SpringBonePoint::elasticity, elasticity, elasticityCurve);
  Distribute(&SpringBonePoint::stiffness, stiffness, stiffnessCurve);
  Distribute(&SpringBonePoint::inertia, inertia, inertiaCurve);
  Distribute(&SpringBonePoint::radius, radius, radiusCurve);
  for (SpringBonePoint& point : points_) {
    // Clamped after the curves, which may lead beyond 1.
    for (float* share : {&point.damping, &point.elasticity, &point.stiffness, &point.inertia})
      *share = Mathf::Clamp01(*share);
    point.radius = std::max(0.f, point.radius);
  }
}

void SpringBoneChain::Distribute(float SpringBonePoint::*value, float all,
                                 const AnimationCurve& curve) {
  // A point 0.2 along a chain of 0.8 reads its curve at 0.25. A chain without length would divide
  // by zero, so its points take the plain value.
  const bool varies = boneTotalLength_ > 0 && !curve.keys.empty();
  for (SpringBonePoint& point : points_)
    point.*value = varies ? all * curve.Evaluate(point.boneLength / boneTotalLength_) : all;
}

// Goes depth first and adds a bone before its children. An empty bone stands for the free tip
// beyond the last one, kept as an offset in that bone's space.
void SpringBoneChain::AppendPoints(Ref<Transform> bone, int parentIndex, float boneLength) {
  SpringBonePoint point;
  point.transform = bone;
  point.parentIndex = parentIndex;
  if (bone) {
    point.position = bone->Position();
    point.restLocalPosition = bone->LocalPosition();
    point.restLocalRotation = bone->LocalRotation();
  } else {
    point.isFreeEnd = true;
    const Transform& last = BoneOf(point);
    const Ref<Transform> before = last.Parent();
    // Without endLength, endOffset counts along this object's axes. With it, the last bone is
    // continued by that factor: a bone from 3 to 2 and an endLength of 0.5 put the tip at 1.5. A
    // bone without a parent gets its tip along its own x.
    if (endLength <= 0)
      point.endOffset =
          last.InverseTransformPoint(transform->TransformDirection(endOffset) + last.Position());
    else if (before)
      point.endOffset =
          last.InverseTransformPoint(last.Position() * 2 - before->Position()) * endLength;
    else
      point.endOffset = Vector3::Right * endLength;
    point.position = last.TransformPoint(point.endOffset);
  }
  // Equal places mean no speed, so the chain starts still.
  point.before = point.prevPosition = point.position;
  if (parentIndex >= 0) {
    boneLength += Vector3::Distance(BoneOf(point).Position(), point.position);
    point.boneLength = boneLength;
    boneTotalLength_ = std::max(boneTotalLength_, boneLength);
  }
  const int index = static_cast<int>(points_.size());
  points_.push_back(point);
  if (!bone) return;
  // Leaving out a child leaves out what hangs on it as well.
  for (Transform* child : bone->Children())
    if (std::ranges::find(exclusions, child) == exclusions.end())
      AppendPoints(child, index, boneLength);
  if (!bone->ChildCount() && (endLength > 0 || endOffset != Vector3::Zero))
    AppendPoints({}, index, boneLength);
}

void SpringBoneChain::OnFieldsChanged() {
  updateRate = std::max(0.f, updateRate);
  for (float* share : {&damping, &elasticity, &stiffness, &inertia})
    *share = Mathf::Clamp01(*share);
  radius = std::max(0.f, radius);
  if (points_.empty()) return;
  // Without this, SetupPoints would record the swung pose as the rest.
  RestoreRestPose();
  SetupPoints();
}

// ---- Passing between the animation and the swing -----------------------------------------------

void SpringBoneChain::RestoreRestPose() {
  for (const SpringBonePoint& point : points_) {
    if (!point.transform) continue;
    point.transform->SetLocalPosition(point.restLocalPosition);
    point.transform->SetLocalRotation(point.restLocalRotation);
  }
}

void SpringBoneChain::ResetPointPositions() {
  if (points_.empty() || HasLostBones()) return;  // the next frame builds it anew
  // The three places are set alike, or the leap would count as speed.
  for (SpringBonePoint& point : points_)
    point.position = point.prevPosition = point.before =
        point.transform ? point.transform->Position()
                        : BoneOf(point).TransformPoint(point.endOffset);
  objectPrevPosition_ = owner_->Position();
  carriedAhead_ = {};
}

/// Machines lose their plates, and what hung on them.
bool SpringBoneChain::HasLostBones() const {
  return std::ranges::any_of(
      points_, [](const SpringBonePoint& point) { return !point.isFreeEnd && !point.transform; });
}

void SpringBoneChain::SetWeight(float weight) {
  if (weight == weight_) return;
  // At 0 the bones go back to rest. Coming from 0, the points are fetched to the bones, since they
  // may have been left behind.
  if (weight == 0)
    RestoreRestPose();
  else if (weight_ == 0)
    ResetPointPositions();
  weight_ = weight;
}

void SpringBoneChain::SetStiffness(float value) {
  stiffness = value;
  Distribute(&SpringBonePoint::stiffness, value, stiffnessCurve);
}

void SpringBoneChain::CheckDistance() {
  Ref<Transform> reference = distanceReference;
  if (const Ref<Camera> camera = *MainCameraHolder::MainCamera; !reference && camera)
    reference = camera->transform;
  if (!reference) return;
  const bool isFar =
      Vector3::Distance(reference->Position(), transform->Position()) > distanceToReference;
  // Acts on a change alone. On coming near, the points are reset first, as the object may have
  // moved on without them.
  if (isFar == distantDisabled_) return;
  if (!isFar) ResetPointPositions();
  distantDisabled_ = isFar;
}

void SpringBoneChain::PrepareFrame() {
  // PoseOf reads the rest from the bones, so swing left in them would be taken for part of the
  // pose.
  if (IsActive()) RestoreRestPose();
}

void SpringBoneChain::FixedUpdate() {
  if (updateMode == SpringBoneUpdateMode::PhysicsStep) PrepareFrame();
}

void SpringBoneChain::Update() {
  if (updateMode != SpringBoneUpdateMode::PhysicsStep) PrepareFrame();
}

void SpringBoneChain::LateUpdate() {
  if (distantDisable) CheckDistance();
  if (IsActive()) UpdateWhereItIsSeen();
}

// ---- Swinging ----------------------------------------------------------------------------------

/// What carries it moves in steps but is shown gliding: so it has to swing from there.
void SpringBoneChain::UpdateWhereItIsSeen() {
  if (!carrier_ || !owner_) return UpdateChain(Time::deltaTime);
  const Ref<Transform> owner = owner_;
  const Vector3 place = owner->LocalPosition();
  const Quaternion turn = owner->LocalRotation();
  // Leads from where the owner is to where it is seen. The owner stands there during UpdateChain
  // and is put back afterwards, even when that returns early.
  const Matrix4x4 back = carrier_->Back();
  owner->SetPositionAndRotation(back.MultiplyPoint3x4(owner->Position()),
                                back.Rotation() * owner->Rotation());
  UpdateChain(Time::deltaTime);
  owner->SetLocalPosition(place);
  // As root, the owner has been turned by the chain. Restoring the old turn would lose that, so
  // just the carrier's share is taken off.
  if (owner == root)  // a bone that has turned by itself
    owner->SetRotation(Quaternion::Inverse(back.Rotation()) * owner->Rotation());
  else
    owner->SetLocalRotation(turn);
}

void SpringBoneChain::UpdateChain(float dt) {
  if (!root) return;
  if (HasLostBones()) SetupPoints();
  // Stores the new scale and keeps the old one in hand, as their ratio is needed below.
  const float scale = std::exchange(objectScale_, std::fabs(transform->LossyScale().x));
  if (objectScale_ == 0) return;
  if (scale == 0) {  // it grows from nothing, where all its bones were in one place
    RestoreRestPose();
    SetupPoints();
  } else if (scale != objectScale_) {  // or those that stay behind would fold it up
    // From scale 1 to 2, a point 0.3 from the root goes to 0.6. Its speed grows alike, because its
    // three places move together.
    for (SpringBonePoint& point : points_)
      for (Vector3* place : {&point.before, &point.prevPosition, &point.position})
        *place = Vector3::LerpUnclamped(points_[0].position, *place, objectScale_ / scale);
  }
  objectMove_ = owner_->Position() - objectPrevPosition_;
  objectPrevPosition_ = owner_->Position();
  constexpr float kFastest = 150;  // metres a second; beyond that, its owner was put elsewhere
  // In frames of 1/60 second or less the bound is 2.5 metres; this floor keeps very short frames
  // from taking plain motion for a jump.
  if (objectMove_.Magnitude() > kFastest * std::max(dt, 1 / 60.f)) return ResetPointPositions();
  FindObstacles();
  CarryAlong();
  // While time stands still the chain goes along with its owner, and no step takes that back
  // later.
  if (dt > 0) carriedAhead_ += objectMove_;
  if (const int steps = DueSteps(dt)) {
    // Each takes back the way of its own time alone: more of it at once would whip the chain about.
    objectMove_ = carriedAhead_ / (static_cast<float>(steps) + timeAccumulator_ * updateRate);
    carriedAhead_ -= objectMove_ * static_cast<float>(steps);
    for (int i = 0; i < steps; ++i) {
      // After the loop this holds the start of the last step, from which the chain is shown
      // gliding to its end.
      for (SpringBonePoint& point : points_) point.before = point.position;
      IntegratePoints();
      ConstrainPoints();
    }
  } else {
    KeepShape();
  }
  const bool glides = updateRate > 0 && updateMode == SpringBoneUpdateMode::PerFrame;
  // Gliding shows the chain up to one step late. Without a rate, or in physics steps, the newest
  // position is shown.
  ApplyPointsToTransforms(glides ? timeAccumulator_ * updateRate : 1);
}

/// All the way that its owner went; steps take back what that was too much.
void SpringBoneChain::CarryAlong() {
  for (SpringBonePoint& point : points_) {
    if (point.parentIndex < 0) {
      point.position = point.transform->Position();
      continue;
    }
    // Shifting the three together adds no speed.
    for (Vector3* place : {&point.before, &point.prevPosition, &point.position})
      *place += objectMove_;
  }
}

int SpringBoneChain::DueSteps(float dt) {
  constexpr int kMost = 3;  // a long frame drops the rest
  // Without a rate each call is one step whatever its length, so the swing follows the frame rate.
  if (updateRate <= 0) return 1;
  timeAccumulator_ += dt;
  const int due = static_cast<int>(timeAccumulator_ * updateRate);
  // At rate 60 a frame of 0.04 holds 2.4 steps: 2 run and 0.0067 seconds stay. A frame of 0.1
  // holds 6: 3 run and nothing stays.
  timeAccumulator_ = due <= kMost ? timeAccumulator_ - due / updateRate : 0;
  return std::min(due, kMost);
}

void SpringBoneChain::IntegratePoints() {
  const Vector3 down = gravity.Normalized();
  const Vector3 hangs = root->TransformDirection(restGravityLocal_);
  // Takes off what the rest pose shows already. With the root as it was built nothing pulls;
  // tilted by 60 degrees half of gravity does, and from 90 degrees on the whole.
  const Vector3 pull = gravity - down * std::max(0.f, Vector3::Dot(hangs, down));
  // Half of its weight doesn't shrink with it, or what is small would hardly hang.
  const Vector3 push = (pull + force) * objectScale_ + pull;
  for (SpringBonePoint& point : points_) {
    if (point.parentIndex < 0) continue;
    const Vector3 speed = point.position - point.prevPosition;
    // Inertia is the share of the owner's way that a point goes along with: at 0.8 and a way of
    // 0.1 it falls back by 0.02. Added to both places, this makes no speed.
    const Vector3 left = objectMove_ * (point.inertia - 1);
    point.prevPosition = point.position + left;
    // Speed and push are ways per step and don't contain dt, so another updateRate changes the
    // swing.
    point.position += speed * (1 - point.damping) + push + left;
  }
}

SpringBoneChain::Pose SpringBoneChain::PoseOf(const SpringBonePoint& point) const {
  const Transform& bone = BoneOf(point);
  // Joins the simulated place of the parent with the turn its bone has before this frame's swing
  // is written.
  const Vector3 way =
      bone.TransformVector(point.transform ? point.transform->LocalPosition() : point.endOffset);
  return {points_[point.parentIndex].position + way, way.Magnitude()};
}

float SpringBoneChain::StiffnessOf(const SpringBonePoint& point) const {
  // The weight works through stiffness: at 0.5 a stiffness of 0.2 becomes 0.6, and near 0 the
  // point is held close to its rest.
  return Mathf::Lerp(1.f, point.stiffness, weight_);
}

/// The stiffer, the less it may be away from its rest.
void SpringBoneChain::KeepNear(SpringBonePoint& point, const Pose& pose, float stiffness) {
  if (stiffness <= 0) return;
  const Vector3 back = pose.rest - point.position;
  // A bone of length 0.2 may be off by 0.2 at stiffness 0.5 and by nothing at 1. At 0 it would be
  // twice the length, as far as a bone can turn away, hence the early return.
  const float distance = back.Magnitude(), most = pose.length * (1 - stiffness) * 2;
  if (distance > most) point.position += back * ((distance - most) / distance);
}

void SpringBoneChain::KeepLength(SpringBonePoint& point, float length) const {
  const Vector3 back = points_[point.parentIndex].position - point.position;
  const float distance = back.Magnitude();
  // A point that lies on its parent has no direction to be moved in, and stays.
  if (distance > 0) point.position += back * ((distance - length) / distance);
}

/// As it is seen; what hangs on the chain's owner has gone there with it.
void SpringBoneChain::FindObstacles() {
  obstacles_.clear();
  for (const SpringBoneCollider& collider : Alive(colliders)) {
    if (!collider.isActiveAndEnabled()) continue;
    // Colliders under the owner were moved along with it in UpdateWhereItIsSeen; shifting them
    // again would count that way twice.
    const bool isThere = carrier_ && collider.transform->IsChildOf(*owner_);
    const Matrix4x4 back =
        isThere ? Matrix4x4::Identity : SmoothMotion::BackOf(*collider.transform);
    obstacles_.push_back({&collider, back, back.Inverse()});
  }
}

void SpringBoneChain::Collide(Vector3& position, float radius) const {
  for (const Obstacle& obstacle : obstacles_) {
    // The collider tests where it really is, so the point is taken there and brought back.
    Vector3 place = obstacle.there.MultiplyPoint3x4(position);
    obstacle.collider->Collide(place, objectScale_ * radius);
    position = obstacle.back.MultiplyPoint3x4(place);
  }
}

void SpringBoneChain::ConstrainPoints() {
  for (SpringBonePoint& point : points_) {
    if (point.parentIndex < 0) continue;
    const Pose pose = PoseOf(point);
    // The order counts: pulls first, then obstacles and the frozen plane, and the length last, so
    // that bones don't stretch. The parent has been through this already, so a point is measured
    // against a settled one.
    point.position += (pose.rest - point.position) * point.elasticity;
    KeepNear(point, pose, StiffnessOf(point));
    Collide(point.position, point.radius);
    if (freezeAxis != SpringBoneFreezeAxis::None) {
      const Transform& bone = BoneOf(point);
      const Vector3 axes[] = {bone.Right(), bone.Up(), bone.Forward()};
      // None is 0, so X picks the first axis. The point is then flattened onto the plane through
      // its parent.
      const Vector3 normal = axes[static_cast<int>(freezeAxis) - 1];
      const Vector3 way = point.position - points_[point.parentIndex].position;
      point.position -= normal * Vector3::Dot(way, normal);
    }
    KeepLength(point, pose.length);
  }
}

/// Between two steps.
void SpringBoneChain::KeepShape() {
  // Elasticity is left out here: it takes a share per step, and a higher frame rate would make it
  // stronger.
  for (SpringBonePoint& point : points_) {
    if (point.parentIndex < 0) continue;
    const Pose pose = PoseOf(point);
    KeepNear(point, pose, StiffnessOf(point));
    Collide(point.position, point.radius);
    KeepLength(point, pose.length);
  }
}

/// Shown on its way from one step to the next, round what is in it.
void SpringBoneChain::ApplyPointsToTransforms(float progress) {
  for (SpringBonePoint& point : points_) {
    point.shown = point.position;
    if (point.parentIndex < 0) continue;
    // Set earlier in this loop, as parents come first. The shown place is kept apart from
    // position, so what is drawn doesn't feed back into the swing.
    const Vector3 from = points_[point.parentIndex].shown;
    Transform& bone = *points_[point.parentIndex].transform;
    const Vector3 local = point.transform ? point.transform->LocalPosition() : point.endOffset;
    point.shown = Vector3::Lerp(point.before, point.position, progress);
    Collide(point.shown, point.radius);
    const Vector3 way = point.shown - from;
    // Fading and colliding can both change the distance to the parent, so the bone's length is
    // restored.
    point.shown = from + way.Normalized() * bone.TransformVector(local).Magnitude();
    if (bone.ChildCount() <= 1)  // with several it can't point at all of them
      bone.SetRotation(Quaternion::FromToRotation(bone.TransformDirection(local), way) *
                       bone.Rotation());
    // Comes after the parent's turn, which has swept this bone along with it.
    if (point.transform) point.transform->SetPosition(point.shown);
  }
}

void SpringBoneChain::OnDrawGizmos() {
  for (const SpringBonePoint& point : points_) {
    if (point.parentIndex >= 0)
      Gizmos::DrawLine(point.position, points_[point.parentIndex].position);
    // Radii are stored without the scale, so it is applied here as in Collide.
    if (point.radius > 0) Gizmos::DrawWireSphere(point.position, point.radius * objectScale_);
  }
}

}  // namespace halvorn
