/*
 * Runs console commands in real scenes and levels and checks what they do to the run, the player,
 * the rooms and the screen. Commands go in as text, and the tests read the outcome from shared
 * objects such as SaveManager, LevelManager and PlayerCharacter. Much of it takes effect as the
 * world goes on, so steps follow a command, and a level is awaited in loops with an upper bound.
 * The last tests set quality levels and switches and look at the camera's effects.
 */
#include "halvorn/hud/HudRootHolder.h"
#include "halvorn/platform/CheatCommands.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/services/CommandLine.h"
#include "engine/services/Console.h"
#include "halvorn/bodies/spots/NodePath.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/HideWhenUiHidden.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/film/MultiModeFilterEffect.h"
#include "halvorn/lighting/film/SunShaftEffect.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/platform/CameraQualityApplier.h"
#include "halvorn/platform/GameOptions.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "tests/halvorn/Arena.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

TEST(CheatCommands, WorkInTheConsoleOfTheGame) {
  World world;
  SceneManager::LoadSceneNow("start");
  world.Step();
  const auto run = [](const char* line) { Console::Instance()->Run(line); };
  run("infiniteAmmo on");
  EXPECT_TRUE(*CheatCommands::infiniteAmmo);
  EXPECT_TRUE(MainMenuController::IsFreshStart());
  run("ContinueRun");
  EXPECT_FALSE(MainMenuController::IsFreshStart()) << "nobody introduces him any more";
  run("SetFloor 5");
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 5);

  LogCapture log;
  run("SetFloor 0");
  run("SetFloorChoice 4");
  run("SetFloorChoice 1");  // no level was offered yet
  // One error for each of the three refused commands; the floor must still be the 5 set before.
  EXPECT_EQ(log.Count(LogLevel::Error), 3);
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 5);

  const auto sign = world.Create<HideWhenUiHidden>();
  world.Step();
  run("PresentationMode");
  EXPECT_FALSE(sign->gameObject->activeSelf());
  // Another command than the one that hid the sign brings it back, so both work on the same state.
  run("SetUiHidden off");
  EXPECT_TRUE(sign->gameObject->activeSelf());
}

class Spawning : public Arena {};

TEST_F(Spawning, PutsThingsOnTheFloorBeforeThePlayer) {
  Aim({10, 5, 0});
  RunCommand("spawn props/crate");
  const auto crate = GameObject::Find("Crate(Clone)");
  ASSERT_TRUE(crate);
  EXPECT_LT(Vector3::Distance(crate->transform->Position(), {6, 0.6f, 0}), 0.1f)
      << "it stands in the floor, and falls through that of a room";

  // The box stands nearer than the 6 at which the crate came down, so the bell must appear in
  // front of it.
  Box({4, 0, 0}, {1, 9, 9});
  RunCommand("spawn props/bell");
  EXPECT_NEAR(GameObject::Find("Bell(Clone)")->transform->Position().x, 2.5f, 0.1f);

  LogCapture log;
  RunCommand("spawn props/nothing");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST_F(Spawning, LooksAtThePlayerFromBehind) {
  RunCommand("SetSeenFromOutside on");
  world.Run(4);
  const auto eye = player->cameraRig->transform;
  Vector3 before = eye->Position();
  EXPECT_LT(player->transform->InverseTransformPoint(before).z, -1.5f);
  InputEvents::SetAction("MoveY");
  world.Run(1);
  before = eye->Position();
  // Start values that the first frame replaces: a way below 1 lowers the one, and one above 0
  // raises the other.
  float least = 1, most = 0;
  for (int frame = 0; frame < 30; ++frame) {
    // Short frames show whether the eye moves in each of them. If it stood still in one, least
    // would be 0 and the comparison below would fail.
    world.Step(1 / 144.f);
    const float way = Vector3::Distance(std::exchange(before, eye->Position()), eye->Position());
    least = std::min(least, way);
    most = std::max(most, way);
  }
  EXPECT_LT(most, 1.5f * least) << "it follows evenly";
}

TEST_F(Spawning, FloatsWithoutGravity) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Kite"));
  player->motor->SetPosition({0, 5, 0});
  RunCommand("SetZeroGravityMode on");
  world.Run(1);
  EXPECT_NEAR(Position().y, 5, 0.1f);
  // Without gravity he moves where he looks, so aiming upwards makes walking lift him from 5 to
  // above 6.
  Aim({0, 40, 30});  // up there he goes
  Walk(1);
  EXPECT_GT(Position().y, 6);
  RunCommand("SetZeroGravityMode off");
  world.Run(3);
  EXPECT_NEAR(Position().y, 0, 0.1f);
  EXPECT_TRUE(player->motor->IsProfileActive(PlayerState::kAloft)) << "his kite carries him again";
}

