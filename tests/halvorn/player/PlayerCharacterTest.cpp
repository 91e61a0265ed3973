#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "tests/halvorn/Arena.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

class Character : public Arena {
 protected:
  bool CanWalk() {
    world.Run(0.5f);
    const Vector3 before = Position();
    Walk(0.5f);
    return Vector3::Distance(Position(), before) > 1;
  }
};

TEST_F(Character, IsFreeWhenTheLastOfThoseWhoHoldHimLetsGo) {
  using Hold = void (PlayerCharacter::*)(bool);
  const std::pair<const char*, Hold> holds[] = {
      {"a menu", &PlayerCharacter::SetMenuOpen},
      {"a view lock", &PlayerCharacter::SetViewLocked},
      {"a detached eye", &PlayerCharacter::SetCameraDetached},
      {"a suspension", &PlayerCharacter::SetControlSuspended}};
  for (const auto& [name, hold] : holds) {
    ((*player).*hold)(true);
    EXPECT_FALSE(CanWalk()) << name;
    player->LockControl();
    ((*player).*hold)(false);
    EXPECT_FALSE(CanWalk()) << name << " and a lock";
    player->UnlockControl();
    EXPECT_TRUE(CanWalk()) << name;
  }
}

/// As when a level ends while he enters the signs of a terminal.
TEST_F(Character, TakesNoWeaponsUpWhileSomethingElseHoldsHim) {
  player->LockControl();
  player->SetControlSuspended(true);
  player->UnlockControl();
  EXPECT_TRUE(player->weaponsDisabled);
  player->EnableWeapons();
  player->LockControl();
  player->UnlockControl();
  EXPECT_FALSE(player->weaponsDisabled);
}

/// One slip in the registry, and the game was gone.
TEST_F(Character, IsSomebodyWhereNobodyIsListed) {
  ItemRegistry::Instance()->characters.clear();
  player->characterDefinition = nullptr;
  LogCapture log;
  player->SetupForMode(true, true);
  EXPECT_TRUE(player->characterDefinition);
  EXPECT_TRUE(log.Contains("has no characters"));
  EXPECT_TRUE(CanWalk());
}

TEST_F(Character, StandsWhereHeIsLocked) {
  player->motor->SetPosition({0, 3, 0});
  player->LockControl();
  player->motor->AddForce({0.4f, 0, 0});
  world.Run(1);
  EXPECT_LT(Vector3::Distance(Position(), {0, 3, 0}), 0.01f);
  player->UnlockControl();
  world.Run(1);
  EXPECT_TRUE(player->motor->Grounded());
}

TEST_F(Character, PlaysNoLongerForBeingPaused) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>();
  world.Run(1);
  const float& played = SaveManager::Run().playTime;
  const float before = played;
  EXPECT_GT(before, 0.9f);
  Time::timeScale = 0;
  world.Run(5);
  EXPECT_EQ(played, before);
}

TEST_F(Character, SeesAsMuchAcrossANarrowPicture) {
  const auto width = [this](float aspect) {
    player->mainCamera->SetAspect(aspect);
    world.Step();
    return std::tan(player->mainCamera->fieldOfView / 2 * Mathf::kDeg2Rad) * aspect;
  };
  EXPECT_NEAR(width(4 / 3.f), width(16 / 9.f), 0.001f);
  EXPECT_GT(width(21 / 9.f), width(16 / 9.f));
}

TEST_F(Character, SeesAsWideAsHeChoosesWhilePaused) {
  world.Create<SaveFiles>();
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto lens = [this] { return player->mainCamera->fieldOfView; };
  world.Run(1);
  const float usual = lens();
  Time::timeScale = 0;
  options.fieldOfView = 110;
  world.Step();
  const float wide = lens();
  EXPECT_GT(wide, usual + 20);
  Time::timeScale = 1;
  world.Run(1);
  EXPECT_NEAR(lens(), wide, 0.01f);
}

TEST_F(Character, SeesWiderInTheTimeThatItTakes) {
  const auto lens = [this] { return player->mainCamera->fieldOfView; };
  const float from = lens();
  player->OverrideCameraZoom(1, 100);
  world.Run(0.5f);
  const float half = lens();
  world.Run(1);
  EXPECT_GT(lens(), from + 10);
  EXPECT_NEAR((half - from) / (lens() - from), 0.5f, 0.1f);
}

