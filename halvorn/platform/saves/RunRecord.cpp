#include "halvorn/platform/saves/RunRecord.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

RECORD(RunObjectiveEntry, name, seed)
RECORD(RunMapEntry, seed, levelId, itemIds, objectives)
RECORD(RunMapColumn, selectedIndex, entries)
RECORD(RunItemEntry, itemId, amount)
RECORD(KitReceipt, kit, items, itemsBefore, characterBefore)
RECORD(ContentIdEntry, contentId, detail)
RECORD(DiscoveryEntry, name, count, secondCount)
RECORD(RunStatistics::HealthSample, time, value)
RECORD(RunStatistics, eventTimes, healthSamples, damageTaken, timerRestarts, currencyGained,
       elapsed, lastAttacker, advice)
RECORD(RunRecord, floor, columns, visitedLevelIds, floorCaptionShown, extraFirstFloor,
       lowestDifficulty, seed, playTime, startYaw, definitionId, loadoutSaved, items, itemsBefore,
       loadout, kitReceipt, kitsBought, carriedValue, foundCurrency, statistics, runOver,
       segmentComplete, newestDiscovery)

/// Whose shot or blast it was, if he is gone by now; empty if nobody can tell.
static std::string NameOfTheFallen(const DamageInfo& damage) {
  if (const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get()))
    return Localizer::Translate(weapon->displayNameFallback, "Things");
  if (!damage.source) return {};
  if (const auto blast = damage.source->GetComponent<Explosion>()) return blast->OwnerName();
  return damage.source->GetComponent<AreaDamageActor>() ? Localizer::Translate("A ring of fire")
                                                        : "";
}

/// Parts of great machines hang beside their bodies. What burns in a room belongs to nobody there.
static Ref<StunnableBody> BodyOf(const Transform& part) {
  if (const auto body = part.GetComponentInParent<StunnableBody>()) return body;
  const auto root = part.Root();
  return root->GetComponentInChildren<EnemyBase>() ? root->GetComponentInChildren<StunnableBody>()
                                                   : nullptr;
}

/// What machines fire has their name.
static std::string AdviceOnShots(const ContentDefinition& weapon) {
  const auto roster = ItemRoster::Instance();
  if (!roster) return {};
  for (const auto* list : {&roster->actorListA, &roster->actorListB, &roster->actorListC})
    for (const ModuleIdentity& machine : Alive(*list))
      if (machine.BodyEntry() == weapon.displayNameFallback) return machine.GetDescription();
  return {};
}

static std::string AdviceOn(const DamageInfo& damage) {
  const auto body = damage.instigator ? BodyOf(*damage.instigator) : nullptr;
  if (body) return body->isPlayerBody ? "" : body->GetLocalizedDescription();
  if (const auto blast = damage.source ? damage.source->GetComponent<Explosion>() : nullptr)
    return blast->OwnerAdvice();
  const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get());
  return weapon ? AdviceOnShots(*weapon) : "";
}

static std::string NameOf(const DamageInfo& damage) {
  if (!damage.instigator) return Localizer::Translate("A fall");
  const auto body = BodyOf(*damage.instigator);
  if (!body) return NameOfTheFallen(damage);
  if (!body->isPlayerBody) return body->GetLocalizedName();
  if (const auto weapon = dynamic_cast<const ContentDefinition*>(damage.cause.Get()))
    return Format(Localizer::Translate("Your own {0}"), weapon->DisplayName());
  const bool isBlast = damage.source && damage.source->Root() != damage.instigator->Root();
  return Localizer::Translate(isBlast ? "Your own blast" : "A maw");
}

/// Whoever ends it with a last graze may be the least to learn about.
void RunStatistics::Remember(float amount) {
  constexpr float kLife = 10, kFarMore = 2;  // hit points; times as much
  for (Foe& foe : foes_) foe.taken *= std::exp(-amount / kLife);
  auto last = std::ranges::find(foes_, lastAttacker, &Foe::name);
  if (last == foes_.end()) last = foes_.insert(last, {lastAttacker, advice});
  last->taken += amount;
  const Foe& worst = *std::ranges::max_element(foes_, {}, &Foe::taken);
  if (worst.taken > kFarMore * last->taken && !worst.advice.empty())
    advice = Format(Localizer::Translate("{0} hurt you most. {1}"), worst.name, worst.advice);
}

