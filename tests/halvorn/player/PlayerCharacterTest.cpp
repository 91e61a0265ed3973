/*
 * Checks what may hold the player, what he sees, how he moves in special places, and what he
 * carries from one level to the next. The Character tests use the arena's ready player and change
 * him directly. The RunEnd tests build a world of their own and follow the saved run:
 * BuildOwnedRecords writes his things into it, loading the scene brings a new player, and
 * SetupForMode equips him from it. So whatever a test writes into the saved run must be there
 * before he goes out.
 */
#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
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
  // Rests half a second first, so that what is left of an earlier movement doesn't count as
  // walking. It changes his place, but each call measures from where he then stands.
  bool CanWalk() {
    world.Run(0.5f);
    const Vector3 before = Position();
    Walk(0.5f);
    return Vector3::Distance(Position(), before) > 1;
  }
};

TEST_F(Character, IsFreeWhenTheLastOfThoseWhoHoldHimLetsGo) {
  using Hold = void (PlayerCharacter::*)(bool);
  // Pointers to the setters, so that each hold goes through the same steps: true takes hold of
  // him, false lets go.
  const std::pair<const char*, Hold> holds[] = {
      {"a menu", &PlayerCharacter::SetMenuOpen},
      {"a view lock", &PlayerCharacter::SetViewLocked},
      {"a detached eye", &PlayerCharacter::SetCameraDetached},
      {"a suspension", &PlayerCharacter::SetControlSuspended}};
  for (const auto& [name, hold] : holds) {
    ((*player).*hold)(true);
    EXPECT_FALSE(CanWalk()) << name;
    // The lock begins before the other hold ends, so the two overlap. Were they one shared flag,
    // letting go of the first would free him while he is still locked.
    player->LockControl();
    ((*player).*hold)(false);
    EXPECT_FALSE(CanWalk()) << name << " and a lock";
    player->UnlockControl();
    EXPECT_TRUE(CanWalk()) << name;
  }
}

/// He moves in steps and sees himself glide: it jerked along over the ground as he ran and fired.
TEST_F(Character, HasTheRingOfHisNoiseAroundHisEye) {
  InputEvents::SetAction("MoveX");
  world.Run(1);
  player->MakeNoise(8);
  // The ring hangs on the player as a child only once he has made a noise, so it is looked up
  // after that.
  const auto ring = player->transform->Find("Noise(Clone)")->GetComponent<SpriteRenderer>();
  for (int frame = 0; frame < 12; ++frame) {
    // Frames this short show whether the ring is drawn where he glides or where his last step of
    // movement put him. DrawnMatrix gives the place in the picture, which is what has to stay with
    // the eye.
    world.Step(1 / 150.f);
    const Vector3 way = ring->DrawnMatrix().Position() - player->cameraRig->transform->Position();
    // Height is left out. With the eye 0.1 m off his middle anyway, just 1 cm is left for jerks.
    EXPECT_LT(std::hypot(way.x, way.z), 0.11f);  // his eye is 0.1 m before his middle
  }
}

/// As when a level ends while he enters the signs of a terminal.
TEST_F(Character, TakesNoWeaponsUpWhileSomethingElseHoldsHim) {
  player->LockControl();
  // The suspension starts inside the lock and is still on when the lock ends, so the unlock must
  // not hand him his weapons.
  player->SetControlSuspended(true);
  player->UnlockControl();
  EXPECT_TRUE(player->weaponsDisabled);
  player->EnableWeapons();
  // The suspension is still on here. But his weapons were enabled before this lock, and so they
  // are again after it.
  player->LockControl();
  player->UnlockControl();
  EXPECT_FALSE(player->weaponsDisabled);
}

