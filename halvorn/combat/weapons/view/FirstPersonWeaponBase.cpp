/*
 * Holds a weapon at an offset from its parent and adds the swing of two recoil springs to it in
 * each physics step. Awake takes the offsets from the transform; Start makes the springs, then
 * gives them their settings. Whether the weapon is taken up is kept in shown_, which Wield sets,
 * also when the hub tells of a new slot or a return from death. Making and stepping the springs
 * and Wield are virtual, so a subclass can hold the weapon in its own way.
 */
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"

#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(FirstPersonWeaponBase,
         FIELDS(positionOffset, rotationOffset, recoilPositionDamping, recoilRotationStiffness,
                recoilRotationDamping, recoilRotationRest),
         CALLS(OnStart_Dead, OnStop_Dead, OnStart_SelectSlot))

Ref<PlayerEventHub> FirstPersonWeaponBase::Hub() {
  // Looked for again at each call until the router is a PlayerEventHub; until then this gives
  // null.
  if (!hub_) hub_ = dynamic_cast<PlayerEventHub*>(Router().Get());
  return hub_;
}

void FirstPersonWeaponBase::Awake() {
  positionOffset = transform->LocalPosition();
  // The short way round from wherever it comes up: -2 degrees, not 358.
  const Vector3 turn = transform->LocalEulerAngles();
  rotationOffset = {Mathf::DeltaAngle(0, turn.x), Mathf::DeltaAngle(0, turn.y),
                    Mathf::DeltaAngle(0, turn.z)};
  FrameworkBehaviour::Awake();
  if (!transform->Parent()) {
    Log::Error("A weapon must hang on whoever holds it", this);
    return gameObject->SetActive(false);
  }
  if (const auto collider = CachedCollider()) collider->SetEnabled(false);
}

void FirstPersonWeaponBase::Start() {
  // The springs come first: the loop uses them unchecked, and Set and Snap pass over one that is
  // not made yet.
  MakeSprings();
  for (auto* spring : {&recoilPositionSpring_, &recoilRotationSpring_}) {
    (*spring)->minVelocity = 1e-5f;
    (*spring)->keepsPace = true;  // or each shot would throw it up in slow motion
  }
  ReloadParameters();
  SnapSprings();
}

// ---- The springs -------------------------------------------------------------------------------

void FirstPersonWeaponBase::MakeSprings() {
  recoilPositionSpring_.emplace(transform, SpringTarget::PositionAdditiveSelf);
  recoilRotationSpring_.emplace(transform, SpringTarget::EulerAnglesAdditive);
}

void FirstPersonWeaponBase::Set(std::optional<TransformSpring>& spring, float stiffness,
                                float damping, Vector3 rest) {
  if (!spring) return;
  spring->stiffness = Vector3::One * stiffness;
  // The field says what a step takes away, the spring what it keeps: 0.25 becomes 0.75, so after
  // two steps 0.5625 of the speed is left, the pull home aside.
  spring->damping = Vector3::One * (1 - damping);
  spring->restState = rest;
}

void FirstPersonWeaponBase::Snap(std::optional<TransformSpring>& spring, Vector3 rest) {
  if (!spring) return;
  // The rest moves along with the state, so it stays there until Set gives it another.
  spring->restState = spring->state = rest;
  spring->Stop(true);
}

void FirstPersonWeaponBase::Refresh() {
  Set(recoilPositionSpring_, recoilPositionStiffness, recoilPositionDamping, Vector3::Zero);
  Set(recoilRotationSpring_, recoilRotationStiffness, recoilRotationDamping, recoilRotationRest);
}

void FirstPersonWeaponBase::SnapSprings() {
  Snap(recoilPositionSpring_, Vector3::Zero);
  Snap(recoilRotationSpring_, recoilRotationRest);
}

void FirstPersonWeaponBase::StopSprings() {
  for (auto* spring : {&recoilPositionSpring_, &recoilRotationSpring_})
    if (*spring) (*spring)->Stop(true);
}

void FirstPersonWeaponBase::AddRecoilForce(Vector3 position, Vector3 rotation) {
  if (recoilPositionSpring_) recoilPositionSpring_->AddForce(position);
  if (recoilRotationSpring_) recoilRotationSpring_->AddForce(rotation);
}

void FirstPersonWeaponBase::FixedUpdate() {
  if (Time::timeScale != 0) UpdateSprings();
}

void FirstPersonWeaponBase::UpdateSprings() {
  // Back to the plain offset before each step, as the springs add to what they find; otherwise the
  // recoil of one step would pile up on the last.
  transform->SetLocalPosition(positionOffset);
  transform->SetLocalEulerAngles(rotationOffset);
  recoilPositionSpring_->FixedUpdate();
  recoilRotationSpring_->FixedUpdate();
}

// ---- Seen or not -------------------------------------------------------------------------------

bool FirstPersonWeaponBase::IsViewModelVisible() const {
  return shown_ && (renderers.empty() || RenderersEnabled());
}

void FirstPersonWeaponBase::Wield(bool shown) {
  shown_ = shown;
  SetRenderersEnabled(shown);
}

void FirstPersonWeaponBase::ShowModel() {
  renderers = GetComponentsInChildren<Renderer>(true);
  // Wielding with the same value is not idle: the new renderers are switched to match shown_.
  Wield(shown_);
}

void FirstPersonWeaponBase::OnStart_Dead() {
  // Only the renderers go. shown_ stays as it was, so OnStop_Dead can still tell whether the
  // weapon was put away.
  if (!Hub()->FirstPersonView.Get()) SetRenderersEnabled(false);
}
void FirstPersonWeaponBase::OnStop_Dead() {
  if (!Hub()->FirstPersonView.Get()) SetRenderersEnabled(true);
  const auto player = PlayerCharacter::Instance();
  if (!shown_ && player && !player->weaponsDisabled) Wield(true);
}

/// Slot 0 stands for empty hands.
void FirstPersonWeaponBase::OnStart_SelectSlot() {
  const bool takes = Hub()->SelectSlot.GetPayload() != 0;
  const auto player = PlayerCharacter::Instance();
  // From slot 1 to slot 2 a shown weapon stays shown and nothing happens here. Disabled weapons
  // cannot be taken up, but they can still be put away.
  if (takes != shown_ && !(takes && player && player->weaponsDisabled)) Wield(takes);
}

}  // namespace halvorn
