/*
 * Turns physics contacts and particle hits into damage, either to the player or to other bodies,
 * as playerMode chooses. A contact has to pass IsArmed and the collider list before Hit picks the
 * victim, asks victims_ about the cooldown and deals the damage. SpeedGate works from outside: it
 * rewrites the dealer's active flag each frame, and IsArmed reads it at the next contact. With an
 * armDelay, nothing is hurt until Activate has been called and the delay has run out.
 */
#include "halvorn/enemies/hazards/CollisionDamageDealer.h"

#include <algorithm>

#include "engine/base/AtStart.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/core/Words.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"

namespace halvorn {

DESCRIBE(CollisionDamageDealer,
         FIELDS(gateOwner, damage, pushStrength, flatPush, pushFromPositions, cooldown, armDelay,
                damagingColliders, playerMode, skipExcluded, particleHits, selfDamageOnHit,
                selfDamageAlways, disableAfterPlayerHit),
         CALLS(Activate))
DESCRIBE(SpeedGate, FIELDS(dealer, speedSource, minSpeed, direction), MUST_HAVE(dealer))

/// Physics reports no collision between the player and a body that something else moves.
static std::string WhyHarmless(const Component& component) {
  // Other kinds of component get an empty answer, as do dealers for bodies or with particles,
  // which don't depend on a collision with the player.
  const auto* dealer = dynamic_cast<const CollisionDamageDealer*>(&component);
  if (!dealer || !dealer->playerMode || dealer->particleHits) return {};
  const auto body = dealer->GetComponentInParent<Rigidbody>(true);
  if (body && !body->IsKinematic()) return {};
  return "CollisionDamageDealer hurts the player only with a Rigidbody that isn't kinematic; for "
         "what an animation or a script moves there is AreaDamageActor with a trigger";
}
AT_START(AlsoCheck(&WhyHarmless));

void CollisionDamageDealer::Start() {
  ownBody_ = transform->Root()->GetComponentInChildren<StunnableBody>();
}

void CollisionDamageDealer::Activate() { activationTime_ = Time::time; }

bool CollisionDamageDealer::IsArmed() const {
  // The test for -1 keeps it waiting before the first Activate. With a delay of 2 and Activate at
  // 10, it still waits at 11.5, since 9.5 < 10, and is armed from 12 on. Another Activate starts
  // the wait again.
  const bool waits =
      armDelay > 0 && (activationTime_ == -1 || Time::time - armDelay < activationTime_);
  return !waits && active && enabled() && (!gateOwner || gateOwner->isActiveAndEnabled());
}

void CollisionDamageDealer::OnCollisionEnter(const Collision& collision) {
  if (!IsArmed() || collision.contacts.empty()) return;
  const ContactPoint& contact = collision.contacts.front();
  if (!damagingColliders.empty() && std::find(damagingColliders.begin(), damagingColliders.end(),
                                              contact.thisCollider) == damagingColliders.end())
    return;
  // PushOf takes a direction in which the player is driven, hence the turned normal.
  const bool hit = Hit(*collision.collider, -contact.normal);
  // With selfDamageAlways it breaks even if Hit spared the other or the cooldown still ran, but
  // not while unarmed.
  if (selfDamageAlways || (hit && selfDamageOnHit)) BreakItself();
}

/// Many small ones: nothing counts them, and what shields from blasts shields from them.
void CollisionDamageDealer::OnParticleCollision(GameObject& other) {
  const auto collider = other.GetComponent<Collider>();
  if (!particleHits || !IsArmed() || !collider) return;
  if (!playerMode) {
    Hit(*collider, {});
    return;
  }
  const auto player = Victims::AsPlayer(*collider);
  const auto body = player ? player->GetComponent<StunnableBody>() : nullptr;
  if (!body || body->HasFirstCounter() || body->IsShielded()) return;
  // Goes past victims_, so the cooldown doesn't limit particles against the player. The push stays
  // zero unless flatPush or pushFromPositions supplies a direction.
  Victims::HurtPlayer(*player, damage, PushOf(*player, {}), transform);
}

Vector3 CollisionDamageDealer::PushOf(const Component& player, Vector3 push) const {
  if (flatPush || pushFromPositions) push = player.transform->Position() - transform->Position();
  // Flattened before it is normalised, so the full strength remains: an offset of (3, 4, 0) with
  // strength 2 gives (2, 0, 0), not (1.2, 0, 0).
  if (flatPush) push.y = 0;
  return push.Normalized() * pushStrength;
}

bool CollisionDamageDealer::Hit(Collider& other, Vector3 push) {
  if (!playerMode) {
    const auto target = Victims::AsBody(other);
    if (!target) MeetShield(other);
    // victims_ is asked last, so excluded targets never reach its cooldown.
    if (!target || (skipExcluded && target->homingExcluded) || !victims_.Hit(*target, cooldown))
      return false;
    target->TakeDamage(damage);
    return true;
  }
  const auto player = Victims::AsPlayer(other);
  if (!player || !victims_.Hit(*player, cooldown)) return false;
  // When this refuses, neither the message nor the switching off of colliders follows.
  if (!Victims::HurtPlayer(*player, damage, PushOf(*player, push), transform, ownBody_))
    return false;
  transform->Root()->SendMessage(MessageNames::kHit);
  if (disableAfterPlayerHit)
    for (Collider& collider : Alive(damagingColliders)) collider.SetEnabled(false);
  return true;
}

/// What the player holds before himself has kept it off.
void CollisionDamageDealer::MeetShield(const Collider& other) {
  const auto player = PlayerCharacter::Instance();
  if (other.gameObject->layer != Layer::Deflector || !player || Time::time <= nextShieldHit_ ||
      other.transform->Root() != player->transform->Root())
    return;
  // One timer serves all shield colliders: with a cooldown of 1, a contact at 5 silences the
  // others up to and including 6.
  nextShieldHit_ = Time::time + cooldown;
  RunModifierDispatcher::ForwardDamageAbsorbed(damage);
}

void CollisionDamageDealer::BreakItself() {
  constexpr float kDeadlyBlow = 100;  // hit points
  if (const auto own = GetComponentInChildren<DamageableBody>()) own->TakeDamage(kDeadlyBlow);
}

// Otherwise the first frame's way would be measured from the world's origin.
void SpeedGate::Start() { lastPosition_ = transform->Position(); }

void SpeedGate::Update() {
  const Vector3 position = transform->Position();
  const Vector3 way = position - std::exchange(lastPosition_, position);
  const Vector3 velocity = speedSource ? speedSource->Velocity() : way;
  // Along a direction the speed has a sign: moving backwards at 5 gives -5, which doesn't pass a
  // minSpeed of 0, while without a direction it counts as 5.
  const float speed =
      direction ? Vector3::Dot(velocity, direction->Forward()) : velocity.Magnitude();
  if (dealer) dealer->active = speed > minSpeed;
}

}  // namespace halvorn
