#include "halvorn/run/objectives/RunModifier.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/objectives/ObjectiveTexts.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/maths/MathHelpers.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

using Content = ContentEntryDefinition;
using Actors = ActorTypeDefinition;
using Level = LevelEventDefinition;

template <class Kind>
const Kind* RunModifier::As() const {
  return dynamic_cast<const Kind*>(definition.Get());
}

// ---- What it is about --------------------------------------------------------------------------

RunModifier::RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition)
    : definition(definition), reward(choice.BaseReward() * definition->Multiplier()) {
  rejected = !definition->IsAvailableFor(choice);
  if (!rejected) Pick(choice);
  if (rejected) return;
  ObjectiveTexts::Write(*this, choice);
  RoundReward(choice);
}

void RunModifier::Pick(const ContentRoller& choice) {
  if (const auto* content = As<Content>()) return PickEntry(*content, choice);
  if (const auto* actors = As<Actors>()) return PickActorType(*actors, choice);
  if (const auto* held = As<HeldItemGoalDefinition>()) return PickItem(held->Candidates());
  if (const auto* offered = As<ContactTargetDefinition>())
    PickItem(offered->target ? std::vector{offered->target} : choice.offeredItems);
}

static int ShareOf(int all, float share) {
  return std::max(static_cast<int>(std::ceil(static_cast<float>(all) * share)), 1);
}

void RunModifier::PickEntry(const Content& about, const ContentRoller& choice) {
  if (about.counted) targetCount = ShareOf(std::ssize(choice.entries), about.countFraction);
  if (!about.IsAboutOneKind()) return;

  std::vector<ContentEntry> entries = choice.entries;
  std::erase_if(entries, [](const ContentEntry& entry) {
    return entry.IsKindZeroOrThirteen() || entry.kind == WorldItemKind::BeamGuard;
  });
  pickedEntry = SharedHelpers::RandomElement(entries);
  rejected = pickedEntry.IsEmpty();
  if (!rejected) reward *= about.EntryMultiplier(pickedEntry.kind) / about.Multiplier();
}

/// Machines that have to be beaten in any case make no objective, but how it is done may.
void RunModifier::PickActorType(const Actors& about, const ContentRoller& choice) {
  std::vector<ActorTypeEntry> types = choice.content->actorTypes;
  std::erase_if(types, [&](const ActorTypeEntry& type) {
    return !type.source || (!about.weapon && type.source->GetComponent<LiveActorRegistry>());
  });
  pickedActorType = SharedHelpers::RandomElement(types);
  rejected = !pickedActorType.source;
  if (rejected) return;
  if (about.counted) targetCount = ShareOf(choice.spawnCounts[0] / 2, about.countFraction);
  reward *= about.FactorOf(pickedActorType.bodyKey);
}

void RunModifier::PickItem(const std::vector<Ref<ContentDefinition>>& items) {
  pickedItem = SharedHelpers::RandomElement(items);
  rejected = !pickedItem;
}

void RunModifier::RoundReward(const ContentRoller& choice) {
  reward = MathHelpers::RoundToStep(reward, ContentRollSettings::Instance()->rewardStep);
  const float spread = choice.floorDefinition->rewardSpread;
  reward += Mathf::Round((Random::value() - 0.5f) * 2 * spread);
}

// ---- How far it is -----------------------------------------------------------------------------

static int BodiesLeft(const std::string& nameKey) {
  const auto& bodies = LevelManager::Instance()->firstKindBodies;
  return std::count_if(bodies.begin(), bodies.end(),
                       [&](const auto& body) { return body && body->nameKey == nameKey; });
}

static int ItemsLeft(const std::string& nameKey, const WorldItem* except = nullptr) {
  const auto& items = LevelManager::Instance()->worldItems;
  return std::count_if(items.begin(), items.end(), [&](const auto& item) {
    return item && item.Get() != except && item->nameKey == nameKey;
  });
}