TEST(CheatCommands, KeepTheHudHiddenInTheNextScene) {
  World world;
  world.Create<CheatCommands>();
  world.Step();
  for (const bool shown : {false, true}) {
    // The switch is set before the holder exists, as when a new scene loads, so the holder has to
    // take it up when it appears.
    CheatCommands::SetHudRootShown(shown);
    const auto hud = world.Create<HudRootHolder>();
    hud->root = world.Create("Panels");
    world.Step();
    EXPECT_EQ(hud->root->activeInHierarchy(), shown);
  }
}

TEST(CheatCommands, LeadThroughTheRun) {
  World world;
  BeginRun();
  world.Run(1);
  RunCommand("SetFloor 9");
  const RunRecord& run = *SaveManager::CurrentRun();
  EXPECT_EQ(run.columns.size(), run.IndexInSegment() + 1u) << "the map was drawn anew";
  EXPECT_FALSE(run.HasSelectedLevel());
  RunCommand("SetFloor 1");
  // The choice has to follow the floor, because SetFloor leaves no level selected, as seen above.
  RunCommand("SetFloorChoice 0");
  RunMapManager::Instance()->LoadSelectedLevel();
  const auto stands = [] {
    const auto level = LevelManager::Instance();
    return level && level->stage == LevelManager::Stage::Ready;
  };
  // Waits for at most 60 seconds of game time and stops as soon as the level is ready.
  for (int i = 0; i < 60 && !stands(); ++i) world.Run(1);
  ASSERT_TRUE(stands());

  RunCommand("EnterLevelAtNearestNode");
  const Transform& player = *PlayerCharacter::Instance()->transform;
  const Vector3 place = player.Position();
  world.Run(0.5f);
  EXPECT_TRUE(LevelManager::CanAct());
  EXPECT_TRUE(PlayerCharacter::Instance()->GetCurrentRoom());
  const Vector3 way = player.Position() - place;
  // Height is left out, as he may still settle on the floor.
  EXPECT_LT(std::hypot(way.x, way.z), 2) << "nothing fetches him again";
  // A reference to the live list, so the size read after the command includes what was spawned;
  // the size before is kept as a copy.
  const auto& machines = LevelManager::Instance()->allBodies;
  const std::size_t before = machines.size();
  RunCommand("SpawnModuleA");
  world.Run(0.1f);
  EXPECT_GT(machines.size(), before);
  RunCommand("ShowModuleLabels");
  EXPECT_TRUE(GameObject::Find("Name of a room(Clone)"));

  const auto& rooms = LevelManager::Instance()->levelRooms;
  const auto asleep = [&] {
    return std::ranges::count_if(rooms, [](const Ref<Room>& room) { return room->dormant; });
  };
  const auto usual = asleep();
  // If no room slept anyway, the comparison below would prove nothing.
  EXPECT_GT(usual, 0);
  for (const bool stayAwake : {true, false}) {
    RunCommand(stayAwake ? "roomCullingDisabled on" : "roomCullingDisabled off");
    world.Run(0.1f);
    EXPECT_EQ(asleep(), stayAwake ? 0 : usual);
  }
}

TEST(CheatCommands, LetOneChooseAnewThoughALevelWaits) {
  World world;
  BeginRun();
  const auto has = [] { return LevelManager::Instance() && LevelManager::Instance()->HasBegun(); };
  // Each command must end a level that has begun. The cases share one world, so each also shows
  // that a level can be chosen and loaded after the command before it.
  for (const char* command : {"SetFloor 5", "StartNewRun", "ClearFloorChoice"}) {
    world.Run(1);
    RunCommand("SetFloorChoice 0");
    RunMapManager::Instance()->LoadSelectedLevel();
    for (int i = 0; i < 20 && !has(); ++i) world.Run(1);
    EXPECT_TRUE(has());
    RunCommand(command);
    for (int i = 0; i < 20 && has(); ++i) world.Run(1);
    EXPECT_FALSE(has()) << command;
  }
}

