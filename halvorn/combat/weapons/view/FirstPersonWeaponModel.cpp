/*
 * Gives a held weapon its weight by hanging it on a pivot object and letting six springs move the
 * two. Kicks go into the springs, UpdateSprings steps them, and LateUpdate shows a pose between
 * the last two steps. Taking up and putting away only changes where the springs rest: Wield sets
 * shown_, and Refresh chooses the place by it. MakeSprings, called from the base's Start, makes
 * pivot and springs together; before that, Refresh and the kicks move nothing.
 */
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/CharacterController.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/objects/DebugMarker.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponModel,
         FIELDS(positionStiffness, positionDamping, rotationStiffness, rotationDamping,
                positionPivot, rotationPivot, pivotPositionStiffness, pivotPositionDamping,
                pivotRotationStiffness, pivotRotationDamping, lookSwayScale, lookInputScale,
                lookInputLimit, strafeSwayScale, walkSlideScale, fallSwayScale,
                groundedFallSwayFactor, fallRetractScale, moveInputScale, moveInputLimit, bobRate,
                bobAmplitude, bobInputScale, bobInputLimit, bobNeedsGround, stepPositionForce,
                stepRotationForce, stepFrames, stepMinSpeed, stepPositionBalance,
                stepRotationBalance, stepForceScale, landingDipAmount, landingTiltAmount,
                landingDipFrames, landingTiltFrames, noiseSpeed, noiseAmplitude,
                holsterPositionOffset, holsterRotationOffset, lookDownEnabled, lookDownSidePitch,
                lookDownPositionCentre, lookDownRotationCentre, lookDownPositionSideA,
                lookDownRotationSideA, lookDownPositionSideB, lookDownRotationSideB,
                lookDownPositionFollow, lookDownRotationFollow, lookDownCurve),
         CALLS(OnEvent_FallImpact, OnEvent_RollImpulse, OnEvent_HeadImpulse, OnEvent_SmallShake))

void FirstPersonWeaponModel::Awake() {
  FirstPersonWeaponBase::Awake();
  controller_ = CachedRoot()->GetComponent<CharacterController>();
  motor_ = CachedRoot()->GetComponent<FirstPersonMotor>();
  if (controller_ && motor_) return;
  Log::Error("A weapon must be held by somebody who walks", this);
  gameObject->SetActive(false);
}

void FirstPersonWeaponModel::Start() {
  FirstPersonWeaponBase::Start();
  // The base has just set it at home. This drops it to the holster place, from which it rises,
  // unless he is dead.
  if (shown_) Wield(true);
}

void FirstPersonWeaponModel::Update() {
  InitializeOnce();
  if (Time::timeScale != 0) UpdateLookInput();
}

// ---- The springs -------------------------------------------------------------------------------

void FirstPersonWeaponModel::MakeSprings() {
  // The pivot must be hung on the weapon's parent before the weapon moves under the pivot, or that
  // parent could no longer be read from it.
  const auto root = GameObject::Create(gameObject->Name() + " pivot", transform->Parent());
  root->layer = Layer::FirstPerson;
  pivotRoot_ = root->transform;
  transform->SetParent(pivotRoot_, false);
  positionSpring_.emplace(pivotRoot_, SpringTarget::LocalPosition);
  rotationSpring_.emplace(pivotRoot_, SpringTarget::LocalEulerAngles);
  pivotPositionSpring_.emplace(transform, SpringTarget::LocalPosition);
  pivotRotationSpring_.emplace(transform, SpringTarget::LocalEulerAngles);
  // These two add to what the springs above write to the same transforms: recoil pushes the weapon
  // within the pivot, but turns the pivot as a whole.
  recoilPositionSpring_.emplace(transform, SpringTarget::LocalPositionAdditive);
  recoilRotationSpring_.emplace(pivotRoot_, SpringTarget::LocalEulerAnglesAdditive);
}

void FirstPersonWeaponModel::Refresh() {
  FirstPersonWeaponBase::Refresh();
  // The pivot stands at place - positionPivot and the weapon at positionPivot from there, so
  // unturned they add up to place. With z = -0.15 for place and -0.2 for positionPivot, the pivot
  // is at 0.05 and the weapon at -0.15, swinging round a point 0.2 ahead of it.
  const Vector3 place = shown_ ? positionOffset : holsterPositionOffset;
  Set(positionSpring_, positionStiffness, positionDamping, place - positionPivot);
  Set(rotationSpring_, rotationStiffness, rotationDamping,
      shown_ ? rotationOffset : holsterRotationOffset);
  Set(pivotPositionSpring_, pivotPositionStiffness, pivotPositionDamping, positionPivot);
  Set(pivotRotationSpring_, pivotRotationStiffness, pivotRotationDamping, rotationPivot);
}

void FirstPersonWeaponModel::SnapSprings() {
  FirstPersonWeaponBase::SnapSprings();
  SnapTo(positionOffset, rotationOffset);
}

