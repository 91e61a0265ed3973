/*
 * Holds the rules of the different kinds of objectives: whether one suits a level, what it is
 * about, how its progress reads and when it is met or failed. Pick and Write prepare a
 * RunModifier, the On... methods react to events, and Judge gives the verdict when the last great
 * moment or the level's end asks for it. These methods are const, so whatever changes during a
 * level is kept in the RunModifier. Much is not counted by events but read afresh from the lists
 * of LevelManager and LevelAlertManager.
 */
#include "halvorn/run/objectives/RunModifierDefinition.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

constexpr std::string_view kObjectives = "Objectives";

std::string RunModifierDefinition::Translate(const std::string& text) {
  return Localizer::Translate(text, kObjectives);
}

// ---- What several kinds ask --------------------------------------------------------------------

static std::string Of(int count, int all) { return Text(count, " / ", all); }

/// "3 left" would ask him to break what he is to spare.
static std::string Left(int count, bool isSpared = false) {
  return Format(Localizer::Translate(isSpared ? "{0} whole" : "{0} left", kObjectives), count);
}

// Rounds up and never gives less than 1: half of 7 is 3.5 and becomes 4, and a share of nothing is
// still 1.
static int ShareOf(int all, float share) {
  return std::max(static_cast<int>(std::ceil(static_cast<float>(all) * share)), 1);
}

static const std::vector<Ref<WorldItem>>& ItemsLeft() {
  return LevelManager::Instance()->worldItems;
}

/// Great machines have to be beaten in any case: counted among them, the last one to fall would
/// break a promise that he had kept.
static int FindsLeft(const WorldItem* besides = nullptr) {
  // `besides` is for the item just reported as broken, which must not count even if the list still
  // holds it. Empty entries are skipped.
  return std::ranges::count_if(ItemsLeft(), [&](const auto& item) {
    return item && !item->IsGreatMachine() && item.Get() != besides;
  });
}

// Looks for a standing item of that kind, leaving out `besides` for the same reason as FindsLeft.
static bool IsThere(WorldItemKind kind, const WorldItem* besides = nullptr) {
  const auto& items = LevelManager::Instance()->ItemsOf(kind);
  return std::any_of(items.begin(), items.end(),
                     [&](const auto& item) { return item && item.Get() != besides; });
}

/// What he has broken, and what drums until it stands again.
template <class Fits>
static int OnTheirWayBack(Fits fits) {
  const auto alerts = LevelAlertManager::Instance();
  // Collected items count as returning only while a Restorer stands; without one the answer is 0
  // however many were collected.
  if (!alerts || !IsThere(WorldItemKind::Restorer)) return 0;
  using Link = std::shared_ptr<CollectedItemLink>;
  return std::ranges::count_if(alerts->collectedItems, [&](const Link& link) {
    // Links without a prefab are passed over. A prefab that is set must carry a WorldItem, since
    // it is dereferenced without a check.
    const auto& item = link->respawnPrefab;
    return item && fits(*item->GetComponent<WorldItem>());
  });
}

/// Nobody blames him for what machines do.
static bool IsHisDeed(const StunnableBody* broken) {
  // The benefit of the doubt goes against the player: no body, or one without a damage body,
  // counts as his deed. Only a damage body that denies being hit by him clears him.
  const auto body = broken ? broken->damageBody : nullptr;
  return !body || body->IsHitByPlayer();
}

// ---- All ---------------------------------------------------------------------------------------

DESCRIBE(RunModifierDefinition,
         FIELDS(titleText, descriptionText, rewardMultiplier, weight, minimumLevel, repeatable,
                completeAtLevelEnd, excludedDefinitions, captions),
         MUST_HAVE(descriptionText))

void RunModifierDefinition::Write(RunModifier& goal, const ContentRoller& /*choice*/) const {
  // Serves kinds that need no more than the picked item's name; without an item the texts are used
  // with nothing filled in.
  const std::string item = goal.pickedItem ? goal.pickedItem->DisplayName() : "";
  goal.title = item.empty() ? Title() : TitleFor(item);
  goal.description = item.empty() ? Description() : DescriptionFor(item);
}

// ---- In time -----------------------------------------------------------------------------------

DESCRIBE(TimeLimitDefinition)

