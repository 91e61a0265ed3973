/*
 * Rolls everything a level offers from one seed: items on the stands, layout, collectable entries,
 * machine counts, time limit and objectives. The constructor seeds the shared random stream and
 * runs the steps in a fixed order, because later ones read what earlier ones made and every draw
 * shifts those that follow. Where the number of draws depends on the player or on an objective,
 * the stream is put back afterwards. KeepOffer then stores the offer in the run's map or restores
 * it from there, and Earnings and CountMachines sum up the result.
 */
#include "halvorn/run/choice/ContentRoller.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/Log.h"
#include "engine/scene/Json.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/AlertSleepSwitch.h"
#include "halvorn/level/modules/FixedRoomPlacer.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/MathHelpers.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

constexpr int kMostModifiers = 3;
constexpr int kMostRepeats = 10;
constexpr float kSecondsPerEntry = 40;
constexpr float kTimeStep = 10;
constexpr int kMostEntries = 60;         ///< more than any level has places for
constexpr int kLastFloorWithShapes = 6;  ///< further down all levels have the usual layout

// Rounds down but gives at least 1: a base of 3 at a scale of 0.5 makes 1, and so does a base of
// 0. The most must be 1 or more, as clamp needs ordered bounds.
int Scaled(int base, float scale, int most) {
  return std::clamp(static_cast<int>(std::floor(base * scale)), 1, most);
}

template <class T>
bool Contains(const std::vector<Ref<T>>& list, const Ref<T>& element) {
  return std::find(list.begin(), list.end(), element) != list.end();
}

}  // namespace

// The order of the draws is part of the result: items, layout, entries, time, objectives.
ContentRoller::ContentRoller(int seed, int floor, Ref<FloorDefinition> floorDefinition,
                             Ref<RewardDefinition> content)
    : seed(seed),
      floor(floor),
      floorDefinition(floorDefinition),
      content(content),
      leadFromPool(floorDefinition->leadFromPool && !content->leadPool.empty() &&
                   !FeatureSettings::Instance()->hidesGreatLevels) {
  if (floorDefinition->fixedContent) {
    fixedWeapons = floorDefinition->fixedWeapons;
    fixedItemsA = floorDefinition->fixedItemsA;
    fixedItemsB = floorDefinition->fixedItemsB;
  }
  Random::InitState(seed);
  RollItems();
  RollLayoutKind();
  ReRollEntries();
  // This has to follow ReRollEntries, which puts the lead entry in front.
  if (const auto inventory = RunInventory::Instance(); inventory && !entries.empty())
    timesBeaten = inventory->HowOften(entries.front().nameKey);
  // An exception here is logged and costs only what was still to be rolled; items, layout and
  // entries stand already. If the objectives throw, the time limit is kept.
  try {
    RollTimeLimit();
    RollModifiers();
  } catch (...) {
    Log::Exception(ToString());
  }
}

void ContentRoller::RollItems() {
  const FloorDefinition& from = *floorDefinition;
  const auto settings = ContentRollSettings::Instance();
  weaponPicks = Scaled(from.weaponPicksBase, content->weaponPickScale, settings->maxWeaponPicks);
  firstItemPicks =
      Scaled(from.firstItemPicksBase, content->itemPickScale, settings->maxFirstItemPicks);
  secondItemPicks =
      Scaled(from.secondItemPicksBase, content->itemPickScale, settings->maxSecondItemPicks);
  const int bonus = static_cast<int>(from.entryBonusBase * content->entryBonusScale);
  // Above depth 6 at least 2 pickups are meant, below that 1, but the setting's maximum has the
  // last word. A bonus of 0 becomes 2 at depth 3 and 1 at depth 6.
  entryBonus = std::clamp(from.depth < 6 ? std::max(bonus, 2) : bonus, 1, settings->maxEntryBonus);

  const auto pools = ItemPoolManager::Instance();
  const RunRecord* run = SaveManager::CurrentRun();
  const auto isWithHim = [&](const Ref<ContentDefinition>& item) {
    return run && (run->HasEntryFor(item) || ItemPoolManager::WillBring(*item));
  };
  // Draws up to that many items and lowers the count to those found. Without pools the loop
  // doesn't run and the count becomes 0.
  const auto offer = [&](int& picks, auto pick) {
    int found = 0;
    for (int i = 0; pools && i < picks; ++i)
      if (auto item = pick(true)) {
        // What he owns by now decides how often it draws again; the rest of the level mustn't.
        const RandomStream next = Random::Stream();
        constexpr int kMostDraws = 60;  // one that is left among several comes up by then
        // Rather what the last level had than what is with him, rather that than the same twice.
        for (int again = 0; Contains(offeredItems, Ref<ContentDefinition>(item)) ||
                            (again < 2 * kMostDraws && isWithHim(item));
             ++again) {
          if (again == 3 * kMostDraws) break;  // there is nothing else
          item = pick(again < kMostDraws);
        }
        // Back to where the first pick left the stream, so a level of the same seed goes on alike
        // however many redraws there were.
        Random::Stream() = next;
        ItemPoolManager::VerifyOwned(item);
        offeredItems.push_back(item);
        ++found;
      }
    picks = found;  // there is a stand for each
  };
  // Weapons come first in offeredItems, then both kinds of gadgets. KeepOffer matches stored ids
  // by position, so this order matters.
  offer(weaponPicks, [&](bool strict) { return pools->PickSecondaryItem(strict); });
  offer(firstItemPicks, [&](bool strict) { return pools->PickItem(true, strict); });
  offer(secondItemPicks, [&](bool strict) { return pools->PickItem(false, strict); });
}

