/*
 * Tells whether a body lives and where to aim at it, and sets the others on the source of a noise.
 * That last goes through all_, which bodies join in OnEnable and leave in OnDisable, so a disabled
 * one hears nothing.
 */
#include "halvorn/world/bodies/StunnableBody.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/combat/damage/DamageableBody.h"

namespace halvorn {

DESCRIBE(StunPart)
DESCRIBE(StunnableBody,
         FIELDS(isPlayerBody, attachPoint, visualRoot, centreAnchor, aimAnchor, damageBody,
                stunEffectParent, stunEffectScale, appearRate, damageFactor, pushFactor,
                fireRateBonus, accuracyBonus, harmsActors, harmsItself))

void StunnableBody::Initialise() { initialised_ = true; }
void StunnableBody::FixedUpdate() {}
void StunnableBody::OnDestroy() {}

void StunnableBody::StunFor(float, bool) {}
void StunnableBody::KnockDown(float, bool) {}
void StunnableBody::KnockDownFromEffect(float, bool) {}
void StunnableBody::DropDead() {}
void StunnableBody::EndStunNow() {}

// What has no damageBody can't be dead.
bool StunnableBody::IsAlive() const { return !damageBody || !damageBody->IsDead(); }
Ref<Transform> StunnableBody::GetAimTransform() const {
  return aimAnchor ? aimAnchor : GetVisualRoot();
}

void StunnableBody::ResumeRoomBehaviours() {}
void StunnableBody::SuspendRoomBehaviours() {}
void StunnableBody::AlertNearby() {}
void StunnableBody::AlertActorsWithin(Ref<StunnableBody> source, float radius) {
  if (!source) return;
  const Vector3 place = source->transform->Position();
  // Straight distance, walls or not, and the edge counts: with radius 10 a body at exactly 10
  // turns, dropping its former target.
  for (StunnableBody& body : Alive(*all_))
    if (&body != source.Get() && Vector3::Distance(body.transform->Position(), place) <= radius)
      body.target = source;
}

}  // namespace halvorn