static float TimeLeft() {
  // Needs a LevelManager with its levelChoice, so it works only inside a level. Write runs for a
  // choice handed to it and reads the limit from there instead.
  const LevelManager& level = *LevelManager::Instance();
  return level.levelChoice->timeLimit - level.levelTime;
}

void TimeLimitDefinition::Write(RunModifier& goal, const ContentRoller& choice) const {
  const std::string time = TextFormat::FormatMinutesSeconds(choice.timeLimit);
  goal.title = TitleFor(time);
  goal.description = DescriptionFor(time);
}

std::string TimeLimitDefinition::Progress(const RunModifier& /*goal*/) const {
  // Held at 0, so that the clock never shows a negative time.
  return TextFormat::FormatMinutesSeconds(std::max(TimeLeft(), 0.f));
}

void TimeLimitDefinition::OnTimePassed(RunModifier& goal) const {
  // Exactly 0 seconds left is a failure here and in Judge, so the two can't disagree at the limit.
  if (TimeLeft() <= 0) goal.Fail();
}

bool TimeLimitDefinition::Judge(const RunModifier& /*goal*/) const { return TimeLeft() > 0; }

// ---- Something is done, or left alone ----------------------------------------------------------

ENUM(FindKind::Kind, Key, Pickup, Weapon, Gadget, Trait)
ENUM(CounterEventDefinition::Outcome, Fails, Completes)
DESCRIBE(CounterEventDefinition, FIELDS(counterType, outcome))

void CounterEventDefinition::OnCounter(RunModifier& goal, int type) const {
  // One matching event decides it either way, and other counter types are ignored.
  if (type == counterType) goal.Settle(outcome == Completes);
}

// ---- One of the things on offer ----------------------------------------------------------------

DESCRIBE(ContactTargetDefinition, FIELDS(target))

static bool HasTaken(Ref<ContentDefinition> item) {
  const auto map = RunMapManager::Instance();
  return map && std::find(map->runEndItems.begin(), map->runEndItems.end(), item) !=
                    map->runEndItems.end();
}

bool ContactTargetDefinition::IsAvailableFor(const ContentRoller& choice) const {
  const auto& offered = choice.offeredItems;
  // A fixed target has to be among the offered items itself; without one, any offer will do.
  return target ? std::find(offered.begin(), offered.end(), target) != offered.end()
                : !offered.empty();
}

void ContactTargetDefinition::Pick(RunModifier& goal, const ContentRoller& choice) const {
  // A fixed target becomes a list of one, so both cases take the same path. PickItem rejects the
  // objective if the draw yields nothing.
  goal.PickItem(SharedHelpers::RandomElement(target ? std::vector{target} : choice.offeredItems));
}

void ContactTargetDefinition::OnCounter(RunModifier& goal, int /*type*/) const {
  // The counter's type doesn't matter: any counter event is just an occasion to look at the run's
  // items again.
  if (HasTaken(goal.pickedItem)) goal.Complete();
}

/// Whoever has it half in hand as he wins still takes it, and reads there that he has found it.
static bool IsTaking(Ref<ContentDefinition> item) {
  // Counts only once the level is over; before that, a half-used stand proves nothing, as he may
  // still let go.
  return LevelManager::IsLevelOver() &&
         std::ranges::any_of(LevelManager::Instance()->itemStands, [&](const auto& stand) {
           return stand && stand->GetShownItem() == item && stand->IsHalfUsed();
         });
}

bool ContactTargetDefinition::Judge(const RunModifier& goal) const {
  return HasTaken(goal.pickedItem) || IsTaking(goal.pickedItem);
}

// ---- So much damage ----------------------------------------------------------------------------

DESCRIBE(DamageTotalDefinition, FIELDS(completeOnTotal, failOverTotal, threshold, helpers))

bool DamageTotalDefinition::IsAvailableFor(const ContentRoller& choice) const {
  const RunRecord* run = SaveManager::CurrentRun();
  const auto isAtHand = [&](const Ref<ContentDefinition>& item) {
    return std::ranges::count(choice.offeredItems, item) > 0 || (run && run->HasEntryFor(item));
  };
  // Without helpers it suits any level. Otherwise one of them has to be on offer or already in the
  // current run, and without a run only the offer counts.
  return helpers.empty() || std::ranges::any_of(helpers, isAtHand);
}

