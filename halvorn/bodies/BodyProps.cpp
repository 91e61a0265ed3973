/*
 * Three small behaviours that let the parts of a body follow its state. One halts turning parts
 * and damage areas during a stun, one copies health to bars in each frame, and one keeps a body
 * invulnerable until a guard is destroyed. They share no state.
 */
#include "halvorn/bodies/BodyProps.h"

#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"

namespace halvorn {

DESCRIBE(StunFreezePart, FIELDS(animator))
DESCRIBE(BodyHealthBars, FIELDS(bars, animator), MUST_HAVE(bars))
DESCRIBE(GuardedBody, FIELDS(body, guards), MUST_HAVE(body))

void StunFreezePart::Awake() {
  turning_ = TurningParts(*this);
  const auto areas = GetComponentsInChildren<AreaDamageActor>();
  // Gathered once, and just colliders on the same object as an AreaDamageActor; one on a child of
  // it isn't switched.
  for (const AreaDamageActor& area : Alive(areas))
    if (const auto collider = area.GetComponent<Collider>()) areaColliders_.push_back(collider);
}

void StunFreezePart::SetStunned(bool stunned) {
  turning_.SetMoving(!stunned);
  for (Collider& collider : Alive(areaColliders_)) collider.SetEnabled(!stunned);
  if (animator) animator->SetBool("Stunned", stunned);
}

void BodyHealthBars::Awake() { body_ = GetComponent<StunnableBody>(); }

void BodyHealthBars::Update() {
  const auto health = body_ ? body_->damageBody : nullptr;
  if (!health) return;
  const bool isHurt = !health->IsFull();
  for (Image& bar : Alive(bars)) {
    // The parent goes on and off, and the bar with it; a bar without a parent stays as it is.
    if (const auto frame = bar.transform->Parent()) frame->gameObject->SetActive(isHurt);
    bar.SetFillAmount(health->HealthFraction());
  }
  if (animator) animator->SetBool("Hurt", isHurt);
}

void GuardedBody::Start() {
  if (!body) return;
  for (DamageableBody& guard : Alive(guards)) {  // without any it could never be broken
    body->invulnerable = true;
    guard.AddDestroyedCallback(Bind<&GuardedBody::Expose>(this));
  }
}

bool GuardedBody::IsClosed() const { return body && body->invulnerable; }

// The first guard destroyed is enough, however many are left; later calls change nothing.
void GuardedBody::Expose() {
  if (body) body->invulnerable = false;
}

}  // namespace halvorn