void ContentRoller::RollLayoutKind() {
  const auto setter = LevelFlagSetter::Instance();
  if (setter && setter->overridesLayout) {
    layoutKind = setter->layoutKind;
    return;
  }
  std::vector<LayoutKind> kinds = content->layoutKinds;
  if (kinds.empty())
    kinds = {LayoutKind::Standard, LayoutKind::Ring, LayoutKind::TwoParts, LayoutKind::BridgedParts,
             LayoutKind::ThreeParts};
  // Replacing the list instead of returning keeps the draw below, so the stream moves on as it
  // does on other floors.
  if (floor > kLastFloorWithShapes) kinds = {LayoutKind::Standard};
  const int count = static_cast<int>(kinds.size());
  const float drawn = Random::Range(0.f, static_cast<float>(count));
  // With 5 kinds a draw of 3.7 picks index 3. The bound catches a draw of exactly 5, which would
  // be past the end.
  layoutKind = kinds[std::min(static_cast<int>(drawn), count - 1)];
}

// A fixed room decides first, then the content's main entry; neither uses a draw. The constructor
// sets leadFromPool only when leadPool has something in it, so there is an element to pick.
ContentEntry ContentRoller::RollFirstEntry() const {
  if (const auto placer = FixedRoomPlacer::Instance()) return ContentEntry(placer->hostItem);
  if (!leadFromPool) return content->mainEntry;
  const auto& special = content->leadPoolFloorFive;
  return SharedHelpers::RandomElement(floor == 5 && !special.empty() ? special : content->leadPool);
}

void ContentRoller::ReRollEntries() {
  const FloorDefinition& from = *floorDefinition;
  const float scale = content->spawnScale * from.crowd * (leadFromPool ? from.escort : 1);
  const float asked = scale * static_cast<float>(from.countA + from.countB + from.countC);
  // Shrinks the groups together when they exceed mostMachines and never enlarges them. Counts of
  // 10, 10 and 5 at a scale of 2 ask for 50; with 25 allowed the share is 0.5, which leaves 10, 10
  // and 5. The lower bound of 1 keeps an empty floor from dividing by zero.
  const float share = std::min(static_cast<float>(from.mostMachines) / std::max(asked, 1.0f), 1.0f);
  const auto scaled = [&](int count) { return static_cast<int>(count * scale * share); };
  // The fourth count ignores the share: in that example it stays at 10.
  spawnCounts = {scaled(from.countA), scaled(from.countB), scaled(from.countC),
                 static_cast<int>(from.countC * scale)};  // these hang on the walls

  const auto isEmpty = [](const ContentEntry& entry) { return entry.IsEmpty(); };
  entries.clear();
  const auto setter = LevelFlagSetter::Instance();
  // Items set here replace the whole list, so nothing else is drawn for it.
  if (setter && !setter->items.empty()) {
    for (const Ref<WorldItem>& item : setter->items) entries.emplace_back(item);
    return;
  }
  const auto append = [&](const std::vector<ContentEntry>& more) {
    entries.insert(entries.end(), more.begin(), more.end());
  };
  entries.push_back(RollFirstEntry());
  const RunRecord* run = SaveManager::CurrentRun();
  const int segment = run ? run->SegmentNumber() : 1;
  // One more main entry for each segment after the first, at most 5: segment 3 adds 2.
  entries.insert(entries.end(), std::clamp(segment - 1, 0, 5), content->mainEntry);
  entryTarget = std::min(from.entryTarget, kMostEntries);
  append(from.fixedContent ? content->fixedEntries : content->requiredEntries);
  // Empty entries go before the list is filled up, or they would count towards entryTarget.
  std::erase_if(entries, isEmpty);
  if (from.fixedContent) return;

  std::vector<ContentEntry> candidates = content->requiredEntries;
  candidates.insert(candidates.end(), content->optionalEntries.begin(),
                    content->optionalEntries.end());
  std::erase_if(candidates, isEmpty);
  // Without candidates the loop below could never reach its target.
  if (candidates.empty()) return;
  // Only fills up: a list that is longer than the target already stays whole.
  while (static_cast<int>(entries.size()) < entryTarget)
    entries.push_back(SharedHelpers::RandomElement(candidates));
}

