/*
 * Shows the owner's charge on a disc's material, easing towards it, and turns the disc once when a
 * spent charge is full again. Start keeps the rotation at rest, from which the turn is measured.
 */
#include "halvorn/combat/weapons/view/ChargeDisc.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"

namespace halvorn {

DESCRIBE(ChargeDisc, FIELDS(sinkSpeed, turnTime))

void ChargeDisc::Start() {
  model_ = GetComponentInParent<ItemViewModel>();
  face_ = GetComponent<Renderer>();
  rest_ = transform->LocalRotation();
}

void ChargeDisc::LateUpdate() {
  if (!model_ || !model_->owner || !face_) return;  // on a stand it is full
  const float charge = model_->owner->ChargeFraction();
  // Below a fifth it counts as spent and stays so until it is full; a dip from 1 to 0.5 and back
  // brings no turn.
  if (charge < 0.2f) wasSpent_ = true;
  if (charge == 1 && std::exchange(wasSpent_, false)) turnLeft_ = turnTime;
  if (turnLeft_ > 0) {
    turnLeft_ = Mathf::Max(0.f, turnLeft_ - Time::deltaTime);
    const float angle = 360 * Mathf::SmoothStep(0, 1, turnLeft_ / turnTime);
    transform->SetLocalRotation(rest_ * Quaternion::AngleAxis(angle, Vector3::Up));
  }
  if (shown_ == charge) return;
  shown_ = Mathf::Lerp(shown_, charge, Time::deltaTime * sinkSpeed);
  // Easing alone only creeps closer; this ends it, and the return above then spares the material
  // further writes.
  if (Mathf::Abs(shown_ - charge) < 0.002f) shown_ = charge;
  MaterialPropertyBlock block;  // a cloak changes its material meanwhile
  face_->GetPropertyBlock(block);
  block.SetFloat("charge", shown_);
  face_->SetPropertyBlock(block);
}

}  // namespace halvorn