/// One slip in the registry, and the game was gone.
TEST_F(Character, IsSomebodyWhereNobodyIsListed) {
  ItemRegistry::Instance()->characters.clear();
  // Both sources of a character are emptied, the list and his own, so that the setup has to find
  // another by itself. The log is caught from before the setup, because the message comes during
  // it.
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
  // He hangs 3 m up and gets a push besides: neither falling nor the push may move him while he is
  // locked, not even by a centimetre.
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
  // A reference, so that it shows the running value; the copy below keeps the one from before the
  // pause.
  const float& played = SaveManager::Run().playTime;
  const float before = played;
  EXPECT_GT(before, 0.9f);
  Time::timeScale = 0;
  world.Run(5);
  // Exactly equal, since at a time scale of 0 a frame has no length that could be added.
  EXPECT_EQ(played, before);
}

TEST_F(Character, SeesAsMuchAcrossANarrowPicture) {
  // Gives half the picture's width at a distance of 1. With a view of 90 degrees at 16:9 that is 1
  // * 1.78; to keep it at 4:3 the tangent has to be 1.33, which makes the view about 106 degrees.
  // The step lets the camera answer to the new shape.
  const auto width = [this](float aspect) {
    player->mainCamera->SetAspect(aspect);
    world.Step();
    return std::tan(player->mainCamera->fieldOfView / 2 * Mathf::kDeg2Rad) * aspect;
  };
  EXPECT_NEAR(width(4 / 3.f), width(16 / 9.f), 0.001f);
  // Only narrow pictures are made up for; a wider one than 16:9 does show more.
  EXPECT_GT(width(21 / 9.f), width(16 / 9.f));
  Time::timeScale = 0;
  EXPECT_NEAR(width(4 / 3.f), width(16 / 9.f), 0.001f) << "he pulls the window's edge in a pause";
  player->SetCameraDetached(true);
  EXPECT_NEAR(width(4 / 3.f), width(16 / 9.f), 0.001f) << "or in the shop";
}

TEST_F(Character, SeesAsWideAsHeChoosesWhilePaused) {
  world.Create<SaveFiles>();
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto lens = [this] { return player->mainCamera->fieldOfView; };
  world.Run(1);
  const float usual = lens();
  Time::timeScale = 0;
  // Changed while time stands, and a single step has to show it; a change that eased in over game
  // time would not move at all.
  options.fieldOfView = 110;
  world.Step();
  const float wide = lens();
  EXPECT_GT(wide, usual + 20);
  Time::timeScale = 1;
  world.Run(1);
  // Going on must not start another change: the view that he chose in the pause is already the
  // final one.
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
  // Compares the way done after 0.5 s with that after 1.5 s, when the change is over. From 80 to
  // 100 degrees, the half has to lie between 88 and 92.
  EXPECT_NEAR((half - from) / (lens() - from), 0.5f, 0.1f);
}

/// Whoever steps back out of a level touches the edge of the way, and hung there.
TEST_F(Character, GlidesOffAnySlopeWhenHeIsOutside) {
  constexpr float kJustTooSteep = 45.5f;  // degrees
  // Tilted about the z axis, the slope rises towards x while he walks mostly along z, across it.
  // So he has to get on sideways on a ground that is too steep to stand on.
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
  // This state stands for being outside. The jets have to lift him there at no cost: after two
  // seconds of rising his energy is still full.
  player->SetActiveState(true);
  const float height = Position().y;
  InputEvents::SetAction("Jump");
  world.Run(2);
  EXPECT_GT(Position().y, height + 5);
  EXPECT_GE(player->energy, player->maxEnergy) << "he needs it within";
}

TEST_F(Character, RisesWithoutAJumpWithTheKite) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Kite"));
  InputEvents::SetAction("Jump");
  // Looked at in every frame, since a jump that is active for just one of them would be missed at
  // the end.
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
  // Away and back again, so that the values of two states are written over his parts. Neither the
  // input that was shut off nor the shaking may be reset by that.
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
  // Let go in between, so that the next one is a new press and not the rest of the old.
  InputEvents::SetAction("Jump", 0);
  player->SetupForMode(true);
  player->EnableWeapons();
  InputEvents::SetAction("Jump");
  world.Run(0.3f);
  EXPECT_GT(Position().y, 1);
}