void FirstPersonWeaponModel::SnapSprings(float positionBlend, float rotationBlend,
                                         float positionFade, float rotationFade) {
  const auto settle = [](std::optional<TransformSpring>& spring, float blend, float fade) {
    if (!spring) return;
    // Only the state moves, the rest stays: 0.2 away from home, a blend of 0.75 leaves 0.05. A
    // fade of 0 sets no timer.
    spring->state = Vector3::Lerp(spring->state, spring->restState, Mathf::Clamp01(blend));
    if (fade != 0) spring->SetTimer(fade);
  };
  settle(positionSpring_, positionBlend, positionFade);
  settle(rotationSpring_, rotationBlend, rotationFade);
  settle(pivotPositionSpring_, positionBlend, positionFade);
  settle(pivotRotationSpring_, rotationBlend, rotationFade);
}

void FirstPersonWeaponModel::SetPivotMarkerVisible(bool visible) {
  if (!pivotRoot_ || (!visible && !pivotMarker_)) return;
  if (!pivotMarker_) {
    pivotMarker_ = DebugMarker::CreateSmall(pivotRoot_);
    pivotMarker_->layer = Layer::FirstPerson;
    pivotMarker_->transform->SetLocalScale(Vector3::One * 0.04f);  // or it hides the weapon
    // Most weapons hide the ball: it is where these cross.
    for (const Vector3 needle : {Vector3(0.3f, 0.004f, 0.004f), Vector3(0.004f, 0.3f, 0.004f)})
      DebugMarker::Create(PrimitiveType::Sphere, needle, {1, 0, 0, 0.8f}, {},
                          pivotMarker_->transform)
          ->layer = Layer::FirstPerson;
  }
  pivotMarker_->SetActive(visible);
}

void FirstPersonWeaponModel::SnapTo(Vector3 place, Vector3 turn) {
  if (!pivotRoot_) return;
  // Snap moves the rest as well, so the springs would stay here; that is why Wield calls Refresh
  // afterwards.
  Snap(positionSpring_, place - positionPivot);
  Snap(rotationSpring_, turn);
  Snap(pivotPositionSpring_, positionPivot);
  Snap(pivotRotationSpring_, rotationPivot);
  // Both poses are set, or LateUpdate would show it sliding over from the old place.
  pose_ = lastPose_ = {place - positionPivot, positionPivot, Quaternion::Euler(turn),
                       Quaternion::Euler(rotationPivot)};
  Place(pose_);
}

void FirstPersonWeaponModel::StopSprings() {
  for (auto* spring :
       {&positionSpring_, &rotationSpring_, &pivotPositionSpring_, &pivotRotationSpring_})
    if (*spring) (*spring)->Stop(true);
}

void FirstPersonWeaponModel::AddForce(Vector3 position, Vector3 rotation) {
  AddSoftForce(position, rotation, 1);
}

void FirstPersonWeaponModel::AddSoftForce(Vector3 position, Vector3 rotation, int frames) {
  // MakeSprings sets the pivot and the springs together, so this one check covers the springs used
  // below.
  if (!pivotRoot_) return;
  const auto steps = static_cast<float>(frames);
  positionSpring_->AddSoftForce(position, steps);
  rotationSpring_->AddSoftForce(rotation, steps);
}

void FirstPersonWeaponModel::UpdateSprings() {
  // The recoil springs come last, since they add to what the others have just written.
  for (auto* spring : {&positionSpring_, &pivotPositionSpring_, &pivotRotationSpring_,
                       &rotationSpring_, &recoilPositionSpring_, &recoilRotationSpring_})
    (*spring)->FixedUpdate();
}

// ---- What is seen ------------------------------------------------------------------------------

void FirstPersonWeaponModel::Wield(bool shown) {
  // A dead man may put it away but not take it up; shown_ is then left as it was.
  if (shown && Hub() && Hub()->Dead.IsActive()) return;
  // Another one comes up from below; the one that was put away turns round wherever it is.
  if (shown && shown_) SnapTo(holsterPositionOffset, holsterRotationOffset);
  // Set before Refresh, which reads it. The base's Wield is not called, so the renderers stay as
  // they are: put away only means lower down, by default a metre below the parent's origin.
  shown_ = shown;
  Refresh();
}

void FirstPersonWeaponModel::LateUpdate() {
  // At 0.5 it is shown halfway between the last two steps: a little late, but smooth when frames
  // come faster than steps.
  const float t = Time::stepProgress;
  Place({Vector3::Lerp(lastPose_.rootPosition, pose_.rootPosition, t),
         Vector3::Lerp(lastPose_.position, pose_.position, t),
         Quaternion::Slerp(lastPose_.rootRotation, pose_.rootRotation, t),
         Quaternion::Slerp(lastPose_.rotation, pose_.rotation, t)});
}

void FirstPersonWeaponModel::Place(const Pose& pose) {
  pivotRoot_->SetLocalPosition(pose.rootPosition);
  pivotRoot_->SetLocalRotation(pose.rootRotation);
  transform->SetLocalPosition(pose.position);
  transform->SetLocalRotation(pose.rotation);
  // Turned from the pivot's parent, which these springs do not move. It comes last, so that the
  // turns above cannot carry it along if it hangs on the weapon.
  if (arm) arm->SetRotation(pivotRoot_->Parent()->Rotation() * Quaternion::Euler(rotationOffset));
}

}  // namespace halvorn