/// Deep down a single hit takes more than the whole of a higher level may.
void DamageTotalDefinition::Pick(RunModifier& goal, const ContentRoller& choice) const {
  constexpr float kHits = 3;
  constexpr int kLife = 15;  // hit points that most have
  const float hit = ActorTuning::StrengthFor(choice.floorDefinition->skill);
  // With a hit of 2 this gives 2 * 3 = 6, with a hit of 8 it gives 24, cut to 15. The threshold is
  // the lower bound: 4 becomes 6 in the first case, while 20 stays 20 in both. Objectives that
  // don't fail over a total keep the plain threshold.
  const int spare = failOverTotal ? std::min(Mathf::RoundToInt(hit * kHits), kLife) : 0;
  goal.targetCount = std::max(threshold, spare);
}

void DamageTotalDefinition::Write(RunModifier& goal, const ContentRoller& /*choice*/) const {
  // targetCount is in hit points, while the texts take the scale in which health is shown.
  const int points = TextFormat::ShownHealth(static_cast<float>(goal.targetCount));
  goal.title = TitleFor(points);
  goal.description = DescriptionFor(points);
}

/// What he loses goes by the steps in which he reads his health, or the two would disagree. What he
/// wards off never reads as enough before it is.
std::string DamageTotalDefinition::Progress(const RunModifier& goal) const {
  // Warded-off damage is cut down to tenths: 9.97 of 10 goes on as 9.9 and isn't rounded up to the
  // goal.
  const float total = failOverTotal ? PlayerDamageHandler::SeenChange(goal.total)
                                    : std::floor(goal.total * 10) / 10;
  return Of(TextFormat::ShownHealth(total),
            TextFormat::ShownHealth(static_cast<float>(goal.targetCount)));
}

void DamageTotalDefinition::OnDamageTaken(RunModifier& goal, float amount) const {
  if (!failOverTotal) return;
  goal.total += amount;
  // RunModifier also passes damage on after the decision, so the total grows on but only a pending
  // objective may fail. Taking exactly targetCount is still allowed.
  if (goal.IsPending() && goal.total > static_cast<float>(goal.targetCount)) goal.Fail();
}

void DamageTotalDefinition::OnDamageAbsorbed(RunModifier& goal, float amount) const {
  if (!completeOnTotal) return;
  goal.total += amount;
  // Here reaching the target is enough, unlike damage taken, which has to exceed it.
  if (goal.total >= static_cast<float>(goal.targetCount)) goal.Complete();
}

// ---- Machines of one kind ----------------------------------------------------------------------

RECORD(NamedRewardFactor, name, factor)
ENUM(ActorTypeDefinition::Goal, Eliminate, Spare)
DESCRIBE(ActorTypeDefinition, FIELDS(mode, counted, countFraction, weapon, nameFactors))

static int BodiesLeft(const std::string& nameKey) {
  // Compares name keys, so every body that shares the key counts as the same kind. Entries that
  // are gone are skipped.
  const auto& bodies = LevelManager::Instance()->firstKindBodies;
  return std::count_if(bodies.begin(), bodies.end(),
                       [&](const auto& body) { return body && body->GetNameKey() == nameKey; });
}

bool ActorTypeDefinition::IsAvailableFor(const ContentRoller& /*choice*/) const {
  const RunRecord* run = SaveManager::CurrentRun();
  // A goal that asks for a weapon needs that weapon in the current run; without a run it is
  // unavailable.
  return !weapon || (run && run->HasEntryFor(weapon));
}

float ActorTypeDefinition::FactorOf(std::string_view name) const {
  const auto found = std::find_if(nameFactors.begin(), nameFactors.end(),
                                  [&](const auto& each) { return each.name == name; });
  // Names without an entry keep their reward, and of several entries with one name the first
  // counts.
  return found == nameFactors.end() ? 1 : found->factor;
}

/// Machines that have to be beaten in any case make no objective, but how it is done may.
void ActorTypeDefinition::Pick(RunModifier& goal, const ContentRoller& choice) const {
  std::vector<ActorTypeEntry> types = choice.content->actorTypes;
  std::erase_if(types, [&](const ActorTypeEntry& type) {
    // With a weapon set, those that must be beaten stay in the draw, because the weapon is then
    // the challenge.
    return !type.source || (!weapon && LiveActorRegistry::HasToBeBeaten(*type.source));
  });
  const ActorTypeEntry type = SharedHelpers::RandomElement(types);
  goal.pickedActorType = type;
  // No source means that nothing suitable was drawn. It has to be checked before the count and the
  // reward are worked out from the type.
  goal.rejected = !type.source;
  if (goal.rejected) return;
  // With a spawn count of 10 and a fraction of 0.5, half the spawns are 5, and the share of 2.5
  // rounds up to 3.
  if (IsCounted()) goal.targetCount = ShareOf(choice.spawnCounts[0] / 2, countFraction);
  // Has to happen in Pick, as the RunModifier rounds the reward to its step right afterwards.
  goal.reward *= FactorOf(type.bodyKey);
}