/// Its double is taken in its place, or something will rebuild it.
static bool MayReturn(const WorldItem& item) {
  const auto isThereAnother = [&](WorldItemKind kind) {
    const auto& items = LevelManager::Instance()->ItemsOf(kind);
    return std::any_of(items.begin(), items.end(),
                       [&](const auto& other) { return other && other.Get() != &item; });
  };
  return isThereAnother(WorldItemKind::Restorer) ||
         (item.kind != WorldItemKind::Substitute && isThereAnother(WorldItemKind::Substitute));
}

static int OthersLeft(const WorldItem& item) {
  const auto& items = LevelManager::Instance()->worldItems;
  return std::count_if(items.begin(), items.end(),
                       [&](const auto& other) { return other && other.Get() != &item; });
}

static bool HoldsFirst(Ref<ContentDefinition> item) {
  const auto player = PlayerCharacter::Instance();
  const auto hand = player ? player->GetEquipSlot(0) : nullptr;
  return hand && hand->heldItem == item;
}

static bool HasTaken(Ref<ContentDefinition> item) {
  const auto map = RunMapManager::Instance();
  return map && std::find(map->runEndItems.begin(), map->runEndItems.end(), item) !=
                    map->runEndItems.end();
}

std::string RunModifier::ProgressText() const {
  const auto level = LevelManager::Instance();
  if (!IsPending() || !level) return {};
  const auto of = [](int count, int all) { return Text(count, " / ", all); };
  const auto left = [](std::size_t count) {
    return Format(Localizer::Translate("{0} left", "Objectives"), count);
  };
  if (As<TimeLimitDefinition>())
    return TextFormat::FormatMinutesSeconds(
        std::max(level->levelChoice->timeLimit - level->levelTime, 0.f));
  if (const auto* damage = As<DamageTotalDefinition>())
    return of(TextFormat::ShownHealth(total),
              TextFormat::ShownHealth(static_cast<float>(damage->threshold)));
  if (const auto* actors = As<Actors>())
    return actors->counted ? of(progress, targetCount) : left(BodiesLeft(pickedActorType.bodyKey));
  if (const auto* content = As<Content>()) {
    if (content->counted) return left(level->worldItems.size());
    return content->IsAboutOneKind() ? left(ItemsLeft(pickedEntry.nameKey)) : "";
  }
  if (As<HeldItemGoalDefinition>() && !HoldsFirst(pickedItem))
    return Localizer::Translate("Put away", "Objectives");
  const auto* event = As<Level>();
  if (!event || event->mode == Level::NoAlert) return {};
  if (event->mode == Level::LeaveNothing) return left(level->worldItems.size());
  return of(event->mode == Level::UseKeys ? std::min(progress, secondProgress) : progress,
            event->count);
}

void RunModifier::Complete() {
  completed = true;
  if (GameSettings::Debug().logRunModifiers) Log::Info(definition->Name() + " is met");
}

void RunModifier::Fail() {
  failed = true;
  if (GameSettings::Debug().logRunModifiers) Log::Info(definition->Name() + " is failed");
}

// ---- What happens ------------------------------------------------------------------------------

void RunModifier::OnZoneEntered() {
  if (IsPending() && As<HeldItemGoalDefinition>() && !HoldsFirst(pickedItem)) Fail();
}

void RunModifier::OnHit(const DormancySwitch& target, Ref<ContentDefinition> source) {
  if (!source) return OnActorRemoved(target);
  const auto* actors = As<Actors>();
  if (!IsPending() || !actors || actors->weapon != source) return;
  if (target.nameKey == pickedActorType.bodyKey && ++progress >= targetCount) Complete();
}

void RunModifier::OnActorRemoved(const DormancySwitch& target) {
  const auto* actors = As<Actors>();
  if (!IsPending() || !actors || actors->weapon) return;
  if (target.nameKey != pickedActorType.bodyKey) return;
  if (actors->mode == Actors::Spare) return Fail();
  if (actors->counted ? ++progress >= targetCount : BodiesLeft(target.nameKey) == 0) Complete();
}