TEST_F(Character, IsTakenOutOfPlayWhenHeFallsOutOfTheLevel) {
  // The lowest room comes second, so that neither the first nor the last one can pass for it. The
  // limit counts from -10: at -80 he is still in play, 70 m below it, and at -91 he is out, 81 m
  // below.
  for (float height : {0.f, -10.f, 5.f}) {
    auto room = world.Create<Room>({300, height, 0});
    level->levelRooms.push_back(room);
  }
  // Only after the rooms are in the list, as it reckons from them.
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
  EXPECT_FALSE(player->HasFreeHands());
  // The limit goes first: he still hangs below it, and would otherwise remain beyond it when he is
  // active again.
  player->ClearKillHeight();
  player->SetActiveState(false);
  EXPECT_TRUE(player->HasFreeHands()) << "he takes up his weapons";
  world.Run(0.5f);
  EXPECT_LT(Position().y, height - 1);
}

TEST_F(Character, KnowsWhoFliesInAndOutOfHisRoom) {
  const auto room = world.Create<Room>();
  room->moduleVolume.size = ModuleSize::Medium;
  const auto machine = world.Create<StunnableBody>();
  // Far, near and far again, so that coming in and leaving are both seen. At 10 m the room has to
  // list the machine once, at 100 m not at all.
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
  // The floor rides along too, so he stands on something that moves with him.
  Box({0, -0.5f, 0}, {4, 1, 4})->transform->SetParent(lift->transform);
  for (int frame = 0; frame < 120; ++frame) {
    const float before = player->cameraRig->transform->Position().y;
    lift->transform->SetPosition(Vector3::Up * (frame * 0.05f));
    world.Step();
    // The first 31 frames give the eye time to settle. After that it has to rise by the lift's 5
    // cm in each frame, give or take 1 cm.
    if (frame > 30) {
      EXPECT_NEAR(player->cameraRig->transform->Position().y - before, 0.05f, 0.01f);
    }
  }
}

/// All that he has when the level ends, in the order of his places.
std::vector<std::pair<std::string, float>> Belongings() {
  // Pairs of id and shots: comparing two such lists finds a lost thing, a changed place and a
  // wrong count alike.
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
    // What he starts with, before anything is added; after a lost run the new player has to have
    // just this again.
    const auto first = Belongings();
    old->GetEquipSlot(1)->EquipPrimary(Resources::Load<WeaponItem>("weapons/goldfinch"), 7);
    // Takes the first thing in the pool that is a modifier with a flag. As soon as he carries one,
    // the last condition keeps the others out, so exactly one is expected below.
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
    // A lost run is thrown away and begun anew before the next player comes, so he finds nothing
    // of the old one in it.
    if (!isWon) SaveManager::Instance()->StartNewRun();
    world.Run(0.5f);

    const auto player = PlayerCharacter::Instance();
    ASSERT_TRUE(player);
    // The old player is gone although this still refers to him; the one in play is another object.
    EXPECT_FALSE(old);
    EXPECT_FALSE(player->runMode);
    EXPECT_TRUE(player->viewLocked) << "he reads the board";
    player->SetupForMode(true);
    EXPECT_EQ(player->damageHandler->HealthFraction(), isWon ? 0.5f : 1) << "half of it at least";
    // Won: the goldfinch with its 7 shots and the rest, in the same places. Lost: the things of
    // the start.
    EXPECT_EQ(Belongings(), isWon ? last : first);
  }
}