/// Whoever steps back out of a level touches the edge of the way, and hung there.
TEST_F(Character, GlidesOffAnySlopeWhenHeIsOutside) {
  constexpr float kJustTooSteep = 45.5f;  // degrees
  Box({0, 2, 0}, {20, 1, 40}, {0, 0, kJustTooSteep});
  player->SetupForMode(true);
  player->SetActiveState(true);
  player->motor->SetPosition({0, 3, 0});
  Aim({2, 4.8f, 10});  // a little uphill
  Walk(0.5f);
  EXPECT_GT(Position().z, 5);
}

TEST_F(Character, RisesOutsideTheHallsWithJetsToo) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Jets"));
  player->SetActiveState(true);
  const float height = Position().y;
  InputEvents::SetAction("Jump");
  world.Run(2);
  EXPECT_GT(Position().y, height + 5);
}

TEST_F(Character, RisesWithoutAJumpWithTheKite) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Kite"));
  InputEvents::SetAction("Jump");
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    EXPECT_FALSE(player->hub->Jump.IsActive()) << "machines would hear it";
  }
  EXPECT_GT(Position().y, 3);
}

/// Each change of state writes the values of his parts anew, but not what is going on in them.
TEST_F(Character, IsHeldAndShakenOnWhenHisStateChanges) {
  player->inputHandler->inputAllowed = false;
  player->cameraRig->shakeStrength = 2;
  player->SetRigState("Aloft");
  player->SetRigState(PlayerState::kDefault);
  EXPECT_FALSE(player->inputHandler->inputAllowed);
  EXPECT_EQ(player->cameraRig->shakeStrength, 2);
}

TEST_F(Character, NeitherFightsNorJumpsAtTheBase) {
  player->SetupForMode(false);
  EXPECT_TRUE(player->weaponsDisabled);
  InputEvents::SetAction("Jump");
  world.Run(0.3f);
  EXPECT_TRUE(player->motor->Grounded());
  InputEvents::SetAction("Jump", 0);
  player->SetupForMode(true);
  player->EnableWeapons();
  InputEvents::SetAction("Jump");
  world.Run(0.3f);
  EXPECT_GT(Position().y, 1);
}

TEST_F(Character, IsTakenOutOfPlayWhenHeFallsOutOfTheLevel) {
  for (float height : {0.f, -10.f, 5.f}) {
    auto room = world.Create<Room>({300, height, 0});
    level->levelRooms.push_back(room);
  }
  player->SetKillHeightBelowRooms();
  player->motor->SetPosition({300, -80, 100});
  world.Step();
  EXPECT_FALSE(player->outOfPlay);
  player->motor->SetPosition({300, -91, 100});
  world.Step();
  EXPECT_TRUE(player->outOfPlay);
  const float height = Position().y;
  world.Run(1);
  EXPECT_NEAR(Position().y, height, 0.5f) << "he floats";
  player->ClearKillHeight();
  player->SetActiveState(false);
  world.Run(0.5f);
  EXPECT_LT(Position().y, height - 1);
}

TEST_F(Character, KnowsWhoFliesInAndOutOfHisRoom) {
  const auto room = world.Create<Room>();
  room->moduleVolume.size = ModuleSize::Medium;
  const auto machine = world.Create<StunnableBody>();
  for (const float distance : {100, 10, 100}) {
    machine->transform->SetPosition({0, 5, distance});
    world.Step();
    EXPECT_EQ(room->bodies.size(), distance < 16 ? 1u : 0u) << distance;
  }
}

/// The lift between levels takes him along.
TEST_F(Character, SeesNoJerksWhileSomethingCarriesHim) {
  auto lift = world.Create("Lift");
  player->transform->SetParent(lift->transform);
  Box({0, -0.5f, 0}, {4, 1, 4})->transform->SetParent(lift->transform);
  for (int frame = 0; frame < 120; ++frame) {
    const float before = player->cameraRig->transform->Position().y;
    lift->transform->SetPosition(Vector3::Up * (frame * 0.05f));
    world.Step();
    if (frame > 30) {
      EXPECT_NEAR(player->cameraRig->transform->Position().y - before, 0.05f, 0.01f);
    }
  }
}