void RunModifier::OnWorldObjectReported(const WorldItem& item) {
  if (!IsPending()) return;
  const auto* event = As<Level>();
  if (event && event->mode == Level::LeaveNothing && OthersLeft(item) == 0) return Complete();
  const auto* content = As<Content>();
  if (!content) return;
  if (content->counted) {
    if (!MayReturn(item) && OthersLeft(item) < targetCount) Fail();
    return;
  }
  if (content->comboMode) {
    const float last = std::exchange(lastEventTime, Time::time);
    if (last >= 0 && Time::time - last < content->comboWindow) Complete();
    return;
  }
  const bool isPicked = item.nameKey == pickedEntry.nameKey;
  if (content->mode == Content::First) return Settle(isPicked);
  if (content->mode == Content::Spare && isPicked) return Fail();
  if (content->mode == Content::Clear && !MayReturn(item) &&
      ItemsLeft(pickedEntry.nameKey, &item) == 0)
    Complete();
}

void RunModifier::AddDamageTaken(const DamageInfo& damage) {
  const auto* limit = As<DamageTotalDefinition>();
  if (!limit || !limit->failOverTotal) return;
  total += damage.amount;
  if (IsPending() && total > static_cast<float>(limit->threshold)) Fail();
}

void RunModifier::AddDamageAbsorbed(float amount) {
  const auto* goal = As<DamageTotalDefinition>();
  if (!IsPending() || !goal || !goal->completeOnTotal) return;
  total += amount;
  if (total >= static_cast<float>(goal->threshold)) Complete();
}

void RunModifier::OnAlert() {
  const auto* event = As<Level>();
  if (IsPending() && event && event->mode == Level::NoAlert) Fail();
}

void RunModifier::OnKeyUsed() {
  const auto* event = As<Level>();
  if (!event) return;
  if (event->mode == Level::UseKeys) CountKey(secondProgress);
  if (event->mode == Level::FewKeys && ++progress > event->count) Fail();
}

void RunModifier::CountKey(int& counter) {
  ++counter;
  if (std::min(progress, secondProgress) >= As<Level>()->count) Complete();
}

void RunModifier::OnCounter(int type) {
  if (!IsPending()) return;
  constexpr int kKeyTaken = 0;
  if (const auto* event = As<Level>(); event && event->mode == Level::UseKeys && type == kKeyTaken)
    CountKey(progress);
  if (const auto* counter = As<CounterEventDefinition>(); counter && counter->counterType == type)
    Settle(counter->outcome == CounterEventDefinition::Completes);
  if (As<ContactTargetDefinition>() && HasTaken(pickedItem)) Complete();
}

void RunModifier::OnTimePassed() {
  const LevelManager& level = *LevelManager::Instance();
  if (IsPending() && As<TimeLimitDefinition>() && level.levelTime >= level.levelChoice->timeLimit)
    Fail();
}

void RunModifier::EvaluateAtLevelEnd() {
  if (!IsPending()) return;
  const LevelManager& level = *LevelManager::Instance();
  const auto* actors = As<Actors>();
  const auto* content = As<Content>();
  const auto* event = As<Level>();
  if (As<TimeLimitDefinition>()) return Settle(level.levelTime < level.levelChoice->timeLimit);
  if (actors && actors->mode == Actors::Eliminate && !actors->counted)
    return Settle(BodiesLeft(pickedActorType.bodyKey) == 0);
  if (content && content->counted) return Settle(std::ssize(level.worldItems) >= targetCount);
  if (content && content->IsAboutOneKind() && content->mode == Content::Clear)
    return Settle(ItemsLeft(pickedEntry.nameKey) == 0);
  if (As<HeldItemGoalDefinition>()) return Settle(HoldsFirst(pickedItem));
  if (As<ContactTargetDefinition>()) return Settle(HasTaken(pickedItem));
  if (event && event->mode == Level::LeaveNothing) return Settle(level.worldItems.empty());
  Settle(definition->completeAtLevelEnd);
}

}  // namespace halvorn