/// The ride takes longer than they do.
TEST(RunEnd, BringsWhatHeHoldsRechargedToTheNextLevel) {
  World world;
  BeginRun();
  const auto level = world.Create<LevelManager>();
  world.Create<ItemPoolManager>();
  world.Run(0.1f);
  const auto player = PlayerCharacter::Instance();
  player->SetupForMode(true, true);
  // Each row is the thing, what is left of it, and what the records have to hold after the level.
  // A snail at 0.2 comes up to a full 1, while 2 stays 2: recharging adds what is missing but
  // takes nothing away.
  for (const auto& [gadget, amount, next] :
       {std::tuple{"snail", 0.2f, 1.f}, {"snail", 2.f, 2.f}, {"toad", 2.f, 2.f}}) {
    player->slotContainer->EquipSecondary(
        Resources::Load<StatModifierDefinition>(Text("gadgets/", gadget)), amount);
    level->levelCleared = true;
    ItemPoolManager::BuildOwnedRecords();
    EXPECT_EQ(SaveManager::Run().AmountLeft(gadget), next);
  }
  // The heron recharges by itself, from 2 to 6. The goldfinch does not, and keeps its 2 shots.
  for (const auto& [weapon, next] : {std::pair{"heron", 6.f}, {"goldfinch", 2.f}}) {
    player->GetEquipSlot(0)->EquipPrimary(Resources::Load<WeaponItem>(Text("weapons/", weapon)), 2);
    ItemPoolManager::BuildOwnedRecords();
    EXPECT_EQ(SaveManager::Run().AmountLeft(weapon), next);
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
  // Adding a coin makes the manager store the run, so the list is read as it would be found later.
  // The first answer comes in mid-level and must be no, the second after the win.
  const auto isKept = [] {
    SaveManager::Instance()->AddCurrency(1);  // which stores the run
    return std::ranges::count(SaveManager::Run().loadout, "falcon", &ContentIdEntry::contentId) > 0;
  };
  EXPECT_FALSE(isKept());
  level->levelCleared = true;
  EXPECT_TRUE(isKept());
}

Ref<ContentDefinition> Item(std::string_view name) {
  return Resources::Load<ContentDefinition>(name);
}

/// Somebody at the base, between two levels.
struct Traveller {
  // Declared before the player, so that it is made before him and outlives the reference to him.
  World world;
  Ref<PlayerCharacter> player;

  Traveller() {
    BeginRun();
    Arrive();
  }
  /// His weapons of the level before, hand by hand.
  void Brings(std::initializer_list<const char*> weapons) {
    // Marks the list as one from an earlier level; without it he would count as one who is only
    // starting. Must be called before GoOut, which arms him from the run.
    SaveManager::Run().loadoutSaved = true;
    // The places are stored as text and counted up from the first hand: the second weapon gets the
    // number after Weapon1.
    int place = static_cast<int>(WeaponSlotKind::Weapon1);
    for (const char* weapon : weapons)
      SaveManager::Run().loadout.push_back({weapon, Text(place++)});
  }
  void GoOut() { player->SetupForMode(true, true); }
  /// After the level, or when he starts the game again.
  void ComeBack() {
    // Loading the scene replaces the player but not the saved run, so Arrive has to fetch the new
    // one.
    SceneManager::LoadSceneNow("run");
    Arrive();
  }
  // Adds up the hands that hold it, so the same weapon in two hands counts with the shots of both.
  float ShotsFor(const Ref<ContentDefinition>& weapon) const {
    float shots = 0;
    for (const auto& hand : player->equipSlots)
      if (hand->heldItem == weapon) shots += hand->ammo;
    return shots;
  }

 private:
  void Arrive() {
    world.Run(0.1f);
    player = PlayerCharacter::Instance();
  }
};

TEST(RunEnd, LetsHimTakeAlongWhatHeBuysAtTheBase) {
  for (const bool isFirstLevel : {true, false}) {
    Traveller he;
    // In the first level nothing is written, and finch and flock come from his starting kit. Later
    // they come from the saved list. What he buys must be added to either, not replace it.
    if (!isFirstLevel) he.Brings({"finch", "flock"});
    he.player->AcquireItem(Item("weapons/falcon"));
    he.GoOut();
    for (const char* weapon : {"weapons/falcon", "weapons/finch", "weapons/flock"})
      EXPECT_TRUE(he.player->SequenceContains(Item(weapon)))
          << weapon << (isFirstLevel ? " in the first level" : " later");
  }
}

TEST(RunEnd, AddsWhatHeBuysToWhatIsLeftOfIt) {
  for (const int hand : {0, 1, -1}) {  // the one that it was in; or he had put it away
    Traveller he;
    const auto goldfinch = Item("weapons/goldfinch");
    // With hand 0 he has goldfinch and finch, with 1 jay and goldfinch, with -1 jay and finch. In
    // each case the 10 shots are in the records and have to be counted once.
    he.Brings({hand == 0 ? "goldfinch" : "jay", hand == 1 ? "goldfinch" : "finch"});
    SaveManager::Run().items = {{"goldfinch", 10}};
    he.player->AcquireItem(goldfinch);
    he.GoOut();
    EXPECT_EQ(he.ShotsFor(goldfinch), 10 + goldfinch->StartingAmmo()) << hand;
  }
}

TEST(RunEnd, GivesOneHandTheShotsThatTheOtherPutsAway) {
  Traveller he;
  he.GoOut();
  const auto goldfinch = Item("weapons/goldfinch");
  const auto left = he.player->GetEquipSlot(0), right = he.player->GetEquipSlot(1);
  left->Equip(goldfinch, 20);
  right->Equip(goldfinch, 5);
  he.player->PutAway(*left);
  left->Equip(Item("weapons/finch"));
  // 20 + 5 = 25, in the hand and in the records. The records must not count the shots that were
  // put away a second time on top.
  EXPECT_EQ(right->ammo, 25);
  EXPECT_EQ(SaveManager::Run().AmountLeft("goldfinch"), 25);
}

// A run from a version of the game that had other weapons.
TEST(RunEnd, ArmsHimAnewWhenNoWeaponOfHisExistsAnyMore) {
  for (const bool isOneLeft : {false, true}) {
    Traveller he;
    // Unknown names leave their hands empty. A single weapon that still exists is enough to go on
    // with, and then the starting one isn't added; with none he gets it.
    he.Brings({"forgotten", isOneLeft ? "jay" : "forgotten"});
    he.GoOut();
    const auto& own = he.player->characterDefinition->startingItems;
    EXPECT_EQ(he.player->SequenceContains(own.front()), !isOneLeft);
  }
}

TEST(RunEnd, PutsAwayWhatHeBuysWhileHisHandsAreFull) {
  Traveller he;
  // Four weapons fill the four hands, so the fifth goes into the records with its starting shots
  // and not into a hand.
  he.Brings({"finch", "flock", "jay", "heron"});
  const auto cicada = Item("weapons/cicada");
  he.player->AcquireItem(cicada);
  he.GoOut();
  EXPECT_FALSE(he.player->SequenceContains(cicada));
  EXPECT_EQ(SaveManager::Run().AmountLeft("cicada"), cicada->StartingAmmo());
}

TEST(RunEnd, LeavesWhatHeBoughtInItsHandAlsoIfHeLeavesTheGame) {
  Traveller he;
  he.Brings({"finch", "jay", "heron"});
  SaveManager::Run().items = {{"flock", 8}};  // put away; the fourth hand is free
  const auto cicada = Item("weapons/cicada");
  he.player->AcquireItem(cicada);
  // He comes back without having been out, so what he bought has to survive in the saved run
  // alone, along with its place. The flock that was put away must not take the free hand instead.
  he.ComeBack();
  he.GoOut();
  EXPECT_EQ(he.player->GetEquipSlot(3)->heldItem, cicada);
}

TEST(RunEnd, KeepsEachShotOfWhatHeHasInTwoHands) {
  Traveller he;
  he.GoOut();
  const auto goldfinch = Item("weapons/goldfinch");
  he.player->GetEquipSlot(0)->Equip(goldfinch, 15);
  he.player->GetEquipSlot(2)->Equip(goldfinch, 40);
  ItemPoolManager::BuildOwnedRecords();
  // Written twice on purpose: the second time must replace the 15 + 40 shots and not add to them.
  ItemPoolManager::BuildOwnedRecords();  // with each coin that he finds
  he.ComeBack();
  he.GoOut();
  EXPECT_EQ(he.ShotsFor(goldfinch), 55);
}

/// He wins with the last one, and closes the game before he is back at the base.
TEST(RunEnd, RefillsNothingForWhoeverLeavesTheGameAsSoonAsHeHasWon) {
  Traveller he;
  he.GoOut();
  const auto goldfinch = Item("weapons/goldfinch");
  he.player->GetEquipSlot(1)->Equip(goldfinch);
  // Equipped with its usual shots and then emptied, so that it is a weapon he used up and not one
  // that came without any.
  he.player->GetEquipSlot(1)->SetAmmo(0);
  ItemPoolManager::BuildOwnedRecords();
  he.ComeBack();
  he.GoOut();
  EXPECT_FALSE(he.player->SequenceContains(goldfinch));
}

TEST(RunEnd, LeavesTheHandsEmptyThatHeHasEmptied) {
  Traveller he;
  const auto level = he.world.Create<LevelManager>();
  he.GoOut();
  // Kept before the hand is emptied, to look for it in the records later.
  const Ref<ContentDefinition> left = he.player->equipSlots[0]->heldItem;
  he.player->equipSlots[0]->Equip(nullptr);
  level->timeRunning = level->levelCleared = true;
  const auto wasp = Item("gadgets/wasp");
  const auto pocket = he.player->slotContainer;
  pocket->Equip(Item("gadgets/rooster"), 1);
  // Bought while the rooster still fills the pocket. Using that up afterwards leaves the pocket
  // empty, but not because he wanted it so: the wasp may move in next time, whereas the hand he
  // cleared himself stays empty.
  he.player->AcquireItem(wasp);
  pocket->UseGadget();  // the last one
  ASSERT_TRUE(pocket->IsHoldingNothing());
  ItemPoolManager::BuildOwnedRecords();  // he has won

  he.ComeBack();
  he.GoOut();
  EXPECT_TRUE(he.player->equipSlots[0]->IsHoldingNothing());
  EXPECT_FALSE(he.player->equipSlots[1]->IsHoldingNothing());
  EXPECT_TRUE(SaveManager::Run().HasEntryFor(left)) << "he can take it again";
  EXPECT_EQ(he.player->slotContainer->heldItem, wasp) << "its place was only taken";
}

/// Through two levels: in the second one he doesn't touch his things.
TEST(RunEnd, LeavesThePocketEmptyThatHeHasEmptied) {
  Traveller he;
  const auto wasp = Item("gadgets/wasp"), toad = Item("gadgets/toad");
  for (int level = 0; level < 3; ++level) {
    he.GoOut();
    if (level == 0) {
      he.player->AcquireItem(wasp);
      // The default gadget counts as holding nothing, so this is how he empties the pocket. It
      // happens only in the first round; the next two check that the choice lasts though he
      // touches nothing.
      he.player->slotContainer->Equip(GameSettings::Instance()->defaultGadget);
    }
    EXPECT_TRUE(he.player->slotContainer->IsHoldingNothing()) << level;
    ItemPoolManager::BuildOwnedRecords();
    he.ComeBack();
  }
  EXPECT_FALSE(Loadout::WillHold(wasp));
  // The emptied pocket keeps the wasp out but isn't closed for good: something newly taken goes
  // into it.
  he.player->AcquireItem(toad);
  he.GoOut();
  EXPECT_EQ(he.player->slotContainer->heldItem, toad);
}

TEST(RunEnd, PutsAwayWhatHisKitBringsWhileHisHandsAreFull) {
  Traveller he;
  for (const char* bought : {"weapons/jay", "weapons/cicada", "weapons/heron", "gadgets/toad"})
    he.player->AcquireItem(Item(bought));
  // The kit comes after the purchases, so it finds his places taken. What doesn't fit has to turn
  // up in the records and not be lost.
  he.player->AssignProfile(Resources::Load<ContentCatalog>("characters/Fencer"));
  he.GoOut();
  for (const char* brought : {"weapons/shrike", "weapons/swallow", "gadgets/snail"})
    EXPECT_TRUE(SaveManager::Run().HasEntryFor(Item(brought))) << brought;
}

}  // namespace
}  // namespace halvorn