/// All that he has when the level ends, in the order of his places.
std::vector<std::pair<std::string, float>> Belongings() {
  std::vector<std::pair<std::string, float>> all;
  for (const auto& holder : PlayerCharacter::Instance()->GetItemSequence())
    all.emplace_back(holder->heldItem->Id(), holder->ammo);
  return all;
}

TEST(RunEnd, MakesANewPlayerWhoHasWhatTheOldOneHad) {
  for (const bool isWon : {true, false}) {
    World world;
    BeginRun();
    const auto level = world.Create<LevelManager>();
    const auto items = world.Create<ItemPoolManager>();
    world.Run(0.1f);
    const auto old = PlayerCharacter::Instance();
    old->SetupForMode(true, true);
    const auto first = Belongings();
    old->GetEquipSlot(1)->SetAmmo(7);
    for (const auto& item : items->pool)
      if (const auto gadget = dynamic_cast<StatModifierDefinition*>(item.Get());
          gadget && gadget->statFlag && old->carriedItems.empty())
        old->AcquireItem(item);
    ASSERT_EQ(old->carriedItems.size(), 1u);
    const auto last = Belongings();
    old->damageHandler->health = 4;
    ItemPoolManager::BuildOwnedRecords();
    level->levelCleared = isWon;
    level->runLost = !isWon;
    old->TearDownRunEnd();
    if (!isWon) SaveManager::Instance()->StartNewRun();
    world.Run(0.5f);

    const auto player = PlayerCharacter::Instance();
    ASSERT_TRUE(player);
    EXPECT_FALSE(old);
    EXPECT_FALSE(player->runMode);
    EXPECT_TRUE(player->viewLocked) << "he reads the board";
    player->SetupForMode(true);
    EXPECT_EQ(player->damageHandler->HealthFraction(), isWon ? 0.5f : 1) << "half of it at least";
    EXPECT_EQ(Belongings(), isWon ? last : first);
  }
}

TEST(RunEnd, GivesHimWhatHeTookOnlyIfHeHasWon) {
  World world;
  SceneManager::LoadSceneNow("run");
  const auto level = world.Create<LevelManager>();
  world.Run(0.1f);
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true, true);
  level->timeRunning = true;
  player->AcquireItem(Resources::Load<ContentDefinition>("weapons/falcon"));
  const auto isKept = [] {
    SaveManager::Instance()->AddCurrency(1);  // which stores the run
    return std::ranges::count(SaveManager::Run().loadout, "falcon", &ContentIdEntry::contentId) > 0;
  };
  EXPECT_FALSE(isKept());
  level->levelCleared = true;
  EXPECT_TRUE(isKept());
}

TEST(RunEnd, LetsHimTakeAlongWhatHeBuysAtTheBase) {
  for (const bool isFirstLevel : {true, false}) {
    World world;
    BeginRun();
    world.Run(0.1f);
    const int place = static_cast<int>(WeaponSlotKind::Weapon1);
    RunRecord& run = SaveManager::Run();
    run.loadoutSaved = !isFirstLevel;
    if (!isFirstLevel) run.loadout = {{"finch", Text(place)}, {"flock", Text(place + 1)}};
    const auto player = PlayerCharacter::Instance();
    player->AcquireItem(Resources::Load<ContentDefinition>("weapons/falcon"));
    player->SetupForMode(true, true);
    for (const char* weapon : {"falcon", "finch", "flock"})
      EXPECT_TRUE(
          player->SequenceContains(Resources::Load<ContentDefinition>(Text("weapons/", weapon))))
          << weapon << (isFirstLevel ? " in the first level" : " later");
  }
}

