/*
 * Carries out commands that bend a running game for testing: they hide parts of the interface,
 * edit the current run, and spawn or move things. Most setters store their switch first and then
 * tell those who show it, by an event or by a call to a singleton that may be absent. The commands
 * for floor and choice edit the record of the run and load the game scene anew if the player has
 * not set out yet. ShowSoundEvent fills a list that OnGUI draws and clears.
 */
#include "halvorn/platform/CheatCommands.h"

#include <stdexcept>

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Gui.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/HudRootHolder.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/level/rooms/DoorwayMarkerSpawner.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/FrontEndSettings.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/ScreenLayoutUtility.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/space/SpatialGridRegistry.h"
#include "halvorn/world/zones/PlayerStateZone.h"

namespace halvorn {

DESCRIBE(CheatCommands,
         STATICS(haltGameplay, infiniteAmmo, playerUnnoticed, alertsDisabled, bodiesFrozen,
                 stunBehaviourSwitchDisabled, difficultyOverride, weaponValueFactor,
                 modifierAmountFactor, rewardFactor, promptFillFactor, meshCombiningDisabled,
                 roomCullingDisabled, trackedObjectRefreshDisabled, rollHiddenContent,
                 startChoiceValue, maxChoiceSize, contentRollFactor, spawnThresholdFactor,
                 litPropFactor, overlaysDisabled, captionsIgnoreVoice, captionSpeedFactor,
                 soundEventDebug, hudPanelHidden, loadingLabelHidden, menuButtonAShown),
         CALLS(PresentationMode, SetUiHidden, SetHudHidden, SetHudRootShown, SetShowPlayerName,
               SetLoaderOverlayShown, SetMenuButtonBShown, SetPostProcessingOff,
               SetVolumetricLightingOff, SetAllContentPooled, Quit, StartNewRun, ContinueRun,
               SetFloor, SetFloorChoice, ClearFloorChoice, SetRunCounter, ClearRunLink,
               SetZeroGravityMode, SetSeenFromOutside, Spawn, SpawnModuleA, SpawnModuleB,
               EnterLevelAtNearestNode, ShowModuleLabels, ShowDoorways))

void CheatCommands::Awake() {
  SingletonBehaviour::Awake();
  menuButtonBShown = FrontEndSettings::Instance()->menuButtonBDefault;
  hudRootShown = FrontEndSettings::Instance()->hudRootDefault;
}

// SetHudRootShown passes over a missing holder in silence, so the default is applied here and not
// in Awake, when others may not be ready yet.
void CheatCommands::Start() { SetHudRootShown(hudRootShown); }

// Only switches things off; nothing here restores them together, so each has to be taken back by
// itself.
void CheatCommands::PresentationMode() {
  SetUiHidden(true);
  SetShowPlayerName(false);
  overlaysDisabled = true;
  hudPanelHidden = true;
  loadingLabelHidden = true;
}

void CheatCommands::SetUiHidden(bool hidden) {
  // Stored before the event, so that a listener who reads it gets the new value.
  uiHidden = hidden;
  UiHiddenChanged.Raise();
}

void CheatCommands::SetHudHidden(bool hidden) {
  // The calls on the HUD and the player below don't get the value as an argument, so it has to be
  // set before them.
  hudHidden = hidden;
  hidden ? MainMenuController::HideRootCanvas() : MainMenuController::ShowRootCanvas();
  if (const auto hud = HudManager::Instance()) hud->ShowHud(0.15f);
  if (const auto player = PlayerCharacter::Instance()) player->RefreshCrosshairHidden();
}

void CheatCommands::SetHudRootShown(bool shown) {
  hudRootShown = shown;
  if (const auto captions = OverlayCaptionPanel::Instance(); captions && !shown)
    captions->ResetPanels();  // or the game would wait for what is told there
  if (const auto holder = HudRootHolder::Instance()) holder->root->SetActive(shown);
}

void CheatCommands::SetShowPlayerName(bool shown) {
  FrontEndSettings::Instance()->showPlayerName = shown;
  if (const auto hud = HudManager::Instance()) hud->ShowPlayerName();
}

void CheatCommands::SetLoaderOverlayShown(bool shown) {
  const auto loader = SceneLoader::Instance();
  if (loader && loader->consoleOverlay) loader->consoleOverlay->SetActive(shown);
}

void CheatCommands::SetMenuButtonBShown(bool shown) {
  menuButtonBShown = shown;
  MenuButtonBChanged.Raise();
  if (const auto menu = MainMenuController::Instance()) menu->RefreshButtons();
}

void CheatCommands::SetPostProcessingOff(bool off) {
  postProcessingOff = off;
  // Raises the event of applied options, so that its listeners run again with the new switch.
  GameOptions::OptionsApplied.Raise();
}

void CheatCommands::SetVolumetricLightingOff(bool off) {
  volumetricLightingOff = off;
  GameOptions::OptionsApplied.Raise();
}

void CheatCommands::SetAllContentPooled(bool pooled) {
  allContentPooled = pooled;
  // Pools that exist already are built again under the new flag; without a manager only the flag
  // is kept.
  if (const auto pools = ItemPoolManager::Instance()) pools->RebuildPools();
}

void CheatCommands::Quit() { Application::Quit(); }

// Throws where there is no run, so that the commands can work with a reference. They call it
// before they change anything, so a failed command leaves no trace.
static RunRecord& Run() {
  if (RunRecord* run = SaveManager::CurrentRun()) return *run;
  throw std::runtime_error("There is no run");
}

static RunMapColumn& Choice() {
  if (RunMapColumn* column = Run().CurrentFloorChoice()) return *column;
  throw std::runtime_error("This floor has no choice yet");
}

static void BeginAtBase() {
  // Without a map manager nothing is loaded, and the change stays in the record alone.
  if (!RunMapManager::Instance()) return;
  if (const auto loader = SceneLoader::Instance())
    loader->LoadScene(MainMenuController::GameScene, true);
  else
    SceneManager::LoadScene(MainMenuController::GameScene);
}

/// The board that he stands before, or the level that waits for him, shows what was to choose.
static void ChooseAnew() {
  const auto lift = RunFlowController::Instance();
  const auto level = LevelManager::Instance();
  // The level has begun, its clock stands still and it isn't over, so loading anew costs no play.
  // While the clock runs, nothing is loaded.
  const bool waits = level && level->HasBegun() && !level->timeRunning && !level->IsLevelOver();
  if (waits || (lift && lift->IsActive())) BeginAtBase();
}

void CheatCommands::StartNewRun() {
  // The new run has to exist before the scene loads, or the scene would begin with the old one.
  SaveManager::Instance()->StartNewRun();
  BeginAtBase();
}

void CheatCommands::ContinueRun() {
  // An introduction that still plays is ended first. No scene is loaded here; only the buttons of
  // the menu are refreshed.
  if (const auto introduction = PresentationSequencer::Instance()) introduction->End();
  SaveManager::ContinueRun();
  if (const auto menu = MainMenuController::Instance()) menu->RefreshButtons();
}

void CheatCommands::SetFloor(int floor) {
  if (floor <= 0) return Log::Error("Floors count from 1");
  RunRecord& run = Run();
  // Taken before the floor changes, to tell below whether the new floor lies in another segment.
  // Only then does a segment begin.
  const int segment = run.SegmentNumber();
  run.floor = floor;
  run.floorCaptionShown = false;
  if (run.SegmentNumber() != segment) run.BeginSegment();
  const auto kept = static_cast<std::size_t>(run.IndexInSegment());  // this floor is chosen anew
  // If the floor has index 2 in its segment, columns 0 and 1 stay, and 2 and all later ones go. A
  // shorter list is not filled up.
  if (run.columns.size() > kept) run.columns.resize(kept);
  // The map is built after the cut, so that it starts from the shortened columns; the board is
  // placed after that.
  if (const auto map = RunMapManager::Instance()) map->BuildRunMap();
  if (const auto board = RunResultsPresenter::Instance()) board->PlaceForMode();
  ChooseAnew();
  SharedHelpers::LogAnswer(Text("This is floor ", floor));
}

void CheatCommands::SetFloorChoice(int choice) {
  // Checked here because -1, which ClearFloorChoice writes, stands for no choice and is not to be
  // set by this command.
  if (choice < 0 || choice > 3) return Log::Error("Choices are 0 to 3");
  Choice().selectedIndex = choice;
  ChooseAnew();
  SharedHelpers::LogAnswer(Text("The choice is ", choice));
}

void CheatCommands::ClearFloorChoice() {
  Choice().selectedIndex = -1;
  ChooseAnew();
}

void CheatCommands::SetRunCounter(int value) {
  // Changes the record only. Nothing is loaded or built anew, so what came from the old seed
  // stays.
  Run().seed = value;
  SharedHelpers::LogAnswer(Text("The seed is ", value));
}

void CheatCommands::ClearRunLink() { Run().definitionId.clear(); }

void CheatCommands::SetZeroGravityMode(bool on) {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  // Comes before ApplyToPlayer: the other way round, the default would replace the state that the
  // tool sets.
  player.SetRigState(on ? PlayerState::kFloating : PlayerState::kDefault);
  const auto tool = player.toolHolder ? player.toolHolder->HeldTool() : nullptr;
  if (!on && tool && player.runMode) tool->ApplyToPlayer();  // it may have a state of its own
  zeroGravity = on;
  SharedHelpers::LogBool("Floating", on);
}

void CheatCommands::SetSeenFromOutside(bool on) {
  const auto player = PlayerCharacter::Instance();
  player->hub->FirstPersonView.Set(!on);
  player->overlayCamera->SetEnabled(!on);  // what he holds hangs before the eye
}

void CheatCommands::ShowDoorways() {
  const auto room = PlayerCharacter::Instance()->GetCurrentRoom();
  if (!room) return Log::Error("He is in no room");
  auto marker = room->GetComponent<DoorwayMarkerSpawner>();
  // Added only if the room has none, so that a second call uses the same spawner again.
  if (!marker) marker = room->gameObject->AddComponent<DoorwayMarkerSpawner>();
  marker->spawnRequested = true;
}

/// What can be pushed has its middle where it stands, and would fall through the floor of a room.
static void LiftOutOfFloor(GameObject& thing) {
  const auto body = thing.GetComponent<Rigidbody>();
  const auto shape = thing.GetComponent<Collider>();
  // Leaves kinematic things and those without a body or a collider where they are.
  if (!body || body->IsKinematic() || !shape) return;
  // How far the shape reaches below its own position. With the position at 0 and the lowest point
  // at -0.5 it is lifted by 0.5; a thing that has its origin at its foot gives 0 and stays.
  const float depth = thing.transform->Position().y - shape->WorldBounds().Min().y;
  if (depth > 0) thing.transform->Translate(Vector3::Up * depth, true);
}

void CheatCommands::Spawn(const std::string& prefab) {
  const auto found = Resources::Load<GameObject>(prefab);
  if (!found) return Log::Error(Resources::WhyNone(prefab, typeid(GameObject)));
  constexpr float kAway = 6, kRoom = 1;  // metres
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  // Only the turn to the side counts, so looking up or down doesn't move the place into the air or
  // the ground.
  const float yaw = player.cameraRig->transform->EulerAngles().y;
  const Vector3 chest = player.transform->Position() + Vector3::Up;
  const Vector3 ahead = Quaternion::Euler(0, yaw, 0) * Vector3::Forward;
  // Looks one metre further than the thing may stand, to leave that room before a wall. A wall at
  // 6.8 puts it at 5.8, one at 0.4 puts it at 0, and with none within 7 it stands at 6.
  const RaycastHit wall = Physics::Raycast(chest, ahead, kAway + kRoom, kSolidLayers);
  const Vector3 place = chest + ahead * (wall ? Mathf::Max(wall.distance - kRoom, 0.0f) : kAway);
  const RaycastHit floor = Physics::Raycast(place, Vector3::Down, 100, kSolidLayers);
  // Without a floor within 100 metres it stands one metre below the place, which is the height of
  // the player's own position. It is turned to face him.
  const auto thing = Object::Instantiate(found, floor ? floor.point : place - Vector3::Up,
                                         Quaternion::LookRotation(-ahead));
  // Needs the finished copy, since the bounds are those of its collider in the world.
  LiftOutOfFloor(*thing);
  SharedHelpers::LogAnswer(Text("Here is ", prefab));
}

Ref<NavNode> CheatCommands::FindNearestNode() {
  constexpr float kReach = 5000;  // metres: the base lies far away from the level
  std::vector<Ref<NavNode>> nodes;
  SpatialGridRegistry::Instance()->Query(PlayerCharacter::Instance()->transform->Position(), kReach,
                                         false, true, nodes);
  // Takes the first node found, so the result is the nearest only because Query is relied on to
  // put that one first.
  return nodes.empty() ? Ref<NavNode>() : nodes.front();
}

static void SpawnOneOf(const std::vector<Ref<ModuleIdentity>>& actors) {
  const auto node = CheatCommands::FindNearestNode();
  const auto actor = SharedHelpers::RandomElement(actors);
  // A missing node is reported before a missing actor, so with neither the message is about the
  // node.
  if (!node || !actor) return Log::Error(node ? "There are no such machines" : "There is no node");
  const auto made = Object::Instantiate(actor->DefinitionObject(), node->transform->Position(),
                                        Quaternion::Identity);
  // A copy of an inactive object is inactive itself, so it is switched on here.
  made->SetActive(true);
  SharedHelpers::LogAnswer(Text("Here is a ", actor->GetDisplayName()));
}
void CheatCommands::SpawnModuleA() { SpawnOneOf(ItemRoster::Instance()->actorListA); }
void CheatCommands::SpawnModuleB() { SpawnOneOf(ItemRoster::Instance()->actorListB); }

void CheatCommands::EnterLevelAtNearestNode() {
  const auto level = LevelManager::Instance();
  // All refusals that concern the level and the lift come before the first change. A missing node
  // shows only later, when the level may have been started already.
  if (!level || !level->IsBuilt()) return Log::Error("There is no level that stands");
  const auto lift = RunFlowController::Instance();
  if (lift && lift->IsActive()) return Log::Error("The lift is on its way with him");
  PlayerCharacter& player = *PlayerCharacter::Instance();
  const auto station = PlayerDockStation::Instance();
  if (!level->gameplayActive && station) station->Enter(false);
  // Raised only while the clock stands, so in a level that runs the command just moves the player.
  if (!level->timeRunning) PlayerCharacter::LevelStarted.Raise();
  // In the introduction the map comes with the lift.
  if (const auto board = RunResultsPresenter::Instance()) board->PlaceForMode();
  const auto node = FindNearestNode();
  if (!node) return Log::Error("There is no node");
  // Let go before the move, so that a base that moves later doesn't take him along.
  player.transform->SetParent({});  // the base carries whoever sits in it
  player.MoveToPosition(node->transform->Position());
  // Nothing is left to do for a player who is in play while the music has started; if either is
  // missing, the steps below follow.
  if (!player.outOfPlay && level->musicStarted) return;
  player.SetActiveState(false);
  PlayerStateZone::ReturnToPlay();
  player.EnableWeapons();
}

void CheatCommands::ShowModuleLabels() {
  // Rooms that are gone are skipped. Each call makes a new set of labels, and none is taken away
  // here.
  for (const Room& room : Alive(LevelManager::Instance()->levelRooms)) {
    const auto label = Object::Instantiate(LevelPrefabSettings::Instance()->moduleLabelPrefab,
                                           room.transform->Position(), Quaternion::Identity);
    // Turned by 90 degrees about the x axis, the label lies flat and reads from above.
    label->transform->SetEulerAngles({90, 0, 0});
    label->GetComponentInChildren<Label>()->text = TextFormat::StripMarker(room.Name());
  }
}

void CheatCommands::ShowSoundEvent(std::string_view event, Ref<GameObject> on) {
  // Expires after 3 seconds of unscaled time, so it also goes away while the game is paused.
  SoundEventLogEntry entry{std::string(event), {}, Time::unscaledTime + 3, {}};
  const auto player = PlayerCharacter::Instance();
  // A sound on the player, or on nothing, gets no position, and OnGUI then puts it into the common
  // list instead of a place in the world.
  if (on && !(player && on == player->gameObject)) {
    entry.on = on;
    entry.position = on->transform->Position();
  }
  soundEventLog_.push_back(std::move(entry));
}

void CheatCommands::OnGUI() {
  // Done before the switch is looked at, or the list would grow without end while the display is
  // off.
  std::erase_if(soundEventLog_,
                [](const SoundEventLogEntry& entry) { return entry.expiry < Time::unscaledTime; });
  if (!soundEventDebug) return;
  constexpr float kSize = 28;
  constexpr Color kLive{1, 0.85f, 0.4f}, kGone{0.6f, 0.6f, 0.6f};
  std::string everywhere;
  for (SoundEventLogEntry& entry : soundEventLog_) {
    if (!entry.position) {
      everywhere += entry.event + "\n";
      continue;
    }
    const bool live = entry.on && entry.on->activeInHierarchy();
    // Follows the object while it is active. After that the last position stays, and the label
    // turns grey until it expires.
    if (live) entry.position = entry.on->transform->Position();
    // Comes after the position is renewed, so an entry behind the camera still keeps up with its
    // object.
    if (!*MainCameraHolder::MainCamera || !ScreenLayoutUtility::IsInFrontOfCamera(*entry.position))
      continue;
    const Vector2 place = ScreenLayoutUtility::WorldToScreenTopLeft(*entry.position);
    GUI::Label({place.x, place.y, 400, kSize}, entry.event, {.textColor = live ? kLive : kGone});
  }
  // Events without a place are drawn together as one text, one line each, in the order in which
  // they came.
  GUI::Label({10, 200, 400, 1000}, everywhere, {.fontSize = kSize, .textColor = kLive});
}

}  // namespace halvorn