void ActorTypeDefinition::Write(RunModifier& goal, const ContentRoller& /*choice*/) const {
  const std::string name = goal.pickedActorType.Name();
  const std::string by = weapon ? weapon->DisplayName() : "";
  goal.title = TitleFor(name, goal.targetCount, by);
  goal.description = DescriptionFor(name, goal.targetCount, by);
}

std::string ActorTypeDefinition::Progress(const RunModifier& goal) const {
  // Counted goals show what is done against the target; the others show how many still stand,
  // worded for sparing or for hunting.
  return IsCounted() ? Of(goal.progress, goal.targetCount)
                     : Left(BodiesLeft(goal.pickedActorType.bodyKey), mode == Spare);
}

/// Whether all are gone that he had to beat, also those that burst beside him.
bool ActorTypeDefinition::IsHuntOver(const RunModifier& goal) const {
  // Looks at what is left instead of at kills, so it doesn't matter who or what destroyed the last
  // one.
  return mode == Eliminate && !IsCounted() && BodiesLeft(goal.pickedActorType.bodyKey) == 0;
}

/// Others have beaten too many of them, and no Horn calls any more.
bool ActorTypeDefinition::AreTooFewLeft(const RunModifier& goal) const {
  constexpr WorldItemKind kHorn = WorldItemKind::Spawner;
  // Waits for the first loss of this kind, or a level in which none has appeared yet would fail at
  // once. With a target of 5, 2 beaten and 2 left make 4, which fails unless a Spawner stands or
  // is on its way back.
  return goal.lastEventTime >= 0 &&
         goal.progress + BodiesLeft(goal.pickedActorType.bodyKey) < goal.targetCount &&
         !IsThere(kHorn) &&
         OnTheirWayBack([](const WorldItem& item) { return item.kind == kHorn; }) == 0;
}

void ActorTypeDefinition::OnTimePassed(RunModifier& goal) const {
  // IsHuntOver is false for counted goals, so at most one of these two lines can decide an
  // objective.
  if (IsHuntOver(goal)) goal.Complete();
  if (IsCounted() && AreTooFewLeft(goal)) goal.Fail();
}

void ActorTypeDefinition::OnRemoved(RunModifier& goal, const DormancySwitch& machine) const {
  if (machine.GetNameKey() != goal.pickedActorType.bodyKey) return;
  // Noted for each loss of the kind, whatever the weapon or the mode, since AreTooFewLeft relies
  // on it.
  goal.lastEventTime = Time::time;
  // Goals with a weapon are counted in OnRemovedBy, which is told of the same machine with its
  // source. Going on here would count it twice.
  if (weapon) return;
  if (mode == Spare) {
    // Only his own deed breaks the promise; a machine lost to others leaves it open.
    if (IsHisDeed(dynamic_cast<const StunnableBody*>(&machine))) goal.Fail();
    return;
  }
  if (counted && ++goal.progress >= goal.targetCount) goal.Complete();
}

/// Or of what it lets out, which is a weapon of its own.
static bool IsShotOf(const Ref<ContentDefinition>& weapon, const Ref<ContentDefinition>& shot) {
  // A weapon that splits also counts through its splitWeapon; otherwise only the very same
  // definition matches.
  const auto* whole = dynamic_cast<const WeaponItem*>(weapon.Get());
  return weapon == shot || (whole && whole->splits && whole->splitWeapon == shot);
}

void ActorTypeDefinition::OnRemovedBy(RunModifier& goal, const DormancySwitch& machine,
                                      Ref<ContentDefinition> by) const {
  // Goals without a weapon never get past this, since RunModifier calls it only with a source and
  // no source equals an empty weapon.
  if (!IsShotOf(weapon, by) || machine.GetNameKey() != goal.pickedActorType.bodyKey) return;
  if (++goal.progress >= goal.targetCount) goal.Complete();
}

