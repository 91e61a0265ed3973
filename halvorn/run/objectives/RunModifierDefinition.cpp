#include "halvorn/run/objectives/RunModifierDefinition.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

ENUM(CounterEventDefinition::Outcome, Fails, Completes)
ENUM(ActorTypeDefinition::Goal, Eliminate, Spare)
ENUM(LevelEventDefinition::Goal, LeaveNothing, NoAlert, UseKeys, FewKeys)
ENUM(ContentEntryDefinition::Goal, Clear, Spare, First)
RECORD(NamedRewardFactor, name, factor)
RECORD(TypedRewardFactor, type, factor)
DESCRIBE(RunModifierDefinition,
         FIELDS(titleText, descriptionText, rewardMultiplier, weight, minimumLevel, repeatable,
                completeAtLevelEnd, excludedDefinitions, captions))
DESCRIBE(TimeLimitDefinition)
DESCRIBE(CounterEventDefinition, FIELDS(counterType, outcome))
DESCRIBE(ContactTargetDefinition, FIELDS(target))
DESCRIBE(DamageTotalDefinition, FIELDS(completeOnTotal, failOverTotal, threshold))
DESCRIBE(ActorTypeDefinition, FIELDS(mode, counted, countFraction, weapon, nameFactors))
DESCRIBE(LevelEventDefinition, FIELDS(mode, count))
DESCRIBE(ContentEntryDefinition,
         FIELDS(mode, counted, countFraction, comboMode, comboWindow, typeFactors))
DESCRIBE(HeldItemGoalDefinition, FIELDS(items))

constexpr std::string_view kObjectives = "Objectives";

std::string RunModifierDefinition::Translate(const std::string& text) {
  return Localizer::Translate(text, kObjectives);
}

static bool Holds(const ContentRoller& choice, WorldItemKind kind) {
  return std::any_of(choice.entries.begin(), choice.entries.end(),
                     [&](const ContentEntry& entry) { return entry.kind == kind; });
}

bool ContactTargetDefinition::IsAvailableFor(const ContentRoller& choice) const {
  const auto& offered = choice.offeredItems;
  return target ? std::find(offered.begin(), offered.end(), target) != offered.end()
                : !offered.empty();
}

std::string DamageTotalDefinition::Title() const {
  return TitleFor(TextFormat::ShownHealth(static_cast<float>(threshold)));
}
std::string DamageTotalDefinition::Description() const {
  return DescriptionFor(TextFormat::ShownHealth(static_cast<float>(threshold)));
}

bool ActorTypeDefinition::IsAvailableFor(const ContentRoller& /*choice*/) const {
  const RunRecord* run = SaveManager::CurrentRun();
  return !weapon || (run && run->HasEntryFor(weapon));
}

float ActorTypeDefinition::FactorOf(std::string_view name) const {
  const auto found = std::find_if(nameFactors.begin(), nameFactors.end(),
                                  [&](const auto& each) { return each.name == name; });
  return found == nameFactors.end() ? 1 : found->factor;
}

std::string LevelEventDefinition::Title() const { return TitleFor(count); }
std::string LevelEventDefinition::Description() const { return DescriptionFor(count); }

bool LevelEventDefinition::IsAvailableFor(const ContentRoller& choice) const {
  return !IsAboutKeys() || Holds(choice, WorldItemKind::Sealer);
}

std::string ContentEntryDefinition::Title() const {
  return TitleFor(static_cast<int>(comboWindow));
}
std::string ContentEntryDefinition::Description() const {
  return DescriptionFor(static_cast<int>(comboWindow));
}

float ContentEntryDefinition::EntryMultiplier(WorldItemKind type) const {
  const auto found = std::find_if(typeFactors.begin(), typeFactors.end(),
                                  [&](const auto& each) { return each.type == type; });
  return Multiplier() * (found == typeFactors.end() ? 1 : found->factor);
}

bool HeldItemGoalDefinition::IsAvailableFor(const ContentRoller& /*choice*/) const {
  return !Candidates().empty();
}

std::vector<Ref<ContentDefinition>> HeldItemGoalDefinition::Candidates() const {
  std::vector<Ref<ContentDefinition>> held;
  const RunRecord* run = SaveManager::CurrentRun();
  if (!run) return held;
  const std::string first = Text(static_cast<int>(WeaponSlotKind::Weapon1));
  for (ContentDefinition& item : Alive(items))
    for (const ContentIdEntry& entry : run->loadout)
      if (entry.detail == first && entry.contentId == item.Id()) held.push_back(&item);
  return held;
}

}  // namespace halvorn
