/*
 * Runs the level's alert and opens or seals ways as Sealers go and come. TriggerAlert sets two
 * game times, one for the end of the alert and one before which no other may start; Update calls
 * EndAlert once the first has passed, and CallOff merely moves that time into the past so that the
 * same path is taken. UpdateIndicatorFlags compares the items now in the level with those of its
 * last call and acts on the change. What ClearAlert opens is kept in unsealed_ until SealAgain
 * takes it back. The static questions at the end also answer when there is no manager.
 */
#include "halvorn/run/level/LevelAlertManager.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioSource.h"
#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/spawners/RandomPrefabSpawner.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(LevelAlertManager, FIELDS(alarmObject, alertPrefab, alertGradient))

namespace {

constexpr float kNoise = 300;       // metres; how far an alarm is heard
constexpr float kLockRadius = 200;  // metres

// Without a level the answer is false, the same as for a level that holds none.
bool HoldsItems(WorldItemKind kind) {
  const auto level = LevelManager::Instance();
  return level && !level->ItemsOf(kind).empty();
}

}  // namespace

/// Many a first level passes without an alarm; whoever hears his first one later is told then.
static void ExplainAlarm() {
  const auto tracker = FirstEncounterTracker::Instance();
  if (tracker && OverlayCaptionPanel::Instance() && RunMapManager::Instance() &&
      !PresentationSequencer::IsTeaching())
    tracker->ShowOnce(CaptionSettings::Instance()->introductionAlarm);
}

static bool IsExplained() {
  const auto captions = OverlayCaptionPanel::Instance();
  // The first test matters when nothing is shown: an empty sequence would otherwise equal an
  // introductionAlarm that isn't set, and count as explained.
  return captions && captions->sequence &&
         captions->sequence == CaptionSettings::Instance()->introductionAlarm;
}

bool LevelAlertManager::TriggerAlert(Vector3 position, Ref<GameObject> source) {
  // What follows uses the player and the level without a null check and relies on CanAct here.
  if (!LevelManager::CanAct() || CheatCommands::alertsDisabled || cooldownEndTime > Time::time)
    return false;
  const auto player = PlayerCharacter::Instance();
  if (player->outOfPlay || LiveActorRegistry::LastHasFallen()) return false;  // nobody hears it
  Log::Info(Text("Alert", source ? " by " + source->Name() : ""));
  const AlertSettings& settings = GameSettings::Level();
  // Both times count from the start of the alert. With a duration of 20 and a cooldown of 30, an
  // alert at 100 ends after 120 and the next can start at 130. With a cooldown shorter than the
  // duration, a second alert can start during the first and moves its end.
  cooldownEndTime = Time::time + settings.alertCooldown;
  alertEndTime = Time::time + settings.alertDuration;

  // Needs alertEndTime to be set already, since the condition asks HasAlertTime. It holds a Ref
  // and tests it first because the notice may outlast this object.
  ShowNotice(Localizer::Translate("Alarm! Ways are closing", kHudTexts), kNoticeTime,
             [self = Ref(this)] { return self && self->HasAlertTime() && !IsExplained(); });
  SoundLibrary::PlayLevelCue(gameObject);
  player->SpawnLinkedObject(kNoise);
  // The distance is taken from the player, not from the place where the alert was raised; only the
  // prefab below appears there.
  for (InteractableDevice& device : Alive(LevelManager::Instance()->devices))
    if (device.deviceType != InteractableDevice::Type::Wall &&
        Vector3::Distance(device.transform->Position(), player->transform->Position()) <
            kLockRadius)
      device.ShowLocked();
  if (alarmObject && AlarmVisualsEnabled()) alarmObject->SetActive(true);
  Instantiate(alertPrefab, position, Quaternion::Identity);
  for (const WorldItem& item : Alive(LevelManager::Instance()->ItemsOf(WorldItemKind::Spawner)))
    if (const auto spawner = item.GetComponentInChildren<RandomPrefabSpawner>())
      spawner->SpawnDefault();
  RunModifierDispatcher::ForwardAlert();
  ExplainAlarm();
  return true;
}

/// They notice whoever comes into a room made for them.
static void WakeGreatMachines() {
  const auto player = PlayerCharacter::Instance();
  const auto room = player ? player->GetCurrentRoom() : nullptr;
  if (!room || !room->hostsFixedItems) return;
  Scratch<std::vector<Ref<EnemyBase>>> enemies;
  *enemies = EnemyBase::LiveEnemies();  // one may call others
  // The search isn't limited to the player's room: any live great machine that passes the test is
  // announced.
  for (EnemyBase& enemy : Alive(*enemies)) {
    const auto item = enemy.identity;
    if (item && item->IsGreatMachine() && !item->HasLinkedObject() && !enemy.IsHalted())
      enemy.Announce();
  }
}

