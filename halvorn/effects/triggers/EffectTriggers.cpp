/*
 * Holds two behaviours that pass events on to other objects. One follows an animation and sends a
 * message at set moments of its round. The other answers particle collisions with a sound and a
 * push at every point that was hit.
 */
#include "halvorn/effects/triggers/EffectTriggers.h"

#include "engine/animation/AnimationClip.h"
#include "engine/animation/Animator.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectSoundBank.h"

namespace halvorn {

DESCRIBE(AnimatedAttachment, FIELDS(animator, eventTimes, receivers, message))
DESCRIBE(ParticleCollisionPush, FIELDS(force))

void AnimatedAttachment::Start() {
  if (!animator || eventTimes.empty() || receivers.empty()) return Destroy(this);
  clipLength_ = animator->GetCurrentState().length;
}

void AnimatedAttachment::Update() {
  if (clipLength_ <= 0 || !animator) return;
  const float at = Mathf::Repeat(animator->GetCurrentState().normalizedTime, 1);
  if (waitForWrap_ && at >= 0.1f) return;
  waitForWrap_ = false;
  // In a clip of 2 seconds, a moment at 0.5 is due once the place is beyond 0.25. One moment at
  // most is told in a frame.
  if (at <= eventTimes[next_] / clipLength_) return;
  next_ = (next_ + 1) % eventTimes.size();
  // With three moments, next_ goes from 2 to 0, and that starts the wait for the new round.
  waitForWrap_ = next_ == 0;
  for (GameObject& receiver : Alive(receivers))
    receiver.SendMessage(message, ReceiverNeed::Required);
}

void ParticleCollisionPush::OnParticleCollision(GameObject& other) {
  const auto particles = GetComponent<ParticleSystem>();
  if (!particles) return;
  const auto bank = EffectSoundBank::Instance();
  for (const ParticleCollisionEvent& hit : particles->GetCollisionEvents(other)) {
    if (bank) bank->PlayImpact(3, hit.intersection);
    const auto body = hit.collider ? hit.collider->AttachedRigidbody() : nullptr;
    if (body) body->AddForceAtPosition(hit.velocity.Normalized() * force, hit.intersection);
  }
}

}  // namespace halvorn
