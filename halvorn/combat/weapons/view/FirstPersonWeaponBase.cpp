#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"

#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/motion/TransformSpring.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponBase, FIELDS(recoilPositionStiffness, recoilPositionDamping,
                                       recoilRotationStiffness, recoilRotationDamping))

FirstPersonWeaponBase::FirstPersonWeaponBase() = default;
FirstPersonWeaponBase::~FirstPersonWeaponBase() = default;

void FirstPersonWeaponBase::Awake() {
  positionSpring_ = std::make_unique<TransformSpring>(transform, SpringTarget::LocalPosition);
  rotationSpring_ = std::make_unique<TransformSpring>(transform, SpringTarget::LocalEulerAngles);
  Refresh();
}

void FirstPersonWeaponBase::Refresh() {
  positionSpring_->stiffness = Vector3::One * recoilPositionStiffness;
  positionSpring_->damping = Vector3::One * (1 - recoilPositionDamping);
  rotationSpring_->stiffness = Vector3::One * recoilRotationStiffness;
  rotationSpring_->damping = Vector3::One * (1 - recoilRotationDamping);
}

void FirstPersonWeaponBase::FixedUpdate() {
  positionSpring_->FixedUpdate();
  rotationSpring_->FixedUpdate();
}

bool FirstPersonWeaponBase::IsViewModelVisible() const {
  return shown_ && (renderers.empty() || RenderersEnabled());
}

void FirstPersonWeaponBase::SetShown(bool shown) {
  shown_ = shown;
  SetRenderersEnabled(shown);
}

void FirstPersonWeaponBase::ShowModel() {
  renderers = GetComponentsInChildren<Renderer>(true);
  SetRenderersEnabled(shown_);
}

void FirstPersonWeaponBase::AddRecoilForce(Vector3 position, Vector3 rotation) {
  positionSpring_->AddForce(position);
  rotationSpring_->AddForce(rotation);
}

void FirstPersonWeaponBase::SnapSprings() {
  positionSpring_->Reset();
  rotationSpring_->Reset();
}

}  // namespace halvorn