TEST(RunEnd, AddsWhatHeBuysToWhatIsLeftOfIt) {
  for (const int hand : {0, 1, -1}) {  // the one that it was in; or he had put it away
    World world;
    BeginRun();
    world.Run(0.1f);
    const int place = static_cast<int>(WeaponSlotKind::Weapon1);
    const auto goldfinch = Resources::Load<ContentDefinition>("weapons/goldfinch");
    RunRecord& run = SaveManager::Run();
    run.loadoutSaved = true;
    run.items = {{"goldfinch", 10}};
    run.loadout = {{hand == 0 ? "goldfinch" : "jay", Text(place)},
                   {hand == 1 ? "goldfinch" : "finch", Text(place + 1)}};
    const auto player = PlayerCharacter::Instance();
    player->AcquireItem(goldfinch);
    player->SetupForMode(true, true);
    float sum = 0;
    for (const auto& holder : player->GetItemSequence())
      if (holder->heldItem == goldfinch) sum += holder->ammo;
    EXPECT_EQ(sum, 10 + goldfinch->StartingAmmo()) << hand;
  }
}

TEST(RunEnd, GivesOneHandTheShotsThatTheOtherPutsAway) {
  World world;
  BeginRun();
  world.Run(0.1f);
  const auto goldfinch = Resources::Load<ContentDefinition>("weapons/goldfinch");
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true, true);
  const auto left = player->GetEquipSlot(0), right = player->GetEquipSlot(1);
  left->Equip(goldfinch, 20);
  right->Equip(goldfinch, 5);
  player->PutAway(*left);
  left->Equip(Resources::Load<ContentDefinition>("weapons/finch"));
  EXPECT_EQ(right->ammo, 25);
  EXPECT_EQ(SaveManager::Run().AmountLeft("goldfinch"), 25);
}

// A run from a version of the game that had other weapons.
TEST(RunEnd, ArmsHimAnewWhenNoWeaponOfHisExistsAnyMore) {
  for (const bool isOneLeft : {false, true}) {
    World world;
    BeginRun();
    world.Run(0.1f);
    const int place = static_cast<int>(WeaponSlotKind::Weapon1);
    RunRecord& run = SaveManager::Run();
    run.loadoutSaved = true;
    run.loadout = {{"forgotten", Text(place)}};
    if (isOneLeft) run.loadout.push_back({"jay", Text(place + 1)});
    const auto player = PlayerCharacter::Instance();
    player->SetupForMode(true, true);
    const auto& own = player->characterDefinition->startingItems;
    EXPECT_EQ(player->SequenceContains(own.front()), !isOneLeft);
  }
}

TEST(RunEnd, PutsAwayWhatHeBuysWhileHisHandsAreFull) {
  World world;
  BeginRun();
  world.Run(0.1f);
  RunRecord& run = SaveManager::Run();
  run.loadoutSaved = true;
  int place = static_cast<int>(WeaponSlotKind::Weapon1);
  for (const char* weapon : {"finch", "flock", "jay", "heron"})
    run.loadout.push_back({weapon, Text(place++)});
  const auto cicada = Resources::Load<ContentDefinition>("weapons/cicada");
  PlayerCharacter::Instance()->AcquireItem(cicada);
  PlayerCharacter::Instance()->SetupForMode(true, true);
  EXPECT_FALSE(PlayerCharacter::Instance()->SequenceContains(cicada));
  EXPECT_EQ(std::ranges::find(run.items, "cicada", &RunItemEntry::itemId)->amount,
            cicada->StartingAmmo());
}

TEST(RunEnd, LeavesWhatHeBoughtInItsHandAlsoIfHeLeavesTheGame) {
  World world;
  BeginRun();
  world.Run(0.1f);
  RunRecord& run = SaveManager::Run();
  run.loadoutSaved = true;
  run.items = {{"flock", 8}};  // put away; the fourth hand is free
  int place = static_cast<int>(WeaponSlotKind::Weapon1);
  for (const char* weapon : {"finch", "jay", "heron"})
    run.loadout.push_back({weapon, Text(place++)});
  const auto cicada = Resources::Load<ContentDefinition>("weapons/cicada");
  PlayerCharacter::Instance()->AcquireItem(cicada);

  SceneManager::LoadSceneNow("run");
  world.Run(0.1f);
  PlayerCharacter::Instance()->SetupForMode(true, true);
  EXPECT_EQ(PlayerCharacter::Instance()->GetEquipSlot(3)->heldItem, cicada);
}