bool ActorTypeDefinition::Judge(const RunModifier& goal) const {
  // A hunt that is over is met in any case; otherwise completeAtLevelEnd says whether lasting
  // until the verdict is enough, as it is for a promise to spare.
  return IsHuntOver(goal) || completeAtLevelEnd;
}

// ---- The level as a whole ----------------------------------------------------------------------

ENUM(LevelEventDefinition::Goal, LeaveNothing, NoAlert, UseKeys, FewKeys)
DESCRIBE(LevelEventDefinition, FIELDS(mode, count))

std::string LevelEventDefinition::Title() const { return TitleFor(count); }
std::string LevelEventDefinition::Description() const { return DescriptionFor(count); }

bool LevelEventDefinition::IsAvailableFor(const ContentRoller& choice) const {
  // Goals about keys need at least one Sealer among the level's entries; the other modes suit any
  // level.
  return !IsAboutKeys() ||
         std::any_of(choice.entries.begin(), choice.entries.end(),
                     [](const ContentEntry& entry) { return entry.kind == WorldItemKind::Sealer; });
}

std::string LevelEventDefinition::Progress(const RunModifier& goal) const {
  switch (mode) {
    case LeaveNothing:
      return Left(FindsLeft());
    case UseKeys:
      // A key has to be both found and used, so the smaller number shows: 3 found and 1 used reads
      // as 1.
      return Of(std::min(goal.progress, goal.secondProgress), count);
    case FewKeys:
      return Of(goal.progress, count);
    case NoAlert:
      break;
  }
  return {};
}

void LevelEventDefinition::OnItem(RunModifier& goal, const WorldItem& broken) const {
  // The broken item is left out, so the objective is met with the last find and not one event
  // later.
  if (mode == LeaveNothing && FindsLeft(&broken) == 0) goal.Complete();
  // The last Lock opens all that is still sealed, unless a Drum or a Double brings it back.
  using enum WorldItemKind;
  const bool decides = broken.kind == Sealer || broken.kind == Restorer;
  // All three searches leave out the broken thing itself, or the last Sealer would still be found
  // while it breaks.
  const auto isLeft = [&](WorldItemKind kind) { return IsThere(kind, &broken); };
  if (mode == UseKeys && decides && !isLeft(Sealer) && !isLeft(Restorer) && !isLeft(Substitute))
    goal.Fail();
}

void LevelEventDefinition::OnAlert(RunModifier& goal) const {
  if (mode == NoAlert) goal.Fail();
}

/// They have to be found here and used: `progress` counts the first, `secondProgress` the other.
void LevelEventDefinition::CheckKeys(RunModifier& goal) const {
  // Called after either number grows, because finding and using may come in any order. With a
  // count of 2, two found and one used is not enough yet.
  if (std::min(goal.progress, goal.secondProgress) >= count) goal.Complete();
}

void LevelEventDefinition::OnCounter(RunModifier& goal, int type) const {
  if (mode != UseKeys || type != FindKind::Key) return;
  ++goal.progress;
  CheckKeys(goal);
}

void LevelEventDefinition::OnKeyUsed(RunModifier& goal) const {
  // Keys are reported even after the decision, so the number may run on past `count`, but only a
  // pending objective fails. With a count of 2, the third key is the one that breaks it.
  if (mode == FewKeys && ++goal.progress > count && goal.IsPending()) goal.Fail();
  if (mode != UseKeys) return;
  ++goal.secondProgress;
  CheckKeys(goal);
}

bool LevelEventDefinition::Judge(const RunModifier& /*goal*/) const {
  return mode == LeaveNothing ? ItemsLeft().empty() : completeAtLevelEnd;
}

// ---- World items -------------------------------------------------------------------------------

RECORD(TypedRewardFactor, type, factor)
ENUM(ContentEntryDefinition::Goal, Clear, Spare, First)
DESCRIBE(ContentEntryDefinition,
         FIELDS(mode, counted, countFraction, comboMode, comboWindow, typeFactors))

static int ItemsLeft(const std::string& nameKey) {
  // The calls without an argument mean the shared list of the level; only this overload filters by
  // name key.
  return std::count_if(ItemsLeft().begin(), ItemsLeft().end(),
                       [&](const auto& item) { return item && item->nameKey == nameKey; });
}