TEST(LevelPreview, OpensASingleRoom) {
  World world;
  SceneManager::LoadSceneNow("start");
  world.Step();
  RunCommand("OpenRoom cellar");
  world.Run(2);
  ASSERT_TRUE(LevelManager::Instance());
  ASSERT_EQ(LevelManager::Instance()->levelRooms.size(), 1u);
  const auto player = PlayerCharacter::Instance();
  EXPECT_TRUE(player->motor->Grounded());
  const auto& points = LevelManager::Instance()->navNodes;
  // Has to stop the test here, since the next line reads the first two points.
  ASSERT_GE(points.size(), 2u);
  EXPECT_GE(NodePath::Find(points[0], points[1]).size(), 2u) << "what flies finds no way in it";
  RunCommand("spawn enemies/mole/mole");
  world.Step();
  RunCommand("RemoveActors");
  world.Run(1);
  EXPECT_TRUE(LevelManager::CanAct()) << "the next one may be tried";
  EXPECT_TRUE(LevelAlertManager::AlarmVisualsEnabled());
  // The object's name now differs from the one asked for, so the room has to be found without it.
  Resources::Load<GameObject>("modules/dome/dome")->SetName("Hall");  // as a copy of another is
  RunCommand("OpenRoom dome");
  world.Run(2);
  EXPECT_FALSE(PlayerCharacter::Instance()->equipSlots.at(0)->IsHoldingNothing());
  LogCapture log;
  RunCommand("OpenRoom ballroom");
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST(CameraQualityApplier, KeepsToTheLevelAndTheSwitches) {
  World world;
  const auto camera = world.Create<Camera>();
  const auto light = camera->gameObject->AddComponent<VolumetricLightCamera>();
  const auto effects = camera->gameObject->AddComponent<PostProcessLayer>();
  const auto shafts = camera->gameObject->AddComponent<SunShaftEffect>();
  const auto applier = camera->gameObject->AddComponent<CameraQualityApplier>();
  world.Step();
  struct Case {
    int level;
    bool light, effects;
    int resolution;
  };
  // The light shafts follow the volumetric light, which comes on at level 1, while the other
  // effects wait for level 2. The resolution mode is 2 at level 1 alone.
  for (const Case& it : {Case{0, false, false, 1}, {1, true, false, 2}, {2, true, true, 1}}) {
    QualitySettings::SetQualityLevel(it.level);
    // A new quality level is taken up when the options are applied, so the event is raised after
    // each change.
    GameOptions::OptionsApplied.Raise();
    EXPECT_EQ(light->enabled(), it.light) << it.level;
    EXPECT_EQ(shafts->enabled(), it.light) << it.level;
    EXPECT_EQ(effects->enabled(), it.effects) << it.level;
    EXPECT_EQ(light->resolutionMode, it.resolution) << it.level;
  }
  QualitySettings::SetQualityLevel(0);
  // Keeps the effects on even at level 0, where the table above has them off.
  applier->keepsVolumes = true;
  GameOptions::OptionsApplied.Raise();
  EXPECT_TRUE(effects->enabled());
  QualitySettings::SetQualityLevel(2);
  GameOptions::OptionsApplied.Raise();
  // The switches work at once, without the event, and outweigh both the level and keepsVolumes.
  // Each turns off its own effect: the light stays on until the second one.
  CheatCommands::SetPostProcessingOff(true);
  EXPECT_TRUE(light->enabled());
  EXPECT_FALSE(effects->enabled());
  CheatCommands::SetVolumetricLightingOff(true);
  EXPECT_FALSE(light->enabled());
}

TEST(CameraQualityApplier, ShowsTheChosenLookInTheFilmAndFromAfar) {
  World world;
  world.Create<SaveManager>()->options.Set("film", 1);
  for (const char* eye : {"introduction/film", "game/free-eye"}) {
    const auto seen = world.Spawn(eye);
    // Applied by hand, so neither a step nor the options event is needed before looking.
    seen->GetComponentInChildren<CameraQualityApplier>(true)->Apply();
    const auto look = seen->GetComponentInChildren<MultiModeFilterEffect>(true);
    EXPECT_TRUE(look && look->enabled()) << eye;
  }
}

}  // namespace
}  // namespace halvorn
