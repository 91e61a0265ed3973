/*
 * Enters a machine into the registry in Start, takes it out in OnDestroy, and binds its shields to
 * it. Update turns a change in the tracker's target into one sound and a switch of the idler. A
 * ShieldSwitch changes the body, the bounce surface, the layer and the looks together, with the
 * materials taken from its owner.
 */
#include "halvorn/enemies/ShieldedActor.h"

#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/enemies/AnimatorStateActor.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/objects/RendererStateCache.h"

namespace halvorn {

DESCRIBE(ShieldedActor, FIELDS(targetLostEvent, targetFoundEvent, shieldMaterial, normalMaterial,
                               shieldMaterial2, normalMaterial2, shieldsA, shieldsB))
DESCRIBE(ShieldSwitch, FIELDS(owner, secondRenderer), CALLS(SwitchOn, SwitchOff))

void ShieldedActor::Start() {
  Register(this);
  tracker_ = GetComponentInChildren<TargetTracker>();
  // Group A stands before group B; TakeAfter compares two machines by these indices, so the order
  // matters.
  shields_ = shieldsA;
  shields_.insert(shields_.end(), shieldsB.begin(), shieldsB.end());
  for (ShieldSwitch& shield : Alive(shields_)) shield.owner = this;
}

void ShieldedActor::Update() {
  const bool hasTarget = tracker_ && tracker_->HasTarget();
  // Stores the new state and compares the old one, so only a change gets past here. As hadTarget_
  // begins as false, a machine that starts without a target posts nothing.
  if (std::exchange(hadTarget_, hasTarget) == hasTarget) return;
  SoundEventManager::PostEvent(hasTarget ? targetFoundEvent : targetLostEvent, gameObject);
  if (const auto idler = GetComponent<AnimatorStateActor>())
    hasTarget ? idler->Activate() : idler->Deactivate();
}

void ShieldedActor::TakeAfter(const GameObject& last) {
  const auto its = last.GetComponent<ShieldedActor>();
  // An empty slot in the last one's list costs this one the shield at the same index: if its
  // second is gone, the second goes here too. The shorter list sets the end.
  for (std::size_t i = 0; its && i < std::min(shields_.size(), its->shields_.size()); ++i)
    if (!its->shields_[i] && shields_[i]) Destroy(shields_[i]->gameObject);
}

void ShieldedActor::OnDestroy() { Unregister(this); }

void ShieldSwitch::Start() {
  body_ = GetComponent<DamageableBody>();
  mirror_ = GetComponent<BounceSurface>();
  mainRenderer_ = GetComponent<Renderer>();
}

void ShieldSwitch::Switch(bool on) {
  if (body_) body_->invulnerable = on;
  if (mirror_) mirror_->SetEnabled(on);
  gameObject->layer = on ? Layer::Deflector : Layer::Breakable;  // beams stop at the first one
  if (!owner) return;
  const auto paint = [&](const Ref<Renderer>& part, Ref<Material> shield, Ref<Material> normal) {
    const auto look = on ? shield : normal;
    // With no material set for this state the renderer keeps what it has.
    if (part && look) RendererStateCache::PutOn(*part, {look});
  };
  paint(mainRenderer_, owner->shieldMaterial, owner->normalMaterial);
  paint(secondRenderer, owner->shieldMaterial2, owner->normalMaterial2);
}

}  // namespace halvorn