void LevelAlertManager::Update() {
  WakeGreatMachines();
  const auto player = PlayerCharacter::Instance();
  // Has to come before the check below, which then ends the alert in this same frame. In later
  // frames alertEndTime is 0 and CallOff does nothing.
  if (player && player->IsDead()) CallOff();  // its siren would go on below the page of results
  if (HasAlertTime() && alertEndTime < Time::time) EndAlert();
}

/// It dies away as softly as it came, also in the slow motion of a victory, unless the next alarm
/// needs it.
Routine LevelAlertManager::EndSiren() {
  constexpr float kTime = 1;  // second
  const auto siren = alarmObject->GetComponent<AudioSource>();
  const float loudness = siren ? siren->volume : 0;
  // The siren is tested on each turn, as it may be destroyed while the routine waits. Without an
  // AudioSource the loop is skipped and the object goes off at once.
  for (TweenClock clock(kTime, true, Easing::Linear); siren && clock.IsRunning(); clock.Advance()) {
    siren->volume = loudness * (1 - clock.Progress());
    co_await NextFrame();
    // A new alert has begun during the wait and uses the same object, so it must stay active.
    if (HasAlertTime()) co_return;
  }
  alarmObject->SetActive(false);
}

void LevelAlertManager::EndAlert() {
  // Comes before the routine starts, for EndSiren gives up as soon as it sees an alert time.
  alertEndTime = 0;
  if (const auto captions = OverlayCaptionPanel::Instance())
    captions->Withdraw(CaptionSettings::Instance()->introductionAlarm);
  if (alarmObject) StartCoroutine(EndSiren());
  const auto level = LevelManager::Instance();
  if (!level) return;
  // No radius here: the player has moved since, so whatever is still locked is released, wherever
  // it lies.
  for (InteractableDevice& device : Alive(level->devices)) {
    if (!device.IsLocked() || device.deviceType == InteractableDevice::Type::Wall) continue;
    // A sealed way goes back to being sealed; the end of an alert must not open it.
    device.IsSpent() ? device.ShowSpent() : device.ShowNormal();
  }
}

void LevelAlertManager::ClearAlert() {
  // Callers needn't check for Sealers themselves: while one is left, nothing happens. The alert
  // and its times aren't touched here.
  if (!LevelManager::CanAct() || HoldsItems(WorldItemKind::Sealer)) return;
  std::vector<Ref<InteractableDevice>> unsealed;
  for (InteractableDevice& device : Alive(LevelManager::Instance()->devices)) {
    if (device.deviceType == InteractableDevice::Type::Wall || !device.IsSpent()) continue;
    // The lock is passed on, since an alert may be under way while the seal goes.
    device.ShowNormal(device.IsLocked());
    unsealed.push_back(&device);
  }
  // Replaces the former list instead of adding to it.
  if (const auto alerts = Instance()) alerts->unsealed_ = std::move(unsealed);
}

/// The ways from the player's room to the nearest that can be entered without a key. There are none
/// if he is in one, or outside.
static std::vector<Ref<InteractableDevice>> FindWayBack() {
  struct Step {
    Ref<Room> room;
    std::vector<Ref<InteractableDevice>> way;
  };
  // A breadth-first search: steps is both the queue and the record of rooms already seen, so the
  // first hit has the fewest devices on its way.
  std::vector<Step> steps{{PlayerCharacter::Instance()->GetCurrentRoom(), {}}};
  for (std::size_t i = 0; i < steps.size(); ++i) {
    // A copy, because follow appends to steps, which may move its elements and leave a reference
    // dangling.
    const Step at = steps[i];
    // An empty room stands for the outside. If the start is already outside or in a reached room,
    // the way returned is empty.
    if (!at.room || !at.room->unreached) return at.way;
    const auto follow = [&](const Ref<InteractableDevice>& device, const Ref<Room>& next) {
      if (!device || device->IsSpent() ||
          std::ranges::any_of(steps, [&](const Step& step) { return step.room == next; }))
        return;
      steps.push_back({next, at.way});
      steps.back().way.push_back(device);
    };
    // Doors come before passages. From unreached room A, passage p leads to unreached B, which has
    // a door d outside and a passage q to reached C: the outside is queued before C, and the
    // result is p, d.
    for (const auto& door : at.room->doors) follow(door, nullptr);
    for (const auto& passage : at.room->connections)
      if (passage && passage->deviceType == InteractableDevice::Type::Passage)
        for (const auto& next : passage->rooms) follow(passage, next);
  }
  return {};
}