std::string ContentEntryDefinition::Title() const {
  // The window goes into the texts as whole seconds, so 12.5 reads as 12.
  return TitleFor(static_cast<int>(comboWindow));
}
std::string ContentEntryDefinition::Description() const {
  return DescriptionFor(static_cast<int>(comboWindow));
}

float ContentEntryDefinition::EntryMultiplier(WorldItemKind type) const {
  const auto found = std::find_if(typeFactors.begin(), typeFactors.end(),
                                  [&](const auto& each) { return each.type == type; });
  // The factor of the type comes on top of the general multiplier, and types without an entry
  // count as 1.
  return Multiplier() * (found == typeFactors.end() ? 1 : found->factor);
}

void ContentEntryDefinition::Pick(RunModifier& goal, const ContentRoller& choice) const {
  // For counted goals this is how many have to stay whole: 9 entries with a fraction of 0.5 give
  // 4.5, so 5.
  if (counted) goal.targetCount = ShareOf(std::ssize(choice.entries), countFraction);
  if (!IsAboutOneKind()) return;

  std::vector<ContentEntry> entries = choice.entries;
  // Main things and BeamGuards are never the one that it is about. If nothing else is in the
  // level, the empty pick rejects the objective below.
  std::erase_if(entries, [](const ContentEntry& entry) {
    return entry.IsMainThing() || entry.kind == WorldItemKind::BeamGuard;
  });
  goal.pickedEntry = SharedHelpers::RandomElement(entries);
  goal.rejected = goal.pickedEntry.IsEmpty();
  if (!goal.rejected) goal.reward *= EntryMultiplier(goal.pickedEntry.kind);
}

void ContentEntryDefinition::Write(RunModifier& goal, const ContentRoller& /*choice*/) const {
  // A picked entry wins over the count; without either, the plain texts with the combo window are
  // used.
  if (goal.pickedEntry.source) {
    const std::string name = goal.pickedEntry.source->GetLocalizedName();
    goal.title = TitleFor(name);
    goal.description = DescriptionFor(name);
  } else {
    goal.title = counted ? TitleFor(goal.targetCount) : Title();
    goal.description = counted ? DescriptionFor(goal.targetCount) : Description();
  }
}

std::string ContentEntryDefinition::Progress(const RunModifier& goal) const {
  // `progress` holds those that others broke, which he isn't blamed for: 6 standing and 2 lost to
  // others read as 8.
  if (counted) return Left(FindsLeft() + goal.progress, true);
  if (mode == First) return {};  // one is enough, however many there are
  if (IsAboutOneKind()) {
    const std::string& key = goal.pickedEntry.nameKey;
    const auto isOne = [&](const WorldItem& item) { return item.nameKey == key; };
    // A hunt also has to deal with those on their way back, so they are added; for sparing only
    // the standing ones count.
    return mode == Spare ? Left(ItemsLeft(key), true)
                         : Left(ItemsLeft(key) + OnTheirWayBack(isOne));
  }
  // With a window of 5 and the last one broken 3 seconds ago, 2 seconds are left. Before the first
  // one and after the window there is nothing to show.
  const float left = comboWindow - (Time::time - goal.lastEventTime);  // for the second one
  if (goal.lastEventTime < 0 || left <= 0) return {};
  return TextFormat::FormatMinutesSeconds(std::ceil(left));
}

void ContentEntryDefinition::OnItem(RunModifier& goal, const WorldItem& broken) const {
  if (counted) {  // what others break is as good as whole
    // One lost to others is credited only if no other Restorer stands. With one standing it may
    // come back and would then count twice, as a standing find and as progress.
    if (!IsHisDeed(broken.containerSwitch.Get()))
      goal.progress += !IsThere(WorldItemKind::Restorer, &broken);
    return;
  }
  if (comboMode) {
    // Stores the new time while keeping the old one to compare, so each break also opens the next
    // window. With a window of 5, breaks at 10 and 14 seconds complete it, but at 10 and 15 they
    // don't.
    const float last = std::exchange(goal.lastEventTime, Time::time);
    if (last >= 0 && Time::time - last < comboWindow) goal.Complete();
    return;
  }
  const bool isPicked = broken.nameKey == goal.pickedEntry.nameKey;
  switch (mode) {
    case First:
      // The picked kind completes it whoever breaks it. Another kind fails it only if he broke
      // that himself; what others break is ignored.
      if (isPicked || IsHisDeed(broken.containerSwitch.Get())) goal.Settle(isPicked);
      return;
    case Spare:
      if (isPicked && IsHisDeed(broken.containerSwitch.Get())) goal.Fail();
      return;
    case Clear:
      return;  // the last one may also be a double that was taken in another thing's place
  }
}

