/*
 * Plays runs from the menu to the base, up to the board of levels, by lift into a level, through
 * its result and on to the next one, mostly with simulated keys. The Road fixture builds the way
 * in steps: CallLift brings the board, ChooseLevel takes a level, RideToLevel waits for the lift,
 * LeaveBase walks out and EnterLevel arrives, each later one calling those it needs. State lives
 * in shared instances such as SaveManager, RunMapManager and LevelManager, which tests also change
 * directly. LeftRoad adds a folder for stored files, so that a game can be ended and begun again
 * from what it wrote.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <map>
#include <tuple>

#include "engine/World.h"
#include "engine/animation/Animator.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/services/CommandLine.h"
#include "engine/services/SteamClient.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/HealthComponent.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"
#include "halvorn/hud/panels/HudTextLabel.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/pages/RunStartPage.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/TimedPopupPanel.h"
#include "halvorn/menus/station/BaseSceneSwitchboard.h"
#include "halvorn/menus/station/EventDrivenActivator.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "tests/halvorn/Run.h"
#include "tests/playtest/Restless.h"

namespace halvorn {
namespace {

/// Somebody who goes the whole way through his keys alone; only the machines fall by themselves.
class Road : public testing::Test, protected KeyPlayer {
 protected:
  explicit Road(const std::string& folder = "") {
    // The folder is set before Begin loads a scene, so that this game reads and writes its files
    // there from the start.
    Application::SetPersistentDataPath(folder);
    Begin();
  }

  /// As everybody does: from the menu, through the curtain.
  void Begin() {
    // Has to be set before the game is started from the menu, or the introduction would come
    // before the base that the tests expect.
    FeatureSettings::Instance()->skipsIntroduction = true;
    SceneManager::LoadSceneNow("menu");
    LeaveMenu();
  }
  void LeaveMenu() {
    world.Run(0.1f);
    MainMenuController::Instance()->StartGame();
    Until("the curtain has risen", 20, IsSeen);
  }
  static bool IsSeen() {
    // The player is asked for first: while there is none, && stops before the loader is looked at.
    return PlayerCharacter::Instance() && !SceneLoader::Instance()->isLoading;
  }

  /// Lets time pass until something holds, pressing a key now and then if one is given.
  template <class Condition>
  void Until(const char* what, float seconds, Condition holds, KeyCode key = KeyCode::None) {
    // The condition is looked at every half second, and before the key, so nothing is pressed once
    // it holds. The time of Hold isn't counted: 20 seconds mean 40 rounds, which last longer with
    // a key. Conditions may act themselves, as some tests strike or press keys in them.
    for (float time = 0; time < seconds; time += 0.5f) {
      if (holds()) return;
      if (key != KeyCode::None) Hold(key, 0.1f);
      world.Run(0.5f);
    }
    // This failure doesn't end the test. The steps after it still run, so the first message of
    // this kind is the one to read.
    ADD_FAILURE() << "Never came to: " << what;
  }

  static bool IsRiding() { return RunFlowController::Instance()->IsActive(); }

  static void BeatMachines() {
    // The list is a copy, so the registry may change while its machines are destroyed. They go
    // without any damage being dealt, and the level has to notice that nobody is left.
    const auto machines = LiveActorRegistry::LiveActors();
    for (LiveActorRegistry& machine : Alive(machines)) Object::Destroy(machine.gameObject);
  }

  /// Until he sees a way.
  void CallLift() {
    Hold(KeyCode::F, 0.1f);
    // Waits frame by frame, for 300 at most, so that the pause below begins right when the board
    // is ready.
    for (int i = 0; i < 300 && !RunFlowController::Instance()->IsBrowsing(); ++i) world.Step();
    // A press counts only after the keys have been quiet for a moment.
    // TakesNoWayForWhoClicksOnAndOn has 0.4 seconds suffice, so 0.6 leaves some room.
    world.Run(0.6f);
  }
  void ChooseLevel() {
    // Returns at once if a level is already selected. That lets EnterLevel also continue a run
    // whose level was chosen earlier, without another look at the board.
    Until(
        "the level is chosen", 20, [] { return bool(RunMapManager::Instance()->selectedChoice); },
        KeyCode::Return);
  }
  /// After a defeat. He hurries after so many frames.
  void RideToNextRun(int patience = 0) {
    Until("the lift brings him on", 40, IsRiding, KeyCode::Return);
    const auto place = [] { return RunResultsPresenter::Instance()->boardRoot->LocalPosition().x; };
    float before = place();
    // The position of the last frame is renewed in the head of the loop, so each round compares
    // two neighbouring frames. 2400 frames are 40 seconds at 60 a second.
    for (int frame = 0; frame < 2400 && IsRiding(); ++frame, before = place()) {
      // The key goes down once and stays down until the ride is over. A patience of 150 is 2.5
      // seconds at 60 frames a second.
      if (frame == patience) InputEvents::Press(KeyCode::Return);
      world.Step();
      // The board may leap to the right by 10 or more within a frame only if it stood left of -19
      // before, where it is out of his view. Any smaller movement is allowed anywhere.
      EXPECT_TRUE(place() - before < 10 || before < -19) << "the old map vanishes before his eyes";
    }
    InputEvents::Release(KeyCode::Return);
    EXPECT_FALSE(SaveManager::CurrentRun()->runOver || IsRiding());
  }
  /// From the board until he may go out.
  void RideToLevel() {
    ChooseLevel();
    for (const auto& lamp : BaseSceneSwitchboard::Instance()->baseObjects)
      EXPECT_FALSE(lamp->activeSelf()) << "it leads out before he has sat down";
    Until("the lift has arrived", 30,
          [] { return !IsRiding() && LevelManager::Instance()->IsBuilt(); });
    // Once the lift stands and the level is built, the key is held for 0.6 seconds and not just
    // tapped. Then he gets into play.
    Hold(KeyCode::F, 0.6f);
    Until("he is in play", 10, [] { return Player().runMode; });
  }
  /// From the board until he is carried to the level.
  void LeaveBase() {
    RideToLevel();
    world.Run(1);
    // He walks out by himself: W stays down until the level's time runs and is then let go, so
    // that it doesn't push him on in the level.
    InputEvents::Press(KeyCode::W);
    Until("he has left the base", 15, [] { return LevelManager::Instance()->timeRunning; });
    InputEvents::Release(KeyCode::W);
  }
  // Both are needed: he has to be in a room, and he must no longer be on the way in or outside the
  // level.
  static bool IsInLevel() { return Player().HasCurrentRoom() && !Player().outOfPlay; }
  /// From the board into the level's first room.
  void EnterLevel() {
    // The lift must have been called or a level already be selected, as nothing here presses F to
    // call it.
    LeaveBase();
    Until("he is in the level", 40, IsInLevel);
  }
};

TEST_F(Road, TakesNoWayForWhoClicksOnAndOn) {
  // An index of -1 means that no way has been taken yet.
  const auto taken = [] { return SaveManager::Run().CurrentFloorChoice()->selectedIndex; };
  Hold(KeyCode::F, 0.1f);
  // The presses follow each other without a rest, from before the board is up. None of them may
  // choose, and only the one after 0.4 seconds of quiet does.
  for (int press = 0; press < 20; ++press) Hold(KeyCode::Return, 0.1f);
  EXPECT_EQ(taken(), -1);
  world.Run(0.4f);
  Hold(KeyCode::Return, 0.1f);
  EXPECT_NE(taken(), -1);
}

TEST_F(Road, TakesAWayOfWhoeverHasCalledTheLiftAtOnce) {
  Hold(KeyCode::F, 0.1f);
  // A comes before the board can be seen, yet it has to count. The board begins on the middle way,
  // index 1; right is 0 and left is 2.
  Hold(KeyCode::A, 0.1f);
  CallLift();
  Hold(KeyCode::Return, 0.1f);
  EXPECT_EQ(SaveManager::Run().CurrentFloorChoice()->selectedIndex, 2) << "on the left";
}

TEST_F(Road, TakesAWayThatHeComesBackToAtOnce) {
  CallLift();
  Hold(KeyCode::Escape, 0.1f);
  for (int i = 0; i < 300 && IsRiding(); ++i) world.Step();
  // Only 0.15 seconds after the ride back, so that the lift is called again while the board is
  // still sinking. The new call has to bring it up in a state that takes a choice.
  world.Run(0.15f);
  EXPECT_TRUE(RunResultsPresenter::Instance()->IsSeen()) << "the board still goes down";
  CallLift();
  Hold(KeyCode::Return, 0.1f);
  EXPECT_NE(SaveManager::Run().CurrentFloorChoice()->selectedIndex, -1);
}

TEST_F(Road, StaysAtTheBaseWithWhoeverPressesEscapeTwice) {
  CallLift();
  world.Run(3);
  Hold(KeyCode::Escape, 0.1f);
  EXPECT_FALSE(IsRiding());
  // The first Escape left the board. The second follows at once and must not open the menu over
  // the base.
  Hold(KeyCode::Escape, 0.1f);
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
}

TEST_F(Road, GivesAdviceOnAChoiceOnce) {
  CaptionSettings& settings = *CaptionSettings::Instance();
  const CaptionList whole = settings.plainChoiceList;
  // With a single line left, one telling uses up the whole list. The full list is kept aside,
  // because the settings are shared and its other lines are needed again below.
  settings.plainChoiceList.resize(1);
  const auto panel = OverlayCaptionPanel::Instance();
  const auto choice = RunMapManager::Instance()->CurrentColumnNodes()[0]->choice;
  // Sets the stage so that only the plain list can speak: the choice doesn't lead from the pool,
  // the floor isn't the first, and the advice for the first floor counts as seen.
  choice->leadFromPool = false;
  SaveManager::Run().floor = 2;
  SaveManager::Instance()->profile.MarkSeen(settings.firstFloorList[0]->Name());
  const auto isTold = [&] {
    Until("it is quiet", 30, [&] { return !panel->IsOverlayActive(); });
    // Clears the mark that this floor has had its caption. Without that the second and third calls
    // would be silent for the wrong reason.
    SaveManager::Run().floorCaptionShown = false;
    RunResultsPresenter::Instance()->BuildStatLines(choice);
    return panel->IsOverlayActive();
  };
  EXPECT_TRUE(isTold());
  EXPECT_FALSE(isTold()) << "he knows by now";
  settings.plainChoiceList = whole;
  EXPECT_TRUE(isTold());
}

TEST_F(Road, TellsWhoChoseBeforeItWasSaidHowToChooseOnceMore) {
  const auto advice = CaptionSettings::Instance()->firstFloorList[0];
  const auto isTold = [&] { return FirstEncounterTracker::Instance()->HasSeen(advice); };
  const auto chooseInHaste = [&] {
    Hold(KeyCode::F, 0.1f);
    Until("the lift begins to speak", 5, isTold);
    // The condition presses the key itself, so every round is another try to choose while the
    // advice is still being spoken.
    Until("he has chosen", 3, [&] {
      Hold(KeyCode::Return, 0.05f);
      return SaveManager::Run().CurrentFloorChoice()->selectedIndex >= 0;
    });
  };
  chooseInHaste();
  // The advice had begun, and so counted as seen, but the choice cut it short. The mark has to be
  // taken back, so that it comes once more.
  EXPECT_FALSE(isTold());
  // Undoes the choice and the floor's mark, then goes through the menu again. In this second round
  // the advice stays marked as seen although he is just as hasty.
  SaveManager::Run().CurrentFloorChoice()->selectedIndex = -1;
  SaveManager::Run().floorCaptionShown = false;
  Begin();
  chooseInHaste();
  EXPECT_TRUE(isTold()) << "or he would hear the same with each choice";
}

TEST_F(Road, LeadsBackFromTheBoardWhoeverAsksBeforeTheLiftStands) {
  Hold(KeyCode::F, 0.1f);
  Until("it leaves", 2, IsRiding);
  Hold(KeyCode::Escape, 0.1f);
  const AimProbe& caller = *EventDrivenActivator::Instance()->GetComponent<AimProbe>();
  // The world steps in the head of the loop, so the check is made on every frame of the way back.
  // ASSERT leaves the test at the first frame in which prompt and board overlap.
  for (int frame = 0; frame < 300; ++frame, world.Step())
    ASSERT_FALSE(caller.IsActive() && RunResultsPresenter::Instance()->IsSeen())
        << "its words would lie over the board";
  EXPECT_FALSE(IsRiding());
  EXPECT_TRUE(caller.IsActive());

  Hold(KeyCode::F, 0.1f);
  // Here Escape comes before the lift has left. It must not be taken for a wish to open the menu,
  // but be remembered: the lift still sets out and then brings him back by itself.
  Hold(KeyCode::Escape, 0.1f);  // it is only called
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
  Until("it leaves", 2, IsRiding);
  Until("he is back again", 4, [] { return !IsRiding(); });
}

/// The game may falter just as it comes to rest.
TEST_F(Road, StandsOnTheFloorOfALiftThatHeKeptFromLeaving) {
  const Transform& lift = *RunFlowController::Instance()->transform;
  // The height is measured against the lift, not the world, so that it can be compared again
  // wherever the lift comes to rest.
  const float height = Player().transform->Position().y - lift.Position().y;
  Hold(KeyCode::F, 0.1f);
  Until("it leaves", 2, IsRiding);
  Hold(KeyCode::Escape, 0.1f);
  // Steps of a third of a second stand for a game that falters. Thirty of them are about ten
  // seconds, and he may neither sink into the floor nor hang above it.
  for (int i = 0; i < 30 && IsRiding(); ++i) world.Step(0.33f);
  EXPECT_FALSE(IsRiding());
  EXPECT_NEAR(Player().transform->Position().y - lift.Position().y, height, 0.05f);
}

TEST_F(Road, KeepsInTheLiftWhoeverHurriesItWithTheKeyOfItsLever) {
  const auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard);
  auto bindings = keys->Write();
  // Puts the lever on the same key that chooses a level and hurries the ride. Write gives a copy
  // of the bindings, so the change takes effect only with Read.
  bindings["Interact"] = {"Return"};
  keys->Read(bindings);
  Hold(KeyCode::Return, 0.1f);
  Until("the ways are shown", 5, [] { return RunFlowController::Instance()->IsBrowsing(); });
  world.Run(1);
  const auto isIn = [] { return LevelManager::Instance()->gameplayActive; };
  // One long press goes through choice, ride and arrival. It must not also work the lever that
  // would send him into the level.
  InputEvents::Press(KeyCode::Return);
  Until("it leaves", 5, IsRiding);
  Until("it is there", 30, [] { return !IsRiding(); });
  world.Run(5);
  EXPECT_FALSE(isIn()) << "he may want to buy something first";
  // Only a press that begins after the arrival counts, so the key is let go before it is held
  // again.
  InputEvents::Release(KeyCode::Return);
  world.Run(0.1f);
  Hold(KeyCode::Return, 2);
  Until("he is in the level", 10, isIn);
}

TEST_F(Road, TurnsWithTheWayThatHeTakesOnTheMap) {
  Hold(KeyCode::F, 0.1f);
  Until("the ways are shown", 5, [] { return RunFlowController::Instance()->IsBrowsing(); });
  world.Run(1);
  // Moves from the middle to the way on the left, and the ride has to turn him accordingly.
  Hold(KeyCode::A, 0.1f);
  EnterLevel();
  EXPECT_GT(SaveManager::Run().startYaw, 110) << "it lies on the left";
  // Only the level part of his movement is compared with his view: he should look where he glides,
  // within 15 degrees.
  const Vector3 way = SpatialMath::Flatten(Player().motor->Velocity());
  EXPECT_LT(Vector3::Angle(way, Player().cameraRig->transform->Forward()), 15)
      << "he sees the hall";
}

TEST_F(Road, LeadsFromTheBaseThroughALevelToTheNextOne) {
  const int money = SaveManager::Instance()->profile.currency;
  const auto isCoinOut = [] { return ShopCounter::Instance()->goods->activeSelf(); };
  EXPECT_TRUE(isCoinOut());
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  ASSERT_FALSE(LiveActorRegistry::LiveActors().empty());
  EXPECT_FALSE(isCoinOut()) << "he can't buy with his weapons in his hands";
  const auto choice = RunMapManager::Instance()->selectedChoice;

  EXPECT_FALSE(ScreenFeedback::Instance()->speedFeedbackActive) << "the way in is over";

  constexpr int kMostFound = 8;  // as many as a level may offer
  // Fills the list with the same item eight times, so that every icon the page may need is in use.
  // The count below must find eight of them active.
  RunMapManager::Instance()->runEndItems.assign(kMostFound, ItemPoolManager::Instance()->pool[0]);
  BeatMachines();
  // The coin appears only when the last machine is gone. It still has to reach him and be paid,
  // and is the 1 in the sum below.
  world.Spawn("props/coin", Player().transform->Position() + Vector3::Up);
  const auto isTold = [] { return RunEndSequence::Instance()->IsActive(); };
  for (int i = 0; i < 1200 && !isTold(); ++i) {  // he can't wait for the lift
    // The key changes at every frame, as from somebody who hammers on it. None of these presses
    // may start the lift before the result is shown.
    i % 2 ? InputEvents::Release(KeyCode::F) : InputEvents::Press(KeyCode::F);
    world.Step();
  }
  InputEvents::Release(KeyCode::F);
  EXPECT_TRUE(isTold());
  EXPECT_FALSE(IsRiding()) << "the result comes first";
  // The time is rounded up to the second that has begun, so 61.2 seconds read as 1:02.
  EXPECT_EQ(RunEndSequence::Instance()->timePanel->valueText->text,
            TextFormat::FormatMinutesSeconds(std::ceil(LevelManager::Instance()->levelTime)));
  EXPECT_EQ(std::ranges::count_if(RunEndSequence::Instance()->weaponIcons,
                                  [](const auto& it) { return it->gameObject->activeSelf(); }),
            kMostFound);
  const std::string inEnglish = RunEndSequence::Instance()->title->text;
  const Label& asked = *RunEndSequence::Instance()->startPopups[0]->titleText;  // beside the doors
  const std::string askedInEnglish = asked.text;
  // The language changes while the texts are already on view. They have to be replaced at once,
  // with no frame between, and return exactly to what they were.
  Localizer::SetLanguage("German");
  EXPECT_NE(RunEndSequence::Instance()->title->text, inEnglish);
  EXPECT_NE(asked.text, askedInEnglish);
  Localizer::SetLanguage("English");
  EXPECT_EQ(RunEndSequence::Instance()->title->text, inEnglish);
  EXPECT_EQ(RunEndSequence::Instance()->offer->Alpha(), 0) << "his coins aren't counted yet";
  world.Run(6);  // until all of it stands there
  EXPECT_EQ(RunEndSequence::Instance()->offer->Alpha(), 1);
  Hold(KeyCode::Escape, 0.5f);
  EXPECT_TRUE(MenuScreenSet::IsMenuOpen());
  // The press chooses a row of the menu that lies above the result. It must not reach the result
  // as well and close it.
  Hold(KeyCode::Return, 0.5f);
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
  EXPECT_TRUE(isTold()) << "he chose a row of the menu";
  for (int i = 0; i < 20 && !IsRiding(); ++i) Hold(KeyCode::Mouse0, 0.1f);
  EXPECT_TRUE(IsRiding()) << "the lift goes on";
  // These clicks come after the ride has begun, left over from skipping the result. The index has
  // to stay below 0, as the ways aren't in view yet.
  for (int i = 0; i < 3; ++i) Hold(KeyCode::Mouse0, 0.1f);
  EXPECT_LT(SaveManager::Run().CurrentFloorChoice()->selectedIndex, 0) << "of ways he hasn't seen";
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 2);
  // Reward and objectives are each cut to whole coins before they are added, as the sum has to
  // match the account exactly.
  int pay = static_cast<int>(choice->BaseReward()) + 1;  // and the coin
  for (const RunModifier& objective : choice->modifiers)
    if (objective.IsAchieved()) pay += static_cast<int>(objective.reward);
  // At least one objective must have failed, or the sum would not show that unachieved ones go
  // unpaid.
  EXPECT_TRUE(std::ranges::any_of(choice->modifiers, &RunModifier::failed)) << "one is unpaid";
  EXPECT_EQ(SaveManager::Instance()->profile.currency, money + pay);
  EXPECT_TRUE(isCoinOut()) << "here he can";
  // The level just won is still selected, and with it ChooseLevel would return at once without
  // choosing the next one.
  RunMapManager::Instance()->selectedChoice = {};
  EnterLevel();
  EXPECT_EQ(SaveManager::Instance()->profile.currency, money + pay) << "it is still his";
}

TEST_F(Road, LetsHimGlideIntoTheLevelAndStand) {
  RunRecord& run = SaveManager::Run();
  run.seed = 2566;  // the mark of the next machine shows another way in
  // The columns come from the old seed. They are cleared and built anew, so that the ways belong
  // to the seed set above.
  run.columns.clear();
  RunMapManager::Instance()->BuildRunMap();
  Hold(KeyCode::F, 0.1f);
  LeaveBase();
  const auto speed = [] { return Player().motor->Velocity().Magnitude(); };
  Vector3 last = Player().motor->Velocity();
  const Transform& eye = *Player().cameraRig->transform;
  const Transform& door = *LevelManager::Instance()->startDoorway->door->transform;
  float sharpest = 0, farthest = 0, time = 0;
  EXPECT_FALSE(PlayerStartAnchor::Instance()->outlook->activeInHierarchy()) << "before the door";
  InputEvents::Press(KeyCode::A);  // it doesn't lead him astray
  for (; time < 40 && !IsInLevel(); time += 1 / 60.f) {
    world.Step();
    const Vector3 way = door.Position() - eye.Position();
    // The first second is left out, and so are the last 10 metres: close to the door a small step
    // turns the direction to it by many degrees.
    if (time > 1 && way.Magnitude() > 10)
      farthest = Mathf::Max(farthest, Vector3::Angle(way, eye.Forward()));
    // The length of the change between two velocities, not of their speeds, so a sharp turn at
    // constant speed shows as well.
    sharpest = Mathf::Max(sharpest, Vector3::Distance(last, Player().motor->Velocity()));
    last = Player().motor->Velocity();
  }
  InputEvents::Release(KeyCode::A);
  EXPECT_LT(time, 8);
  EXPECT_LT(sharpest, 10) << "metres a second, round a corner";
  EXPECT_LT(farthest, 45) << "degrees from where he looks to the door";
  float before = speed(), hardest = 0;
  int unseen = 0;
  EXPECT_GT(before, 5) << "metres a second";
  // Two seconds after his arrival: he has to slow down gradually, losing less than 1 metre a
  // second in any one frame, and nearly stand at the end.
  for (int i = 0; i < 120; ++i) {
    world.Step();
    hardest = Mathf::Max(hardest, before - speed());
    before = speed();
    // A bool counts as 0 or 1, so this adds up the frames in which nobody is after him.
    unseen += LevelAlertManager::IsPlayerSafe();
  }
  EXPECT_GT(unseen, 60) << "frames in which he looks about before anybody goes for him";
  EXPECT_LT(hardest, 1) << "stopped within a frame";
  EXPECT_LT(before, 0.5f);
}

TEST_F(Road, TellsWhoeverBacksOutOfALevelWhereHeIs) {
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  const auto outside = CaptionSettings::Instance()->wayOut;
  const auto isTold = [&] { return FirstEncounterTracker::Instance()->HasSeen(outside); };
  // Other captions are heard out first, so that the one about the way out doesn't have to wait
  // behind them.
  Until("all else has been said", 60,
        [] { return !OverlayCaptionPanel::Instance()->IsOverlayActive(); });
  const auto leaveBy = [&](KeyCode key) {
    // Short holds with a check between them stop him soon after he has left. Holding the key on
    // would carry him far from the door.
    for (int i = 0; i < 40 && !Player().outOfPlay; ++i) Hold(key, 0.1f);
    EXPECT_TRUE(Player().outOfPlay);
  };
  const auto findRings = [] {
    auto rings = Object::FindObjectsOfType<Transform>();
    // Goes by the names of the objects: those which begin with "Sign(" are the rings, and
    // everything else is dropped from the list.
    std::erase_if(rings,
                  [](const auto& it) { return !it->gameObject->Name().starts_with("Sign("); });
    return rings;
  };
  const auto seesRing = [&](const Transform& from, float angle) {
    return std::ranges::any_of(findRings(), [&](const auto& ring) {
      const Vector3 way = ring->Position() - from.Position();
      // Farther than 1 metre, so that a ring doesn't find itself when the search starts from it,
      // and nearer than 25, so that only neighbours count.
      return way.Magnitude() > 1 && way.Magnitude() < 25 &&
             Vector3::Angle(from.Forward(), way) < angle;
    });
  };
  FirstPersonCameraRig& eye = *Player().cameraRig;
  leaveBy(KeyCode::S);
  EXPECT_FALSE(seesRing(*eye.transform, 80)) << "the way leads back through the hall";
  for (int i = 0; i < 10 && Player().outOfPlay; ++i) Hold(KeyCode::W, 0.1f);
  EXPECT_FALSE(isTold()) << "he is in again before he could read it";
  // Turns him about at the door, so that he leaves with W and looks away from the level.
  eye.SnapRotation({0, eye.Rotation().y + 180});
  leaveBy(KeyCode::W);
  EXPECT_TRUE(seesRing(*eye.transform, 30)) << "only haze, and no ring to fly to";
  const auto rings = findRings();
  // With n rings, n - 1 must have another one within 45 degrees ahead. The last has none to lead
  // on to.
  EXPECT_EQ(std::ranges::count_if(rings, [&](const auto& it) { return seesRing(*it, 45); }),
            std::ssize(rings) - 1)
      << "from each but the last he sees the next";
  Until("he is told", 5, isTold);
  const auto captions = OverlayCaptionPanel::Instance();
  EXPECT_TRUE(captions->HasMoreToTell());
  // Taking control from him stands for being fetched back. What is left of the caption has to be
  // dropped, since it would speak of a state that is over.
  Player().SetActiveState(false);
  world.Run(0.1f);
  EXPECT_FALSE(captions->HasMoreToTell()) << "\"You can't fire\", as they come for him";
}

/// On the way to the next machine.
static Ref<Transform> FindMarkedDoor() {
  for (const StunnableBody& machine : Alive(LevelManager::Instance()->allBodies)) {
    // A machine may be without an anchor, and its anchor without an entry. Only a mark that is
    // being sought leads to a door, and the first one found decides.
    const auto mark = machine.indicatorAnchor ? machine.indicatorAnchor->entry : nullptr;
    if (mark && mark->sought) return mark->wayOut;
  }
  return {};
}

/// Past the hall that he has left, and no other that hangs above his way; and where marks lead,
/// too.
TEST_F(Road, LeadsRoundWalls) {
  // Floor and seed are given, so that the level is the same each time and limits such as 140 rings
  // can hold.
  RunCommand("SetFloor 2");
  RunCommand("WishForSeed 333 choir");
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  const auto exits = LevelManager::Instance()->typeTwoDevices;
  ASSERT_GT(exits.size(), 3);
  const auto leaveBy = [&](const InteractableDevice& exit) {
    const Vector3 out = exit.transform->Forward();
    // He is moved while inactive: first 7 metres inside the door, long enough to count as having
    // been there, then 4 metres outside with his back to it. Only then does he get control again,
    // as somebody who has just walked out.
    Player().SetActiveState(false);
    Player().MoveToPosition(exit.Threshold() - out * 7);  // he has been in there
    world.Run(0.3f);
    Player().MoveToPosition(exit.Threshold() + out * 4);
    // The angle is taken from x over z, so a door that faces along x gives 90 degrees and one
    // along z gives 0.
    Player().cameraRig->SnapRotation({0, std::atan2(out.x, out.z) * Mathf::kRad2Deg});
    world.Run(0.1f);
    Player().SetActiveState(true);
    world.Run(0.1f);
    std::vector<Vector3> rings;
    for (const auto& it : Object::FindObjectsOfType<Transform>())
      if (it->gameObject->Name().starts_with("Sign(")) rings.push_back(it->Position());
    EXPECT_GT(rings.size(), 1);
    return rings;
  };
  std::size_t all = 0;
  for (const InteractableDevice& exit : Alive(exits)) {
    SCOPED_TRACE(exit.rooms[0]->Name());
    const std::vector<Vector3> rings = leaveBy(exit);
    all += rings.size();
    // Starts at 1 because each ring is compared with the one before it. Nothing solid may lie
    // between the two.
    for (std::size_t i = 1; i < rings.size(); ++i)
      EXPECT_FALSE(Physics::Linecast(rings[i - 1], rings[i], kSolidLayers));
  }
  EXPECT_LT(all, 140) << "over all roofs, where he could fly beside them";

  const auto machines = LiveActorRegistry::LiveActors();
  // Leaves only the first machine, so that there is a single target to be led to. Entries of the
  // list may be gone by now, hence the check.
  for (std::size_t i = 1; i < machines.size(); ++i)
    if (machines[i]) Object::Destroy(machines[i]->gameObject);
  int led = 0;
  for (const InteractableDevice& exit : Alive(exits)) {
    const Vector3 last = leaveBy(exit).back();
    const Ref<Transform> marked = FindMarkedDoor();
    // Exits without a marked door, and the marked door itself, have nothing to compare. They are
    // passed over, and so the count below makes sure that at least one was really tested.
    if (!marked || marked == exit.transform) continue;
    ++led;
    EXPECT_LT(Vector3::Distance(last, marked->Position()), 30) << "his mark leads elsewhere";
  }
  EXPECT_GT(led, 0);
}

using Poses = std::map<Ref<Transform>, std::tuple<Vector3, Quaternion, Vector3>>;

/// Of all there is but for what lies on a canvas: pages may move.
static Poses TakePoses() {
  Poses all;
  for (const auto& it : Object::FindObjectsOfType<Transform>())
    if (!it->gameObject->GetComponentInParent<Canvas>())
      all[it] = {it->LocalPosition(), it->LocalRotation(), it->LocalScale()};
  return all;
}

TEST_F(Road, StandsStillWhileHeLooksIntoAnotherWindow) {
  const auto lookAway = [&](const char* where) {
    SCOPED_TRACE(where);
    Frame::SetFocused(false);
    // A moment for the game to notice that it has lost the focus. The first poses are taken after
    // that, so movement up to the halt doesn't count.
    world.Run(0.1f);
    const Poses before = TakePoses();
    world.Run(1);
    const Poses after = TakePoses();
    // Goes through what is there after a second and looks for its earlier pose. Something that has
    // appeared meanwhile is a failure too, and has no pose to compare.
    for (const auto& [it, pose] : after) {
      const auto was = before.find(it);
      if (was == before.end()) {
        ADD_FAILURE() << it->Name() << " is new";
        continue;
      }
      const auto& [position, rotation, scale] = was->second;
      EXPECT_LT(Vector3::Distance(position, std::get<0>(pose)), 0.001f) << it->Name();
      EXPECT_LT(Quaternion::Angle(rotation, std::get<1>(pose)), 0.5f) << it->Name();
      EXPECT_LT(Vector3::Distance(scale, std::get<2>(pose)), 0.001f) << it->Name();
    }
    // The focus is given back each time, or the way to the next place would stand still as well.
    Frame::SetFocused(true);
    world.Run(0.1f);
  };
  lookAway("at the base");
  Hold(KeyCode::F, 0.1f);
  world.Run(3);
  lookAway("before the board");
  Until(
      "the level has begun", 30, [] { return LevelManager::Instance()->HasBegun(); },
      KeyCode::Return);
  lookAway("in the lift");
  EnterLevel();
  InputEvents::Press(KeyCode::Mouse0);
  // He is firing, and the button stays down while he looks away, so shots and machines in
  // mid-movement are among what must stand still.
  world.Run(2);
  lookAway("in a fight");
  InputEvents::Release(KeyCode::Mouse0);
  BeatMachines();
  world.Run(1);
  lookAway("as the last one falls");
  Until("the result is told", 20, [] { return RunEndSequence::Instance()->IsActive(); });
  lookAway("before the result");
}

TEST_F(Road, LetsNoBandsOfSunFlashThroughTheLift) {
  const auto shade = [] { return Environment::Active().sunBandShade; };
  Hold(KeyCode::F, 0.1f);
  ChooseLevel();
  const Transform& lift = *RunFlowController::Instance()->transform;
  int fast = 0, flashing = 0;
  float leap = 0;
  for (int i = 0; i < 1200 && IsRiding(); ++i) {
    const Vector3 before = lift.Position();
    const float last = shade();
    world.Step();
    leap = std::max(leap, std::abs(shade() - last));
    // Only frames in which the lift moves a metre or more are counted. In these the shade has to
    // be 0, so that no band of sun sweeps through the cabin.
    if (Vector3::Distance(before, lift.Position()) < 1) continue;  // metres
    ++fast;
    flashing += shade() > 0;
  }
  // Makes sure that there was a fast part at all. Without it the check for flashes would pass on
  // an empty count.
  EXPECT_GT(fast, 20);
  EXPECT_EQ(flashing, 0);
  EXPECT_EQ(shade(), 1) << "in the level";
  // The shade ends at 1 in the level, so it has to pass from 0 to 1 over several frames and not in
  // one.
  EXPECT_LT(leap, 0.5f) << "in a frame, as the whole cabin changes with it";
}

TEST_F(Road, IsShorterForWhoPressesOnTheWay) {
  Hold(KeyCode::F, 0.1f);
  ChooseLevel();
  // With this option the label has to say "Press". A frame is needed before the text is read, so
  // that it follows the change.
  SaveManager::Instance()->options.interactHoldAfterUse = true;
  world.Step();
  EXPECT_EQ(RunFlowController::Instance()->captionLabel->text->text,
            "Press RETURN to get there sooner");
  Hold(KeyCode::Return, 0.1f);
  const float start = Time::time;
  Until("the lift has arrived", 30, [] { return !IsRiding(); });
  EXPECT_LT(Time::time - start, 2.5f) << "and 3.5 without";
}

/// Also whoever hurries, on a slow screen, where the last step of the ride is a wide one.
TEST_F(Road, SeesTheLiftStandStillAroundHim) {
  Hold(KeyCode::F, 0.1f);
  ChooseLevel();
  const Transform& lift = *RunFlowController::Instance()->transform;
  const auto eye = [&] {
    // His eye in the lift's own space. The movement of the lift cancels out there, and only a
    // shift against the cabin remains.
    return lift.InverseTransformPoint(Player().cameraRig->transform->Position());
  };
  InputEvents::Press(KeyCode::Return);
  const Vector3 before = eye();
  float farthest = 0;
  for (int i = 0; i < 600 && IsRiding(); ++i) {
    // Wide frames of 1/30 second, with the key held to hurry the ride, make the last step as large
    // as it gets here.
    world.Step(1 / 30.f);
    farthest = Mathf::Max(farthest, Vector3::Distance(before, eye()));
  }
  EXPECT_FALSE(IsRiding());
  EXPECT_LT(farthest, 0.1f);
}

TEST_F(Road, FollowsAStickFromOneSideToTheOther) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto set = [&](std::string_view element, float value) {
    InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, element)->id, value);
    world.Run(0.5f);
  };
  CallLift();
  // Full right, full left, then the middle, half a second each. The choice has to follow where the
  // stick is now and not add up its movements, so it ends on index 1.
  for (const float way : {1, -1, 0}) set("Left Stick X", way);
  set("A", 1);
  EXPECT_EQ(SaveManager::Run().CurrentFloorChoice()->selectedIndex, 1) << "in the middle again";
}

TEST_F(Road, CanBeGoneWithAController) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto hold = [&](std::string_view element, float seconds) {
    const int id = InputElement::Find(ControllerKind::Joystick, element)->id;
    InputEvents::Set(pad, id, 1);
    world.Run(seconds);
    InputEvents::Set(pad, id, 0);
    // Letting go is followed by half a second of rest, as the board takes no press that comes too
    // soon after another.
    world.Run(0.5f);
  };
  hold("X", 0.1f);
  world.Run(4);
  hold("D-Pad Right", 0.1f);
  // Presses until a level is chosen and then stops, so that further presses don't go to the ride.
  for (int i = 0; i < 20 && !RunMapManager::Instance()->selectedChoice; ++i) hold("A", 0.1f);
  EXPECT_EQ(SaveManager::Run().CurrentFloorChoice()->selectedIndex, 0) << "not the middle one";
  Until("the lift has arrived", 30,
        [] { return !IsRiding() && LevelManager::Instance()->IsBuilt(); });
  hold("X", 0.6f);
  Until("he is in play", 10, [] { return Player().runMode; });
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
  // Pulling out the controller must pause the game by opening the menu, as he can't steer until he
  // has another.
  InputKit::Disconnect(pad);
  world.Run(0.1f);
  EXPECT_TRUE(MenuScreenSet::IsMenuOpen()) << "nothing happens to him while he looks for another";
}

TEST_F(Road, WaitsWhileHeReadsAPageAndTheLevelArises) {
  Hold(KeyCode::F, 0.1f);
  Until(
      "he has chosen", 20,
      [] { return SaveManager::Run().CurrentFloorChoice()->selectedIndex >= 0; }, KeyCode::Return);
  // Escape opens the menu as soon as a way has been chosen, and closes it again. Before that it
  // leads back from the board.
  Hold(KeyCode::Escape, 0.1f);
  EXPECT_TRUE(MenuScreenSet::IsMenuOpen()) << "from the first ride on";
  Hold(KeyCode::Escape, 0.1f);
  Until(
      "the level has begun", 30, [] { return LevelManager::Instance()->HasBegun(); },
      KeyCode::Return);
  Hold(KeyCode::Escape, 0.1f);
  ASSERT_TRUE(MenuScreenSet::IsMenuOpen());
  // The game's time stands still while the menu is open, and yet the level has to be filled after
  // five seconds. Building it must therefore not depend on that time.
  const float then = Time::time;
  world.Run(5);
  EXPECT_EQ(Time::time, then);
  EXPECT_TRUE(LevelManager::Instance()->IsFilled());
}

TEST_F(Road, GoesOnFromAMapThatIsDrawnAnew) {
  Hold(KeyCode::F, 0.1f);
  Until("the board is there", 10, [] { return RunFlowController::Instance()->IsBrowsing(); });
  world.Run(3);  // he looks at a level
  // The board is showing a choice of the old map when the map is replaced. It has to let go of
  // that and offer the new one, or no level could be chosen.
  RunMapManager::Instance()->BuildRunMap();
  world.Run(0.5f);
  Until(
      "a level is chosen", 10, [] { return bool(RunMapManager::Instance()->selectedChoice); },
      KeyCode::Return);
}

TEST_F(Road, LetsNobodyChooseWhileAnotherRunIsOnItsWay) {
  CallLift();
  RunCommand("StartNewRun");
  // The command has put a new run on its way. A press in this gap must not select a level for
  // either run.
  Hold(KeyCode::Return, 0.1f);
  EXPECT_FALSE(SaveManager::Run().HasSelectedLevel());
}

TEST_F(Road, LeadsThroughASingleLevelToTheMenu) {
  // These are static and are read when the game starts from the menu, so they are set before the
  // scene loads.
  RunStartPage::isPending = true;
  RunStartPage::chosenFloor = Resources::Load<FloorDefinition>("levels/floor-2");
  RunStartPage::chosenPlace = Resources::Load<RewardDefinition>("levels/kiln");
  SceneManager::LoadSceneNow("menu");
  SaveManager::Instance()->SetRunAside();  // as its page does
  LeaveMenu();
  EXPECT_FALSE(ShopCounter::Instance()->probe->condition()) << "it would be gone with the level";
  EnterLevel();
  for (const RunModifier& wish : RunMapManager::Instance()->selectedChoice->modifiers)
    EXPECT_EQ(wish.reward, 0) << "nobody pays for " << wish.title;
  const int money = Profile().currency;
  const auto coins = world.Spawn("props/coins", Player().transform->Position());
  world.Run(1);
  // Some of the coins disappear as he picks them up, yet his account stays the same: a level
  // played by itself pays nothing.
  EXPECT_LT(coins->GetComponentsInChildren<TokenPickup>().size(), 4u) << "he takes them up";
  EXPECT_EQ(Profile().currency, money) << "he could fetch them again and again";
  BeatMachines();
  const auto speaks = [] { return OverlayCaptionPanel::Instance()->IsOverlayActive(); };
  Until("the lift speaks", 2, speaks);
  // Stops at the frame in which the loader begins. By then the lift must have finished speaking.
  for (int frame = 0; frame < 900 && !SceneLoader::Instance()->isLoading; ++frame) world.Step();
  EXPECT_FALSE(speaks()) << "he goes before he can read it";
  Until("the menu is there", 20, [] { return bool(MainMenuController::Instance()); });
  EXPECT_EQ(RunInventory::Instance()->record.activity.timerRestarts, 1) << "as its machines count";
}

TEST_F(Road, WaitsForWhoGoesToTheMenu) {
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  const int seed = RunMapManager::Instance()->selectedChoice->seed;
  Hold(KeyCode::Escape, 0.1f);
  const auto pause = MenuScreenSet::Instance();
  pause->ShowEndRunDialog();
  pause->confirmDialog->Confirm();
  Until("the menu is there", 20, [] { return bool(MainMenuController::Instance()); });
  world.Run(1);
  MainMenuController::Instance()->Play();
  Until("he is back", 20, IsSeen);
  // Needs no F before it: the level chosen earlier is still selected, so ChooseLevel returns at
  // once and the lift goes on with it.
  EnterLevel();
  // The same seed means that it is the same level, kept for him while he was in the menu.
  EXPECT_EQ(RunMapManager::Instance()->selectedChoice->seed, seed);
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 1);

  Hold(KeyCode::Escape, 0.5f);
  // The blur behind the menu has to work after the scenes were loaded a second time, so its
  // picture must be the one now in use.
  const auto picture = PostProcessFeedbackDriver::FeedbackVolume()->profile();
  EXPECT_GT(picture->GetSetting<DepthOfField>()->focalLength.value, 1) << "blurred, as before";
}

TEST_F(Road, BeginsAnewForWhoDies) {
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  SaveManager::CurrentRun()->floor = 1;
  Until("he is dead", 20, [] {
    // The condition strikes again in every round until he is dead, so the test doesn't rely on the
    // first blow getting through.
    Player().GetComponent<HealthComponent>()->TakeDamage(1000);
    return Player().IsDead();
  });
  // Return is pressed from the start of the ride. Afterwards he has a new run on floor 1 with full
  // health, and just one lost run on record.
  RideToNextRun();
  for (const auto& lamp : BaseSceneSwitchboard::Instance()->levelObjects)
    EXPECT_FALSE(lamp->activeSelf()) << "it leads to a seat where there is nothing to do yet";
  EXPECT_NEAR(PlayerStartAnchor::Instance()->transform->EulerAngles().y, 90, 1) << "it looks aside";
  EXPECT_EQ(RunInventory::Instance()->record.runsLost, 1);
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 1);
  EXPECT_EQ(Player().HealthFraction(), 1);
  Until("the next defeat is told of more shortly", 20, [] {
    return FirstEncounterTracker::Instance()->HasSeen(CaptionSettings::Instance()->runOver);
  });
  Hold(KeyCode::F, 0.1f);
  Until("the lift is called from where he stands", 3, [] { return IsRiding(); });
  // The offer slides in from the side, so its x has to come below 1 before he can read it.
  const auto offer = RunResultsPresenter::Instance()->choicePanelAnimator->transform->Find("Slide");
  Until("he reads what he may choose", 5, [&] { return offer->LocalPosition().x < 1; });
}

TEST_F(Road, EndsForWhoGivesUpWhateverFallsAfterwards) {
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  const auto lesson = CaptionSettings::Instance()->introductionOtherHand;
  // This caption waits for something he never does. Giving up has to get past it all the same.
  FirstEncounterTracker::Instance()->Show(lesson, false, true);  // waits for what he won't do
  world.Run(5);
  Player().damageHandler->EndRunWithoutDeath();
  EXPECT_FALSE(MenuScreenSet::CanKeepRun()) << "the pause would promise him that it waits for him";
  EXPECT_FALSE(Player().damageHandler->ApplyDamage({.amount = 1})) << "or that would have ended it";
  // The machines fall after he has given up. That must neither clear the level nor take him to
  // floor 2, though an empty level would otherwise be a victory.
  BeatMachines();
  world.Run(0.1f);
  EXPECT_FALSE(LevelManager::Instance()->levelCleared);
  world.Run(0.5f);
  EXPECT_EQ(HudManager::Instance()->mainGroup->Alpha(), 0);
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 1);
  Until("the lift brings him on", 20, IsRiding, KeyCode::Return);
}

TEST_F(Road, ForgetsTheWishesOfALevelThatWasGivenUpInTheLift) {
  Hold(KeyCode::F, 0.1f);
  RideToLevel();
  const Ref<GameObject> wishes = PlayerStartAnchor::Instance()->startDisplay;
  EXPECT_TRUE(wishes->activeInHierarchy());
  Player().damageHandler->EndRunWithoutDeath();
  // He waits 150 frames before he hurries, so the ride is seen both at its own pace and shortened.
  RideToNextRun(150);
  EXPECT_FALSE(wishes->activeInHierarchy());
}

/// From the menu on, with random keys at every change; `playtest --restless` and `--damaged` play
/// more of these.
TEST(Evening, GoesOnWhateverIsPressedOrDamaged) {
  // Expects an empty text back. If it isn't empty, it appears in the failure.
  EXPECT_EQ(PlayRestlessly(3, 2), "");
  EXPECT_EQ(PlayRestlessly(8, 2, true), "");
}

/// Draws now and then: what a game keeps on the card shows all the same, and much sooner.
class SparingDevice : public Device {
 public:
  Vector2 TargetSize() const override { return device_->TargetSize(); }
  bool Compile(const Shader& shader, int pass, const std::vector<std::string>& words) override {
    return device_->Compile(shader, pass, words);
  }
  void Upload(const Texture& texture) override { device_->Upload(texture); }
  void Upload(const Mesh& mesh) override { device_->Upload(mesh); }
  DeviceCounts Count() const override { return device_->Count(); }
  const std::string& Name() const override { return device_->Name(); }

 protected:
  void Run(std::span<const Command> commands) override {
    // Commands of 19 out of 20 frames are dropped here. The inner device runs the rest through its
    // own Execute.
    if (Time::frameCount % 20 == 0) device_->Execute(commands);
  }

 private:
  const std::unique_ptr<Device> device_ = MakeOpenGLDevice();
};

TEST_F(Road, LeavesNothingOnTheCard) {
  Screen::OpenOffscreen(32, 18);
  if (Device::Get().IsIdle()) GTEST_SKIP() << "no OpenGL here";
  // The old device has to go first. The new one is created before Set receives it, so without this
  // line two would exist for a moment.
  Device::Set(nullptr);
  Device::Set(std::make_unique<SparingDevice>());
  Hold(KeyCode::F, 0.1f);
  Until(
      "the level is there", 40, [] { return !IsRiding() && LevelManager::Instance()->IsBuilt(); },
      KeyCode::Return);
  const auto comeBack = [&] {
    MainMenuController::ReturnToMainMenu();
    Until("the menu is there", 20, [] { return bool(MainMenuController::Instance()); });
    LeaveMenu();
    world.Run(1);
    return Device::Get().Count();
  };
  // The first round may still load what is needed only once, so its count is ignored and the
  // second is the measure. After three more rounds there may be one more of each kind at most:
  // something left behind every time would add three.
  comeBack();
  const DeviceCounts before = comeBack();
  comeBack();
  comeBack();
  const DeviceCounts after = comeBack();
  // Shows that the device really counts, as the limits below would also hold if everything were
  // zero.
  EXPECT_GT(before.textures, 20);
  EXPECT_LE(after.textures, before.textures + 1);
  EXPECT_LE(after.buffers, before.buffers + 1);
  EXPECT_LE(after.framebuffers, before.framebuffers + 1);
  Screen::Close();
}

/// The player's files outlive his game.
class LeftRoad : public Road {
 protected:
  // Folder is static, so it can be called here, before any part of this object exists.
  LeftRoad() : Road(Folder()) {}
  ~LeftRoad() override {
    // Writes that are still waiting need the folder, so they are finished before it is removed.
    // The path is changed first, too, so that nothing is written there later.
    BackgroundWorker::FinishWrites();
    Frame::Reset();
    Application::SetPersistentDataPath("");
    std::filesystem::remove_all(Folder());
  }

  static Ref<ContentDefinition> Falcon() {
    return Resources::Load<ContentDefinition>("weapons/falcon");
  }

  /// Nobody is told that the game ends; the next one finds what was stored.
  void EndByForce() {
    // Lets writes that have been handed over reach the disk, but asks for no new ones. The new
    // game begins in the same folder and sees just what had been stored by then.
    BackgroundWorker::FinishWrites();
    Frame::Reset();
    Application::SetPersistentDataPath(Folder());
    Begin();
  }
  void CloseWindow() {
    // Here the game is told that it ends and can still settle accounts, unlike with EndByForce
    // alone.
    Frame::Quit();
    EndByForce();
  }

 private:
  // The process number keeps tests that run at the same time out of each other's folders.
  static std::string Folder() { return Text(testing::TempDir(), "road", getpid()); }
};

TEST_F(LeftRoad, GoesOnAtTheNextStart) {
  Hold(KeyCode::F, 0.1f);
  ChooseLevel();
  EndByForce();  // in the lift: he may choose once more
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  const int seed = RunMapManager::Instance()->selectedChoice->seed;

  Player().AcquireItem(Falcon());
  // These 5 are added directly and stay his. The coins below are found in the level, and since he
  // will play it again from its beginning, they are taken back when he quits.
  SaveManager::Instance()->AddCurrency(5);
  world.Spawn("props/coins", Player().transform->Position());
  world.Run(2);
  EXPECT_GT(SaveManager::Instance()->profile.currency, 5);
  const auto healthSamples = [] {
    return SaveManager::CurrentRun()->statistics.healthSamples.size();
  };
  Player().damageHandler->ApplyDamage({.amount = 30});
  const auto samples = healthSamples();
  Frame::Quit();
  EXPECT_EQ(SaveManager::Instance()->profile.currency, 5) << "the menu tells what he will have";
  EndByForce();  // its machines go too, but that is no victory
  // The damage he took has left its sample, and the next start adds exactly one more. That one has
  // to match the health he then begins with.
  EXPECT_EQ(healthSamples(), samples + 1) << "he begins anew, and nobody has healed him before";
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 1);
  EnterLevel();
  EXPECT_EQ(SaveManager::CurrentRun()->statistics.healthSamples.back().value,
            Player().damageHandler->health);
  EXPECT_EQ(SaveManager::Instance()->profile.currency, 5) << "its coins lie there again";
  EXPECT_FALSE(Player().SequenceContains(Falcon())) << "and so does what he took";
  EXPECT_EQ(RunMapManager::Instance()->selectedChoice->seed, seed);

  const int reward = RunMapManager::Instance()->selectedChoice->Earnings();
  // He wins with hardly any health left. After the restart it has to be one half, the same rest
  // that he gets between levels when he stays.
  Player().damageHandler->health = 2;
  auto& objectives = RunMapManager::Instance()->selectedChoice->modifiers;
  // The name is stored as text now, because the objectives belong to a game that is ended before
  // it is used.
  const std::string met = objectives.front().definition->Name();
  for (RunModifier& objective : objectives) objective.Complete();
  BeatMachines();
  world.Run(0.1f);
  // The level is won but its result hasn't been shown. Reward, floor and achievements must already
  // be stored.
  EndByForce();  // before he has seen the result
  EXPECT_TRUE(SteamClient::IsAchieved(met));
  EXPECT_TRUE(SteamClient::IsAchieved("ALL_OBJECTIVES"));
  EXPECT_EQ(Player().damageHandler->HealthFraction(), 0.5f) << "he has rested as if he had stayed";
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 2);
  EXPECT_GE(SaveManager::Instance()->profile.currency, 5 + reward);
  Hold(KeyCode::F, 0.1f);
  EnterLevel();

  const int had = SaveManager::Instance()->profile.currency;
  const int next = RunMapManager::Instance()->selectedChoice->Earnings();
  constexpr int kDropped = 1000;
  // Placed 20 metres above him, so that it can't have reached him in the single frame before the
  // window closes. Its 1000 coins have to be paid nevertheless.
  world.Spawn("props/loose-coin", Player().transform->Position() + Vector3::Up * 20)
      ->GetComponent<TokenPickup>()
      ->tokenCount = kDropped;
  BeatMachines();
  world.Step();
  CloseWindow();  // in the frame in which the last one falls
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 3);
  EXPECT_GE(SaveManager::Instance()->profile.currency, had + next + kDropped) << "it flew to him";
}

// Counts as dead but stays registered, like a machine that has been beaten and is still falling.
// With it the level has no living enemy and yet isn't over.
struct LastWreck : LiveActorRegistry {
  bool IsDead() const override { return true; }
  TYPE(LastWreck, LiveActorRegistry)
};
DESCRIBE(LastWreck)

TEST_F(LeftRoad, HasWonOnceTheLastOneLiesThere) {
  constexpr int kFound = 5;
  // Runs the same victory with different ways to leave. Both have to take him to the next floor
  // and pay the level's reward on top of what he found.
  const auto expectVictory = [&](auto leave) {
    const int floor = SaveManager::Run().floor, money = Profile().currency;
    EnterLevel();
    const auto machines = LiveActorRegistry::LiveActors();
    // Registered after the list was copied, so the loop below doesn't destroy it with the others.
    LiveActorRegistry::Register(world.Create<LastWreck>());
    for (LiveActorRegistry& machine : Alive(machines)) Object::Destroy(machine.gameObject);
    world.Run(1);
    EXPECT_FALSE(LevelManager::IsLevelOver());
    SaveManager::Instance()->AddCurrency(kFound);
    // The amount is added to the account and to what was found in this level, as if he had picked
    // it up. Leaving an unfinished level would take it away again.
    SaveManager::Run().foundCurrency += kFound;
    leave();
    EXPECT_EQ(SaveManager::Run().floor, floor + 1);
    EXPECT_GT(Profile().currency, money + kFound) << "it pays, too";
  };
  Hold(KeyCode::F, 0.1f);
  expectVictory([&] {
    // The panel for the item is still open when the window closes. He hasn't confirmed it, but the
    // item must be in the stored run.
    HudManager::Instance()->itemInfoPanel->ShowItem(Falcon(), 1, {});
    CloseWindow();
  });
  EXPECT_TRUE(SaveManager::Run().HasEntryFor(Falcon())) << "he still read of it";
  Hold(KeyCode::F, 0.1f);
  expectVictory([&] {
    Hold(KeyCode::Escape, 0.1f);
    // Once only the wreck is left, the menu must not offer to give up.
    EXPECT_FALSE(MenuScreenSet::Instance()->giveUpRow->activeSelf()) << "he would lose a won level";
    MenuScreenSet::Instance()->ShowEndRunDialog();
    MenuScreenSet::Instance()->confirmDialog->Confirm();
    Until("the menu is there", 20, [] { return bool(MainMenuController::Instance()); });
  });
  world.Run(1);
  MainMenuController::Instance()->Play();
  Until("he is back", 20, IsSeen);
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
}

TEST_F(LeftRoad, BeginsAnewForWhoLeavesWhenHeHasLost) {
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  world.Run(1);  // he glides on for a while
  world.Spawn("props/coins", Player().transform->Position());
  world.Run(0.5f);
  // Read after he has picked up the coins and before he dies. The lost run is over and its level
  // won't be played again, so here the coins remain his.
  const int money = SaveManager::Instance()->profile.currency;
  Until("he is dead", 20, [] {
    Player().GetComponent<HealthComponent>()->TakeDamage(1000);
    return Player().IsDead();
  });
  world.Run(2);
  CloseWindow();
  EXPECT_TRUE(SteamClient::IsAchieved("RUN_OVER"));
  EXPECT_FALSE(SaveManager::CurrentRun()->runOver);
  EXPECT_FALSE(SaveManager::CurrentRun()->HasSelectedLevel()) << "he would play the lost level";
  EXPECT_EQ(SaveManager::Instance()->profile.currency, money);
}

TEST_F(LeftRoad, OffersTheNextSegmentToWhoLeavesBeforeIt) {
  RunRecord& run = *SaveManager::CurrentRun();
  // Makes this the last floor of a segment. The columns are built anew so that the map matches it.
  run.floor = run.SegmentLength();
  run.columns.clear();
  RunMapManager::Instance()->BuildRunMap();
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
  BeatMachines();
  world.Run(1);
  // Picked up after the level was won and the segment marked as complete. It still has to go into
  // the run that is stored.
  Player().AcquireItem(Falcon());
  EXPECT_TRUE(SaveManager::CurrentRun()->segmentComplete);
  Until(
      "he reads how it went", 20, [] { return RunEndSequence::Instance()->IsActive(); },
      KeyCode::F);
  CloseWindow();
  EXPECT_TRUE(SaveManager::CurrentRun()->HasEntryFor(Falcon())) << "he found it when all was over";
  // At the next start the segment must have been closed and the following one be open to choose
  // from, with no level selected yet.
  EXPECT_FALSE(SaveManager::CurrentRun()->segmentComplete);
  EXPECT_FALSE(SaveManager::CurrentRun()->HasSelectedLevel()) << "he may choose";
  Hold(KeyCode::F, 0.1f);
  EnterLevel();
}

TEST_F(LeftRoad, UnlocksNothingByATrial) {
  const auto names = [] { return SaveManager::Instance()->profile.ownedNames; };
  const auto owned = names();
  const auto beaten = RunInventory::Instance()->GetDiscoveries().size();
  const int rooms = RunInventory::Instance()->record.activity.roomsEntered;
  const int money = SaveManager::Instance()->profile.currency;
  // With his run set aside, whatever happens in the duel belongs to the trial. The values taken
  // above are the ones that must come back.
  SaveManager::Instance()->SetRunAside();  // as the menu does
  SceneManager::LoadSceneNow("great/duel");
  world.Run(1);
  EXPECT_GT(RunInventory::CurrentStatistics()->elapsed, 0) << "else its end draws no lines";
  EXPECT_FALSE(RunInventory::CurrentStatistics()->healthSamples.empty());
  world.Spawn("enemies/dart/dart")->GetComponent<DamageableBody>()->Kill();
  // The trial does keep statistics of its own, since its result page draws them. It just must not
  // pass them on to his record.
  EXPECT_EQ(RunInventory::CurrentStatistics()->eventTimes.size(), 1u) << "its end tells of deeds";
  const auto machines = EnemyBase::LiveEnemies();
  for (EnemyBase& machine : Alive(machines)) machine.Die();
  // Tries the other ways to leave a trace as well: a counter, a room and coins, beside the kills
  // above.
  RunInventory::Instance()->IncrementCounter(FindKind::Weapon);  // from a stand
  RunInventory::Instance()->CountRoomEntered();
  const auto coins = world.Spawn("props/coins", Player().transform->Position());
  world.Run(1);
  EXPECT_LT(coins->GetComponentsInChildren<TokenPickup>().size(), 4u) << "he takes them up";
  // Checked twice: after the return to the menu for what the game holds in memory, and after a
  // forced end for what was written to the files.
  const auto expectNothing = [&] {
    EXPECT_EQ(SaveManager::Instance()->profile.currency, money);
    EXPECT_EQ(RunInventory::Instance()->record.activity.counters[FindKind::Weapon], 0);
    EXPECT_EQ(RunInventory::Instance()->record.activity.roomsEntered, rooms);
    EXPECT_EQ(names(), owned);
    EXPECT_EQ(RunInventory::Instance()->GetDiscoveries().size(), beaten);
  };
  MainMenuController::ReturnToMainMenu();
  Until("the menu is there", 20, [] { return bool(MainMenuController::Instance()); });
  world.Run(1);
  expectNothing();
  EndByForce();
  expectNothing();

  // The same scene without setting the run aside. Here a kill does add a discovery, which shows
  // that the checks above could have failed.
  SceneManager::LoadSceneNow("great/duel");  // as a part of his run
  world.Run(1);
  EnemyBase::LiveEnemies().front()->Die();
  world.Run(1);
  EXPECT_GT(RunInventory::Instance()->GetDiscoveries().size(), beaten);
}

}  // namespace
}  // namespace halvorn
