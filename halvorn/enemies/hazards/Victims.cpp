/*
 * Sorts out whom a touch has met, the player or a body with hit points, and deals the player his
 * damage and push.
 */
#include "halvorn/enemies/hazards/Victims.h"

#include "engine/physics/Collider.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"

namespace halvorn {

Ref<PlayerDamageHandler> Victims::AsPlayer(const Collider& collider) {
  if (collider.IsTrigger()) return {};  // only as far as his weapon reaches
  return collider.transform->Root()->GetComponent<PlayerDamageHandler>();
}

bool Victims::HurtPlayer(PlayerDamageHandler& player, float damage, Vector3 push,
                         Ref<Transform> source, Ref<Object> cause, Ref<StunnableBody> owner) {
  const auto body = player.transform->Root()->GetComponent<StunnableBody>();
  // A shield swallows the push along with the damage; the amount is still reported as absorbed.
  if (body && body->IsShielded()) {
    RunModifierDispatcher::ForwardDamageAbsorbed(damage);
    return false;
  }
  // He looks for who did it, not for where a beam or an arm of it has met him.
  if (!owner && source) owner = source->GetComponentInParent<StunnableBody>();
  // Where no owner is found, the source itself is named as the one who did it.
  player.ApplyDamage({damage, owner ? owner->transform : source, source, cause});
  NamedHandlerRegistry::Call<void(Vector3)>(player.transform->Root(), PlayerHandler::kPush,
                                            player.LeftOfPush(push));
  return true;
}

Ref<DamageableBody> Victims::AsBody(Collider& collider) {
  // None as well if the health found is of another kind than DamageableBody.
  return dynamic_cast<DamageableBody*>(HealthComponent::FindFor(&collider).Get());
}

Ref<StunnableBody> Victims::ActorOf(const DamageableBody& body) {
  // A body that was linked by hand goes before the search, which starts at the root and so also
  // finds one on another branch.
  if (body.stunnableBody) return body.stunnableBody;
  return body.transform->Root()->GetComponentInChildren<StunnableBody>();
}

}  // namespace halvorn
