/*
 * Fits the animated body to a player who may look out of it. After the inherited steps have bent
 * the spine, it chooses which parts are drawn, puts the body under the eye and, in first person,
 * puts the eye at the head. Motor and camera rig are both needed; if one is not found, the
 * component switches itself off.
 */
#include "halvorn/player/body/ViewPresentationController.h"

#include <algorithm>

#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(ViewPresentationController,
         FIELDS(headParts, armParts, hideFirstGroupOnly, cameraHeadOffset, lookDownZoom,
                lookDownPush),
         CALLS(OnStart_Dead, OnStop_Dead))

void ViewPresentationController::StartUp() {
  FirstPersonBodyAnimator::StartUp();
  motor_ = transform->Root()->GetComponentInChildren<FirstPersonMotor>();
  eye_ = transform->Root()->GetComponentInChildren<FirstPersonCameraRig>();
  parts_ = GetComponentsInChildren<Renderer>(true);
  if (!motor_ || !eye_) SetEnabled(false);
}

bool ViewPresentationController::UpdateGroundState() { return motor_->Grounded(); }
bool ViewPresentationController::IsMoving() {
  return SpatialMath::Flatten(hub_->MotorThrottle.Get()).Magnitude() > 0.01f;
}

void ViewPresentationController::PerFrame() {
  // This comes first, as the places of body and eye are measured from the head bone after the
  // spine has been bent.
  FirstPersonBodyAnimator::PerFrame();
  RefreshParts();
  PlaceBody();
  if (hub_->FirstPersonView.Get()) PlaceCamera();
}

void ViewPresentationController::RefreshParts() {
  const Seen now = !hub_->FirstPersonView.Get() ? Seen::All
                   : hub_->Dead.IsActive()      ? Seen::Nothing
                                                : Seen::Body;
  // The parts are gone through only on a change. Unknown equals none of the results, so the first
  // call sets them all.
  if (std::exchange(seen_, now) == now) return;
  const auto isIn = [](const std::vector<Ref<Renderer>>& group, Renderer& part) {
    return std::find(group.begin(), group.end(), Ref(&part)) != group.end();
  };
  for (Renderer& part : Alive(parts_)) {
    const bool isInTheWay = isIn(headParts, part) || (!hideFirstGroupOnly && isIn(armParts, part));
    const bool isSeen = now == Seen::All || (now == Seen::Body && !isInTheWay);
    // A hidden part is still rendered for shadows, so the shadow on the ground keeps its head and
    // arms.
    part.shadowCastingMode = isSeen ? ShadowCastingMode::On : ShadowCastingMode::ShadowsOnly;
  }
}

/// With the head where the eye is, unless he looks down at himself.
void ViewPresentationController::PlaceBody() {
  transform->SetPosition(motor_->SmoothPosition() + Vector3::Down * motor_->SkinWidth());
  if (!hub_->FirstPersonView.Get()) return;
  constexpr float kSelf = 60;  // degrees down
  // Level or upwards this is 1 and the head is brought to the eye; at 30 degrees down it is 0.5,
  // and from 60 on the body stays where the motor stands.
  const float level = 1 - Mathf::Clamp01(hub_->Rotation.Get().x / kSelf);
  transform->SetPosition(transform->Position() +
                         (eye_->transform->Position() - boneChain_.front()->Position()) * level);
}

void ViewPresentationController::PlaceCamera() {
  const float pitch = hub_->Rotation.Get().x;
  // Begins at 45 degrees down, is 0.5 at 67.5 and full at 90.
  const float down = Mathf::SmoothStep(0, 1, (pitch - 45) / 45);
  Transform& eye = *eye_->transform;
  eye.SetPosition(boneChain_.front()->Position());
  // The offset is that of the head from the eye, so it is taken away: with -0.08 and -0.1 the eye
  // ends up 0.08 above the bone and 0.1 before it.
  eye.SetLocalPosition(eye.LocalPosition() + Vector3::Forward * (down * lookDownPush) -
                       cameraHeadOffset);
  // Kept from before the collision, which may move the eye; the difference is what the body is
  // shifted by.
  const Vector3 free = eye.Position();
  eye_->DoCameraCollision();
  // Where a wall holds the eye back, the body goes along, or it would leap in his view.
  transform->SetPosition(transform->Position() + eye.Position() - free);
  eye_->lookDownZoom = lookDownZoom * down;
}

}  // namespace halvorn