float RunStatistics::AddAmount(const DamageInfo& damage) {
  if (const std::string who = NameOf(damage); !who.empty()) {
    lastAttacker = who;
    advice = AdviceOn(damage);
    Remember(damage.amount);
  }
  return damageTaken += damage.amount;
}

int RunRecord::IndexInSegment() const {
  const int beyond = floor - FirstSegmentLength();
  return beyond <= 0 ? floor - 1 : (beyond - 1) % 6;
}

int RunRecord::SegmentNumber() const {
  if (floor <= 0) return 0;
  const int beyond = floor - FirstSegmentLength();
  return beyond <= 0 ? 1 : 2 + (beyond - 1) / 6;
}

const RunMapEntry* RunRecord::CurrentEntry() const {
  if (columns.empty()) return nullptr;
  const auto& [selected, entries] = columns.back();
  const bool isThere = selected >= 0 && selected < static_cast<int>(entries.size());
  return isThere ? &entries[selected] : nullptr;
}

ContentIdEntry ContentIdEntry::In(WeaponSlotKind place, const std::string& contentId) {
  return {contentId, Text(static_cast<int>(place))};
}

WeaponSlotKind ContentIdEntry::Place() const {
  return static_cast<WeaponSlotKind>(std::atoi(detail.c_str()));
}

bool RunRecord::HasEntryFor(Ref<ContentDefinition> item) const {
  return item && std::ranges::count(items, item->Id(), &RunItemEntry::itemId);
}

float RunRecord::AmountLeft(std::string_view id) const {
  const auto entry = std::ranges::find(items, id, &RunItemEntry::itemId);
  return entry == items.end() ? -1 : entry->amount;
}

void RunRecord::AddOrUpdateEntry(Ref<ContentDefinition> item, float amount, bool add) {
  if (!item) return;
  if (amount <= 0 && item->IsConsumable()) return RemoveEntry(item);
  const std::string& id = item->Id();
  const auto entry = std::find_if(items.begin(), items.end(),
                                  [&](const RunItemEntry& entry) { return entry.itemId == id; });
  if (entry != items.end()) {
    entry->amount = add ? entry->amount + amount : amount;
    return;
  }
  Log::Info(Text("The run has a new item: ", id));
  items.push_back({id, amount});
}

void RunRecord::RemoveEntry(Ref<ContentDefinition> item) {
  if (!item) return Log::Error("There is no item to remove from the run");
  const std::string& id = item->Id();
  Log::Info(Text("The run has lost an item: ", id));
  std::erase_if(items, [&](const RunItemEntry& entry) { return entry.itemId == id; });
  if (!itemsBefore.empty()) return;  // if he leaves his level, he has it again, in its place
  for (ContentIdEntry& place : loadout)
    if (place.contentId == id) place = {};
}

void RunRecord::NewSeed() {
  Random::InitState(Random::ClockSeed());
  seed = Random::Range(1, 10000);
}

void RunRecord::BeginSegment() {
  segmentComplete = false;
  visitedLevelIds.clear();
  columns.clear();
}

void RunRecord::Clamp() {
  floor = std::max(floor, 1);
  // He would choose in the last column, whatever floor that is of.
  if (!segmentComplete && std::ssize(columns) > FloorInSegment()) columns.resize(FloorInSegment());
  for (auto& [selected, entries] : columns)
    if (selected >= std::ssize(entries)) selected = -1;
}

std::string RunRecord::DescribeForLog() const {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return Text("Floor ", floor, ", ", difficulty ? difficulty->name : "", ", ",
              TextFormat::FormatMinutesSeconds(playTime), ", items: ", items.size());
}

}  // namespace halvorn