TEST(RunEnd, KeepsEachShotOfWhatHeHasInTwoHands) {
  World world;
  BeginRun();
  world.Run(0.1f);
  const auto goldfinch = Resources::Load<ContentDefinition>("weapons/goldfinch");
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true, true);
  player->GetEquipSlot(0)->Equip(goldfinch, 15);
  player->GetEquipSlot(2)->Equip(goldfinch, 40);
  ItemPoolManager::BuildOwnedRecords();
  ItemPoolManager::BuildOwnedRecords();  // with each coin that he finds

  SceneManager::LoadSceneNow("run");
  world.Run(0.1f);
  PlayerCharacter::Instance()->SetupForMode(true, true);
  float shots = 0;
  for (const auto& hand : PlayerCharacter::Instance()->equipSlots)
    if (hand->heldItem == goldfinch) shots += hand->ammo;
  EXPECT_EQ(shots, 55);
}

TEST(RunEnd, LeavesTheHandsEmptyThatHeHasEmptied) {
  World world;
  BeginRun();
  world.Run(0.1f);
  const auto level = world.Create<LevelManager>();
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true, true);
  const Ref<ContentDefinition> left = player->equipSlots[0]->heldItem;
  player->equipSlots[0]->Equip(nullptr);
  level->timeRunning = level->levelCleared = true;
  const auto wasp = Resources::Load<ContentDefinition>("gadgets/wasp");
  player->slotContainer->Equip(Resources::Load<ContentDefinition>("gadgets/rooster"), 1);
  player->AcquireItem(wasp);
  player->slotContainer->UseGadget();  // the last one
  ASSERT_TRUE(player->slotContainer->IsHoldingNothing());
  ItemPoolManager::BuildOwnedRecords();  // he has won

  SceneManager::LoadSceneNow("run");
  world.Run(0.1f);
  const auto next = PlayerCharacter::Instance();
  next->SetupForMode(true, true);
  EXPECT_TRUE(next->equipSlots[0]->IsHoldingNothing());
  EXPECT_FALSE(next->equipSlots[1]->IsHoldingNothing());
  EXPECT_TRUE(SaveManager::Run().HasEntryFor(left)) << "he can take it again";
  EXPECT_EQ(next->slotContainer->heldItem, wasp) << "its place was only taken";
}

/// Through two levels: in the second one he doesn't touch his things.
TEST(RunEnd, LeavesThePocketEmptyThatHeHasEmptied) {
  World world;
  BeginRun();
  const auto wasp = Resources::Load<ContentDefinition>("gadgets/wasp");
  for (int level = 0; level < 3; ++level) {
    world.Run(0.1f);
    const auto player = PlayerCharacter::Instance();
    player->SetupForMode(true, true);
    if (level == 0) {
      player->AcquireItem(wasp);
      player->slotContainer->Equip(GameSettings::Instance()->defaultGadget);
    }
    EXPECT_TRUE(player->slotContainer->IsHoldingNothing()) << level;
    ItemPoolManager::BuildOwnedRecords();
    SceneManager::LoadSceneNow("run");
  }
  world.Run(0.1f);
  EXPECT_FALSE(Loadout::WillHold(wasp));
  const auto toad = Resources::Load<ContentDefinition>("gadgets/toad");
  PlayerCharacter::Instance()->AcquireItem(toad);
  PlayerCharacter::Instance()->SetupForMode(true, true);
  EXPECT_EQ(PlayerCharacter::Instance()->slotContainer->heldItem, toad);
}

TEST(RunEnd, PutsAwayWhatHisKitBringsWhileHisHandsAreFull) {
  World world;
  BeginRun();
  world.Run(0.1f);
  const auto player = PlayerCharacter::Instance();
  for (const char* bought : {"weapons/jay", "weapons/cicada", "weapons/heron", "gadgets/toad"})
    player->AcquireItem(Resources::Load<ContentDefinition>(bought));
  player->AssignProfile(Resources::Load<ContentCatalog>("characters/Fencer"));
  player->SetupForMode(true, true);
  for (const char* brought : {"weapons/shrike", "weapons/swallow", "gadgets/snail"})
    EXPECT_TRUE(SaveManager::Run().HasEntryFor(Resources::Load<ContentDefinition>(brought)))
        << brought;
}

}  // namespace
}  // namespace halvorn