// Needs the final entries. 12 of them at 40 seconds make 480; with rates of 1 and a random factor
// of 0.9 that is 432 before it is brought to a step of 10.
void ContentRoller::RollTimeLimit() {
  const float seconds = entries.size() * kSecondsPerEntry * floorDefinition->timeRate *
                        content->timeScale * ContentRollSettings::Instance()->RandomFactor();
  timeLimit = MathHelpers::RoundToStep(seconds, kTimeStep);
}

// Returns a copy, which RollModifiers can thin out without touching the registry.
static std::vector<Ref<RunModifierDefinition>> AllObjectives() {
  const auto registry = ItemRegistry::Instance();
  auto all = registry->modifierDefinitions;
  if (CheatCommands::rollHiddenContent)
    all.insert(all.end(), registry->extraModifierDefinitions.begin(),
               registry->extraModifierDefinitions.end());
  return all;
}

void ContentRoller::RollModifiers() {
  if (FixedRoomPlacer::Exists() || floorDefinition->fixedContent) return;
  auto candidates = AllObjectives();
  std::erase_if(candidates, [&](const Ref<RunModifierDefinition>& definition) {
    return definition->minimumLevel > floorDefinition->depth || !definition->IsAvailableFor(*this);
  });

  int repeats = 0;
  // Each pass sets an objective, drops a candidate or uses up one of the repeats, so the loop
  // ends.
  while (modifiers.size() < kMostModifiers && !candidates.empty()) {
    const auto definition = SharedHelpers::WeightedRandomElement(candidates);
    if (!definition) break;  // none of them has any weight
    // Each objective gets a seed of its own, from which KeepOffer can draw it again later.
    RunModifier modifier = Draw(definition, Random::Range(1, std::numeric_limits<int>::max()));
    const bool isRepeat = IsSetAlready(modifier);
    // The repeats are counted over all definitions: the first nine lead to another draw, and from
    // the tenth on the definition is dropped.
    if (isRepeat && ++repeats < kMostRepeats) continue;  // next time it may pick other items
    const bool fits = !modifier.rejected && !isRepeat;
    if (!fits || !definition->repeatable) std::erase(candidates, definition);
    if (!fits) continue;
    // It is enough that one of the two excludes the other.
    std::erase_if(candidates, [&](const Ref<RunModifierDefinition>& other) {
      return Contains(definition->excludedDefinitions, other) ||
             Contains(other->excludedDefinitions, definition);
    });
    Set(std::move(modifier));
  }
  // Best paid first; equal multipliers keep the order in which they were drawn.
  std::stable_sort(modifiers.begin(), modifiers.end(), [](const auto& a, const auto& b) {
    return a.definition->Multiplier() > b.definition->Multiplier();
  });
}

RunModifier ContentRoller::Draw(Ref<RunModifierDefinition> definition, int from,
                                Ref<ContentDefinition> promised) const {
  // The objective draws from its own seed, and the level's stream then goes on as if nothing had
  // been drawn. This lets the same seed give the same picks both when rolling and when restoring.
  const RandomStream rest = Random::Stream();
  Random::InitState(from);
  RunModifier modifier(*this, definition, promised);
  Random::Stream() = rest;
  modifier.seed = from;
  return modifier;
}

/// Whether another one is about the same kind of items or machines: nobody can spare and beat them.
bool ContentRoller::IsSetAlready(const RunModifier& modifier) const {
  const auto& machine = modifier.pickedActorType.source;
  return std::any_of(modifiers.begin(), modifiers.end(), [&](const RunModifier& other) {
    // Objectives without a machine or an entry must not match each other, hence the checks for
    // null and empty. For entries the same kind is enough, even if the items differ.
    return (machine && other.pickedActorType.source == machine) ||
           (!modifier.pickedEntry.IsEmpty() && other.pickedEntry.kind == modifier.pickedEntry.kind);
  });
}

