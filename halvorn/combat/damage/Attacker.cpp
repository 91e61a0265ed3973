/*
 * Puts a DamageInfo into words for the player: a name for what hurt him and advice about it.
 * Attacker::Of asks for the name first and leaves both empty if there is none. A maw is told apart
 * before the instigator's body is asked, and where no body is found the weapon, the blast or the
 * fire has to speak for it.
 */
#include "halvorn/combat/damage/Attacker.h"

#include "engine/base/Language.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"

namespace halvorn {

/// Parts of great machines hang beside their bodies. What burns in a room belongs to nobody there.
static Ref<StunnableBody> WhoseIs(const Transform& part) {
  if (const auto body = part.GetComponentInParent<StunnableBody>()) return body;
  // Nothing above the part is a body. Only if an EnemyBase is somewhere below the root does the
  // first body found there count; otherwise the part is nobody's.
  const auto root = part.Root();
  return root->GetComponentInChildren<EnemyBase>() ? root->GetComponentInChildren<StunnableBody>()
                                                   : nullptr;
}

/// Whose shot or blast it was, if he is gone by now; empty if nobody can tell.
static std::string NameOfTheFallen(const DamageInfo& damage) {
  if (const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get()))
    return Localizer::Translate(weapon->displayNameFallback, Localizer::kThings);
  if (!damage.source) return {};
  if (const auto blast = damage.source->GetComponent<Explosion>()) return blast->OwnerName();
  return damage.source->GetComponent<AreaDamageActor>() ? Localizer::Translate("A ring of fire")
                                                        : "";
}

/// It belongs to nobody, so whoever lies in it hurts himself.
static bool IsMaw(const DamageInfo& damage) {
  // A maw's hit names the player as instigator and has no cause. A source under another root, such
  // as a blast of his, rules it out, and NameOfAttacker then ends at "Your own blast".
  if (!damage.instigator || damage.cause) return false;
  const auto body = WhoseIs(*damage.instigator);
  return body && body->isPlayerBody &&
         (!damage.source || damage.source->Root() == damage.instigator->Root());
}

static std::string NameOfAttacker(const DamageInfo& damage) {
  if (!damage.instigator) return Localizer::Translate("A fall");
  // Has to come before the body is asked, which would be the player's own and turn a maw into his
  // blast.
  if (IsMaw(damage)) return Localizer::Translate("A maw");
  const auto body = WhoseIs(*damage.instigator);
  if (!body) return NameOfTheFallen(damage);
  if (!body->isPlayerBody) return body->GetLocalizedName();
  if (const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get()))
    return Format(Localizer::Translate("Your own {0}"), weapon->DisplayName());
  return Localizer::Translate("Your own blast");
}

/// What machines fire has their name.
static std::string AdviceOnShots(const ContentDefinition& weapon) {
  const auto roster = ItemRoster::Instance();
  if (!roster) return {};
  // Compares the untranslated names, and the first machine that matches gives its description.
  for (const Ref<ModuleIdentity>& machine : roster->AllMachines())
    if (machine->BodyEntry() == weapon.displayNameFallback) return machine->GetDescription();
  return {};
}

static std::string AdviceOn(const DamageInfo& damage) {
  if (IsMaw(damage))
    return Localizer::Translate(
        "Blades turn inside its shining rim. Jump, then dash, and you are across.");
  const auto body = damage.instigator ? WhoseIs(*damage.instigator) : nullptr;
  // A body settles it, even with empty advice: his own weapons and blasts get none.
  if (body) return body->isPlayerBody ? "" : body->GetLocalizedDescription();
  if (const auto blast = damage.source ? damage.source->GetComponent<Explosion>() : nullptr)
    return blast->OwnerAdvice();
  const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get());
  return weapon ? AdviceOnShots(*weapon) : "";
}

Attacker Attacker::Of(const DamageInfo& damage) {
  const std::string name = NameOfAttacker(damage);
  return name.empty() ? Attacker{} : Attacker{name, AdviceOn(damage)};
}

}  // namespace halvorn
