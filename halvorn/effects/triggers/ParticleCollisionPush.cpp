/*
 * Goes through the points where particles hit an object, plays an impact sound at each and pushes
 * the rigidbody there, if the collider has one.
 */
#include "halvorn/effects/triggers/ParticleCollisionPush.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectSoundBank.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ParticleCollisionPush, FIELDS(force), NEEDS(ParticleSystem))

void ParticleCollisionPush::OnParticleCollision(GameObject& other) {
  const auto particles = GetComponent<ParticleSystem>();
  if (!particles) return;
  const auto bank = EffectSoundBank::Instance();
  for (const ParticleCollisionEvent& hit : particles->GetCollisionEvents(other)) {
    if (bank) bank->PlayImpact(3, hit.intersection);
    const auto body = hit.collider ? hit.collider->AttachedRigidbody() : nullptr;
    // Force times time is an impulse, so this is the push of that force lasting kStep. Only the
    // direction of the velocity counts, not its size.
    if (body)
      body->AddForceAtPosition(hit.velocity.Normalized() * (force * TimeScaleUtility::kStep),
                               hit.intersection, ForceMode::Impulse);
  }
}

}  // namespace halvorn