void ContentRoller::Set(RunModifier modifier) {
  // The largest demand for keys counts, not the sum: objectives for 3 and 5 keys make 5.
  if (const auto* event = dynamic_cast<const LevelEventDefinition*>(modifier.definition.Get());
      event && event->IsAboutKeys())
    objectiveCount = std::max(objectiveCount, event->count);
  modifiers.push_back(std::move(modifier));
}

void ContentRoller::KeepOffer(RunMapEntry& entry) {
  // Nothing stored means the first visit: the rolled offer is written down. Later calls take the
  // other way and bring the rolled offer in line with the stored one.
  if (entry.itemIds.empty() && entry.objectives.empty()) {
    for (const auto& item : offeredItems) entry.itemIds.push_back(item->Id());
    for (const RunModifier& it : modifiers)
      entry.objectives.push_back(
          {it.definition->Name(), it.seed, it.pickedItem ? it.pickedItem->Id() : "", it.reward});
    return;
  }
  const auto pools = ItemPoolManager::Instance();
  // Goes only as far as the shorter list; an id that isn't found leaves the rolled item in its
  // place.
  for (std::size_t i = 0; pools && i < std::min(offeredItems.size(), entry.itemIds.size()); ++i)
    if (const auto item = pools->Find(entry.itemIds[i])) offeredItems[i] = item;
  // Both are cleared together, since Set adds to the list and only ever raises objectiveCount.
  modifiers.clear();
  objectiveCount = 0;
  const auto all = AllObjectives();
  for (const auto& [name, from, itemId, reward] : entry.objectives) {
    const auto definition = std::ranges::find(all, name, [](const auto& it) { return it->Name(); });
    if (definition == all.end()) continue;  // this version of the game has no such wish
    const auto item = pools && !itemId.empty() ? pools->Find(itemId) : nullptr;
    RunModifier modifier = Draw(*definition, from, item);
    if (modifier.rejected) continue;
    // The stored reward returns along with its item; without one, the reward that was just worked
    // out stands.
    if (item) modifier.reward = reward;
    Set(std::move(modifier));
  }
}

// The stands and the objectives must name the same item, so both are changed together.
void ContentRoller::ReplaceOffer(Ref<ContentDefinition> item, Ref<ContentDefinition> other) {
  std::ranges::replace(offeredItems, item, other);
  for (RunModifier& objective : modifiers)
    if (objective.pickedItem == item) objective.pickedItem = other;
}

// RunModifier multiplies this value, so the cheat factor raises the objectives' rewards as well.
float ContentRoller::BaseReward() const {
  return floorDefinition->baseReward * CheatCommands::contentRollFactor;
}

int ContentRoller::Earnings() const {
  // Each part is cut to a whole number by itself: a base of 20 with achieved rewards of 12.5 and
  // 7.5 earns 39, not 40.
  int sum = static_cast<int>(BaseReward());
  for (const RunModifier& modifier : modifiers) sum += modifier.EarnedReward();
  return sum;
}

/// As many as those take, or enough to meet them. What sends some to sleep finds one that does.
std::vector<Ref<ModuleIdentity>> ContentRoller::MachinesAskedFor() const {
  constexpr int kEnough = 3;
  std::vector<Ref<ModuleIdentity>> machines;
  // One machine that can fall asleep is enough here, the first such in actorListB; if there is
  // none, nothing is added.
  if (std::ranges::count(entries, WorldItemKind::Sedative, &ContentEntry::kind) > 0) {
    const auto& those = floorDefinition->actorListB;
    const auto sleeper = std::ranges::find_if(those, [](const Ref<ModuleIdentity>& it) {
      return it && it->GetComponent<AlertSleepSwitch>();
    });
    if (sleeper != those.end()) machines.push_back(*sleeper);
  }
  // The same machine is listed once for each one needed: a targetCount of 5 gives 5, and a
  // targetCount of 1 gives 3.
  for (const RunModifier& objective : modifiers)
    if (const auto machine = objective.pickedActorType.source)
      machines.insert(machines.end(), std::max(objective.targetCount, kEnough), machine);
  return machines;
}

// Leaves out both counts that come from countC, and adds tripwires and the machines for
// objectives.
int ContentRoller::CountMachines() const {
  return spawnCounts[0] + spawnCounts[1] + floorDefinition->tripwires +
         static_cast<int>(MachinesAskedFor().size());
}

// The constructor logs this when a late step throws, so it uses only what is set before those
// steps.
std::string ContentRoller::ToString() const {
  return Text("Level: ", floorDefinition->Name(), ", ", content->titleKey, ", floor ", floor, ", ",
              engine::ToJson(KindOf<LayoutKind>(), &layoutKind).text);
}

}  // namespace halvorn