bool ContentEntryDefinition::IsCleared(const RunModifier& goal) const {
  // Tells only whether none stands at the moment; whether one can still return is for the caller
  // to ask.
  return IsAboutOneKind() && mode == Clear && ItemsLeft(goal.pickedEntry.nameKey) == 0;
}

/// Whether there are enough to leave, or to break: two, or one soon after the last.
bool ContentEntryDefinition::AreEnoughLeft(const RunModifier& goal) const {
  // Those on their way back count too, so that it doesn't fail while the goal is still within
  // reach.
  const int left = FindsLeft() + OnTheirWayBack([](const WorldItem&) { return true; });
  if (counted) return left + goal.progress >= goal.targetCount;
  const bool isSecond = goal.lastEventTime >= 0 && Time::time - goal.lastEventTime < comboWindow;
  return left >= (isSecond ? 1 : 2);
}

void ContentEntryDefinition::OnTimePassed(RunModifier& goal) const {
  // While a Restorer stands, a cleared kind may return, so completion waits for that one to go as
  // well. Judge doesn't wait, as it is the final word.
  if (IsCleared(goal) && !IsThere(WorldItemKind::Restorer)) goal.Complete();
  // Fails counted and combo goals as soon as the level can't fulfil them any more, instead of
  // leaving them open to the end.
  if (!IsAboutOneKind() && !AreEnoughLeft(goal)) goal.Fail();
}

bool ContentEntryDefinition::Judge(const RunModifier& goal) const {
  // Only what stands now and what others broke counts here; things on their way back no longer
  // help.
  if (counted) return FindsLeft() + goal.progress >= goal.targetCount;
  return IsCleared(goal) || completeAtLevelEnd;
}

// ---- What one holds ----------------------------------------------------------------------------

DESCRIBE(HeldItemGoalDefinition, FIELDS(items))

static bool HoldsFirst(Ref<ContentDefinition> item) {
  const auto player = PlayerCharacter::Instance();
  // Looks at slot 0 alone, so the item in any other slot doesn't count, nor does anything while
  // there is no player.
  const auto hand = player ? player->GetEquipSlot(0) : nullptr;
  return hand && hand->heldItem == item;
}

bool HeldItemGoalDefinition::IsAvailableFor(const ContentRoller& /*choice*/) const {
  return !Candidates().empty();
}

std::vector<Ref<ContentDefinition>> HeldItemGoalDefinition::Candidates() const {
  std::vector<Ref<ContentDefinition>> held;
  const RunRecord* run = SaveManager::CurrentRun();
  // Without a run nothing is held, which makes the objective unavailable.
  if (!run) return held;
  auto candidates = items;
  // With no items named, the starting items of all content definitions are candidates. Doubles are
  // not removed, so an item that two of them start with can enter the result twice.
  if (candidates.empty())
    for (const auto& kit : ContentCatalog::GetAll())
      candidates.insert(candidates.end(), kit->startingItems.begin(), kit->startingItems.end());
  for (ContentDefinition& item : Alive(candidates))
    for (const ContentIdEntry& entry : run->loadout)
      if (entry.Place() == WeaponSlotKind::Weapon1 && entry.contentId == item.Id())
        held.push_back(&item);
  return held;
}

void HeldItemGoalDefinition::Pick(RunModifier& goal, const ContentRoller& /*choice*/) const {
  goal.PickItem(SharedHelpers::RandomElement(Candidates()));
}

std::string HeldItemGoalDefinition::Progress(const RunModifier& goal) const {
  // Silent while all is well; the text appears only as a warning that the item isn't in the first
  // slot.
  return HoldsFirst(goal.pickedItem) ? "" : Localizer::Translate("Not weapon 1", kObjectives);
}

void HeldItemGoalDefinition::OnZoneEntered(RunModifier& goal) const {
  // The slot is checked on entering a zone and again by Judge, so what he holds in between doesn't
  // matter.
  if (!HoldsFirst(goal.pickedItem)) goal.Fail();
}

bool HeldItemGoalDefinition::Judge(const RunModifier& goal) const {
  return HoldsFirst(goal.pickedItem);
}

}  // namespace halvorn