/// A Sealer is back. The player is shut in nowhere.
void LevelAlertManager::SealAgain() {
  // The way must be found before anything is sealed again, since the search doesn't pass spent
  // devices. Emptying unsealed_ means that a device spared below is no longer remembered.
  const auto wayBack = FindWayBack(), opened = std::exchange(unsealed_, {});
  bool isAny = false;
  for (InteractableDevice& device : Alive(opened)) {
    if (std::ranges::count(wayBack, Ref(&device))) continue;
    device.ShowSpent();
    isAny = true;
  }
  if (isAny) ShowNotice(Localizer::Translate("Ways are sealed again", kHudTexts));
}

void LevelAlertManager::UpdateIndicatorFlags() {
  hasKindFourItems = HoldsItems(WorldItemKind::Sedative);
  // The exchange stores the new state and yields the old one, so that the lines below act only on
  // a change and not on each call.
  const bool hadBlind = std::exchange(hasKindEightItems, HoldsItems(WorldItemKind::Blind));
  hasKindThreeItems = HoldsItems(WorldItemKind::Tethers);
  const bool hadSealers = std::exchange(hasSealers_, HoldsItems(WorldItemKind::Sealer));
  if (hadSealers && !hasSealers_ && LevelManager::CanAct()) {
    ClearAlert();
    ShowNotice(Localizer::Translate("All sealed ways are open", kHudTexts));
  }
  if (!hadSealers && hasSealers_ && LevelManager::CanAct()) SealAgain();
  // Raised after the flag is stored, because listeners ask IsSuppressed, which reads it.
  if (hadBlind != hasKindEightItems) IndicatorChanged.Raise();
  if (hasKindThreeItems) CallOff();
}

void LevelAlertManager::CallOff() {
  // Setting 0 would mean that there is no alert: Update would then skip EndAlert, and the siren
  // and locks would stay.
  if (HasAlertTime()) alertEndTime = Time::time - 0.01f;  // else one would be seen to end
}

Ref<WorldItem> LevelAlertManager::SpawnFromRecord(const CollectedItemLink& link, bool quiet) {
  const auto item = link.Respawn();
  if (const auto alerts = Instance())
    std::erase_if(alerts->collectedItems, [&](const auto& it) { return it.get() == &link; });
  if (!item || quiet) return item;
  ShowNotice(Format(Localizer::Translate("{0} is back", kHudTexts), item->GetLocalizedName()));
  SoundEventManager::PostEvent(item->takenSound);
  return item;
}

// ---- What others ask ---------------------------------------------------------------------------

bool LevelAlertManager::IsSuppressed() const {
  // Blind items count only here; IsPlayerSafe doesn't look at them, so the two answers can differ.
  return hasKindEightItems || LevelManager::IsLevelOver();
}

bool LevelAlertManager::IsPlayerSafe() {
  const auto player = PlayerCharacter::Instance();
  return CheatCommands::playerUnnoticed || (Instance() && Instance()->playerSafe) ||
         (player && (player->outOfPlay || player->isProtected)) || LevelManager::IsLevelOver();
}

bool LevelAlertManager::IsGameplayHalted() {
  const auto player = PlayerCharacter::Instance();
  return CheatCommands::haltGameplay || (player && player->outOfPlay) || !LevelManager::CanAct();
}

// Decides only on alarmObject; TriggerAlert locks devices and starts spawners whatever the answer.
bool LevelAlertManager::AlarmVisualsEnabled() {
  const auto level = LevelManager::Instance();
  if (!GameSettings::Level().alertShowsIndicator || !level || !level->levelChoice) return false;
  const auto& content = level->levelChoice->content;  // none in a preview
  return !content || !content->noAlarm;
}

bool LevelAlertManager::ModulesPlaced() {
  const auto level = LevelManager::Instance();
  // Stages are compared by order, so later ones count as placed too, and a new enumerator has to
  // be put in at the right point.
  return level && level->stage >= LevelManager::Stage::Placed && !level->IsLevelOver();
}

}  // namespace halvorn
