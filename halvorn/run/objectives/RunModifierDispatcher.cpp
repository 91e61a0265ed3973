/*
 * Hands each event of play to the modifiers of the level that is being played. Every forwarding
 * method names a RunModifier member function and its arguments, and Tell calls it on one modifier
 * after another. The list is looked up anew for each event, so nothing has to be registered here
 * or dropped when the level changes.
 */
#include "halvorn/run/objectives/RunModifierDispatcher.h"

#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

/// In their order, each handled before this returns.
template <class... Parameters, class... Arguments>
static void Tell(void (RunModifier::*event)(Parameters...), const Arguments&... arguments) {
  // Keeps the loop below from following a null level or a level without its choice, as
  // HasModifiers tests both before the list.
  if (!RunModifierDispatcher::HasModifiers()) return;
  for (RunModifier& modifier : LevelManager::Instance()->levelChoice->modifiers)
    (modifier.*event)(arguments...);
}

bool RunModifierDispatcher::HasModifiers() {
  const auto level = LevelManager::Instance();
  return level && level->levelChoice && !level->levelChoice->modifiers.empty();
}

void RunModifierDispatcher::ForwardZoneEntered() { Tell(&RunModifier::OnZoneEntered); }
void RunModifierDispatcher::NotifyTime() { Tell(&RunModifier::OnTimePassed); }
void RunModifierDispatcher::NotifyRunEnd() { Tell(&RunModifier::EvaluateAtLevelEnd); }

// A null source still goes on to the modifiers; only a null target drops the event, since it is
// passed by reference.
void RunModifierDispatcher::ForwardHit(Ref<DormancySwitch> target, Ref<ContentDefinition> source) {
  if (target) Tell(&RunModifier::OnHit, *target, source);
}
void RunModifierDispatcher::ForwardDamageTaken(const DamageInfo& damage) {
  Tell(&RunModifier::AddDamageTaken, damage);
}
void RunModifierDispatcher::ForwardDamageAbsorbed(float amount) {
  // Converted once before the loop, so all modifiers get the same amount.
  Tell(&RunModifier::AddDamageAbsorbed, PlayerDamageHandler::OnThisDifficulty(amount, true));
}

void RunModifierDispatcher::ForwardAlert() { Tell(&RunModifier::OnAlert); }
void RunModifierDispatcher::ForwardKeyUsed() { Tell(&RunModifier::OnKeyUsed); }
void RunModifierDispatcher::ForwardCounter(int type) { Tell(&RunModifier::OnCounter, type); }
void RunModifierDispatcher::ForwardWorldObjectReported(Ref<WorldItem> item) {
  if (item) Tell(&RunModifier::OnWorldObjectReported, *item);
}

}  // namespace halvorn
