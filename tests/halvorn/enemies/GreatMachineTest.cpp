/*
 * Tests what great machines share, with the smallest subclass of EnemyBase that can fight. The
 * fixture gives it one body and three timed parts, two for near and one for far, and lets it start
 * once it is complete. The tests then run the world past a part's duration and look at which part
 * is current, or set up single mechanisms such as doors, burning or captions beside it. Several
 * follow the machine past its death, to its wreck and to the clearing of the level.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/animation/InverseKinematics.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/great/DissolveOnDeath.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/Mechanisms.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// As small as a great machine can be.
class Colossus : public EnemyBase {
 public:
  // Asks the first body, so bodies must be filled before anyone wants the health.
  float CurrentHealth() const override { return bodies.front()->health; }
  void Roar() { ++roars; }
  // Roar counts up and this counts down, so roars is 1 during such a part and 0 after it if both
  // came once.
  void RoarEnd() { --roars; }

  int roars = 0;

 protected:
  void Start() override { Initialise(); }
  // It has a single body, so losing that one is its death.
  void OnBodyDestroyed() override {
    Die();
    EnemyBase::OnBodyDestroyed();
  }
  TYPE(Colossus, EnemyBase)
};
// Makes the two methods callable by name, which is how a part reaches them through its
// ownerMessages.
DESCRIBE(Colossus, CALLS(Roar, RoarEnd))

struct GreatMachine : Arena {
  Ref<GameObject> object = world.Create("Colossus", {0, 0, 20});
  Ref<Colossus> enemy;

  GreatMachine() {
    // Kept inactive until body, parts and stages are in place, so that Start, which calls
    // Initialise, finds them.
    object->SetActive(false);
    object->AddComponent<EnemyGunner>();
    const auto body = object->AddComponent<DamageableBody>();
    enemy = object->AddComponent<Colossus>();
    enemy->bodies = {body};
    std::vector<PartEntry> entries;
    for (const char* name : {"Sweep", "Volley"}) entries.push_back({.part = Part(name)});
    enemy->openingParts = {entries[0].part};
    // Up to 50 away it chooses between Sweep and Volley, from 50 on it has only Chase. The machine
    // at z 20 is in the first stage; moved to 90 it is in the second.
    enemy->engagedStages = {{entries, 0, 50}, {{{.part = Part("Chase")}}, 50}};  // and beyond
    object->SetActive(true);
    world.Step();
  }
  Ref<EnemyPart> Part(const char* name) {
    const auto part = world.Create(name)->AddComponent<EnemyPart>();
    part->transform->SetParent(object->transform);
    // One second, so that a run of 1.1 s always takes a test just past the end of a part.
    part->duration = 1;
    return part;
  }
  // Needs a running part, so the fight has to be engaged first.
  std::string Current() const { return enemy->CurrentPart()->Name(); }
};

TEST_F(GreatMachine, FightsByTurnsAndByDistanceAndEndsTheLevel) {
  enemy->Awaken();
  enemy->EngageIfAwake();
  EXPECT_EQ(Current(), "Sweep");
  world.Run(1.1f);
  EXPECT_EQ(Current(), "Volley");  // never the same twice
  // Moved while Volley still runs; the distance counts when the next part is chosen.
  enemy->transform->SetPosition({0, 0, 90});
  world.Run(1.1f);
  EXPECT_EQ(Current(), "Chase");

  enemy->bodies.front()->Kill();
  world.Run(0.1f);
  // A reference to a destroyed object is false, so this says that the machine has gone.
  EXPECT_FALSE(enemy);
  EXPECT_TRUE(level->levelCleared);
}

/// A gunner with a gun and a claw: one part ends with its volley, the other with its time.
TEST_F(GreatMachine, FiresOnePartAndReachesOutWithTheOther) {
  // Replaces the fixture's machine by a spawned gunner, and both members are set anew, because
  // Part hangs its parts on object.
  Object::Destroy(object);
  object = world.Spawn("enemies/gunner/gunner", {0, 0, 18}, Quaternion::Euler({0, 180, 0}));
  enemy = object->AddComponent<Colossus>();
  enemy->bodies = {object->GetComponent<DamageableBody>()};
  enemy->hookPartWeapons = true;
  const auto arm = world.Create<LookAtSolver>();
  object->GetComponent<EnemyGunner>()->aimRig = {arm};
  const auto gun = Part("Gun"), claw = Part("Claw");
  // No duration, so time doesn't end this part; the end of its volley does.
  gun->duration = 0;
  gun->weapon = object->GetComponent<WeaponController>();
  gun->weapon->EquipPrimary(Resources::Load<WeaponItem>("enemies/sower/shot"));
  const auto blade = world.Create("Blade");
  blade->SetActive(false);
  claw->revealObjects = {blade};
  claw->leadIn = 0.5f;
  claw->aimAtPlayer = true;
  claw->ownerMessages = {"Roar"};
  claw->requiredObjects = {blade};
  enemy->openingParts = {gun};
  enemy->engagedStages = {{{{.part = gun}, {.part = claw}}, 0, 50}};
  // Lets Start run before the fight is engaged.
  world.Step();
  enemy->Engage();
  EXPECT_FALSE(arm->enabled());
  // Waits for the volley to end, however long it takes, but gives up after 600 steps.
  for (int frame = 0; frame < 600 && Current() == "Gun"; ++frame) world.Step();
  EXPECT_EQ(Current(), "Claw");
  EXPECT_EQ(arm->target, player->transform);
  EXPECT_EQ(enemy->roars, 1);
  // Hidden during the lead-in of 0.5 s and shown at 0.6 s. At 1.2 s the part is over, so the
  // lead-in lies within its duration of 1 s; added to it, the part would last 1.5 s.
  EXPECT_FALSE(blade->activeSelf());
  world.Run(0.6f);
  EXPECT_TRUE(blade->activeSelf());
  world.Run(0.6f);
  EXPECT_EQ(Current(), "Gun");
  EXPECT_FALSE(blade->activeSelf());
  // Only Roar was named, yet RoarEnd has been called at the end of the part.
  EXPECT_EQ(enemy->roars, 0);
  Object::Destroy(blade);
  // The claw requires the blade, and without it the part may not be chosen.
  world.Step();
  EXPECT_FALSE(claw->CanStart());
}

/// Also one that its prefab leaves on.
TEST_F(GreatMachine, BeginsNoAttackBeforeItsFight) {
  const auto claw = world.Create("Claw"), blade = world.Create("Blade");
  claw->SetActive(false);
  claw->AddComponent<EnemyPart>()->revealObjects = {blade};
  // The blade is checked right after this, without a step: switching the attack on has to hide it
  // at once.
  claw->SetActive(true);
  EXPECT_FALSE(blade->activeSelf());
}

/// Some component came before the one that was meant.
TEST_F(GreatMachine, TellsWhichPartOfAnAttackCantDoItsShare) {
  LogCapture log;
  const auto doors = world.Create<FlapOpener>();
  const auto other = world.Create<IndicatorTarget>();
  // The right component comes first, since the log keeps counting: no error after it, then one for
  // each of the three lists that name the wrong one.
  for (const bool isMeant : {true, false}) {
    const Ref<Behaviour> named = isMeant ? Ref<Behaviour>(doors) : Ref<Behaviour>(other);
    const auto attack = Part("Doors");
    attack->switchables = attack->endSwitchables = attack->conditions = {named};
    world.Step();
    EXPECT_EQ(log.Count(LogLevel::Error), isMeant ? 0 : 3);
  }
}

/// One of them may be misspelt.
TEST_F(GreatMachine, GuardsWhatLiesBehindItsDoorsThoughOneIsMissing) {
  const auto core = world.Create<DamageableBody>();
  const auto doors = world.Create<FlapOpener>();
  const auto left = world.Create("Left")->transform, right = world.Create("Right")->transform;
  right->SetLocalEulerAngles({0, 90, 0});
  // The gap lies between the two, so giving up at it would leave the right flap shut.
  doors->flaps = {left, nullptr, right};
  doors->guardedBody = core;
  world.Step();
  EXPECT_TRUE(core->invulnerable);
  doors->SwitchOn();
  world.Run(1);
  EXPECT_FALSE(core->invulnerable);
  // They begin 90 degrees apart, and equal turns, each about its own axis, leave them so.
  EXPECT_NEAR(Quaternion::Angle(left->Rotation(), right->Rotation()), 90, 0.1f);
}

/// An arena without rooms.
TEST_F(GreatMachine, FightsAroundAllTargetsWhereNoRoomHasAny) {
  world.Create<LevelPrefabOverride>();
  const auto target = world.Create<EnemyTarget>({5, 0, 5});
  const auto other = world.Create<Colossus>();
  other->bodies = {other->gameObject->AddComponent<DamageableBody>()};
  world.Step();
  // Compares the whole list: the single target in the world, and nothing else.
  EXPECT_EQ(other->targets, std::vector{target});
}

TEST_F(GreatMachine, IsNotHurtWhileItIsAnnounced) {
  enemy->bodies.front()->maxHealth = enemy->bodies.front()->health = 10;
  enemy->Announce();
  enemy->bodies.front()->TakeDamage(4);
  // Harm that came with a delay would show here too.
  world.Run(0.1f);
  EXPECT_EQ(enemy->bodies.front()->health, 10);
}

/// Whole at first, gone in the end; then its wreck lies there, once.
TEST_F(GreatMachine, BurnsFromItsDeathOnUntilItsWreckIsLeft) {
  const auto shell = world.Create("Shell")->AddComponent<MeshRenderer>();
  shell->transform->SetParent(object->transform);
  shell->SetMaterials({new Material("lit"), new Material("sky")});
  // Remembered before the burning, which has to change the first material and leave this one as it
  // is.
  const auto sky = shell->sharedMaterials()[1];
  const auto lid = world.Create("Lid");
  lid->transform->SetParent(object->transform);
  const auto burning = object->AddComponent<DissolveOnDeath>();
  burning->replacedA = {lid->transform};
  // Made in the world like any object, this pattern is counted too: 2 below means the pattern and
  // one copy. The same goes for the wreck.
  burning->prefabForA = world.Create("Lid that fell");
  burning->wreckPrefab = world.Create("Wreck");
  const auto count = [](const std::string& name) {
    const auto all = Object::FindObjectsOfType<Transform>();
    // Compares only the beginning of the name, so a copy counts even if something is appended to
    // it.
    return std::count_if(all.begin(), all.end(),
                         [&](const auto& each) { return each->Name().rfind(name, 0) == 0; });
  };
  const auto burnt = [&] { return shell->sharedMaterials()[0]->GetColor("dissolveColor").r; };

  world.Run(5);  // it doesn't begin before
  EXPECT_FALSE(enemy->IsDead());
  // Begun by hand and then again by the death, it still has to leave one wreck, not two.
  burning->Begin();
  enemy->Die();
  EXPECT_TRUE(enemy->IsDead());
  EXPECT_EQ(shell->sharedMaterials()[1], sky);
  EXPECT_EQ(burnt(), 0);
  world.Run(2);
  // Half burnt after 2 s, so the whole takes 4 s; the next run ends at 4.1 s, just after it.
  EXPECT_NEAR(burnt(), 0.5f, 0.02f);
  EXPECT_FALSE(lid);
  EXPECT_EQ(count("Lid that fell"), 2);
  EXPECT_EQ(count("Wreck"), 1);
  world.Run(2.1f);
  EXPECT_EQ(count("Wreck"), 2);
  EXPECT_FALSE(enemy);
}

TEST_F(GreatMachine, LeavesTheVictoryToWhoeverHasBeatenIt) {
  enemy->wreckTime = 3;
  world.Spawn("props/hourglass", {0, 0, -20});
  player->motor->SetPosition({0, 0.1f, -20});
  world.Run(1);
  // He can be hurt here, which gives the refusal after the machine's death its meaning.
  EXPECT_TRUE(player->damageHandler->TakeDamage(1));
  world.Run(1);
  ASSERT_LT(Time::timeScale, 0.4f);
  enemy->Die();
  world.Run(0.5f);
  EXPECT_FALSE(player->damageHandler->TakeDamage(1)) << "by what still flies about";
  EXPECT_FALSE(level->levelCleared);
  // Makes 3.5 s since the death, a little over wreckTime. Counted in time slowed to 0.4, those 3 s
  // would last 7.5 s and the level would not be cleared yet.
  world.Run(3);
  EXPECT_TRUE(level->levelCleared) << "however slow the time was";
}

TEST_F(GreatMachine, LeavesTheLevelItsMusicWhenOthersAreLeft) {
  const auto music = world.Create<AudioStateController>();
  const auto other = world.Spawn("enemies/nest/nest", {0, 0, 60});
  world.Step();
  SoundCapture sounds;
  music->PlayLevelMusic();
  music->PlayPendingMusic();
  // The great machine goes first and the nest after it, with a step each, so that the level sees
  // one loss at a time.
  for (const auto& machine : {object, other}) {
    Object::Destroy(machine);
    world.Step();
  }
  EXPECT_TRUE(level->levelCleared);
  // The exact list in its order: music that was started once too often would fail as well.
  EXPECT_THAT(sounds.Events(), testing::ElementsAre("Music_Level", "Music_Duel", "Music_Level"));
}

/// He has read it as he came into the level, minutes ago.
TEST_F(GreatMachine, IsExplainedAsItWakesUntilHeHasBeatenIt) {
  const auto captions = world.Create<OverlayCaptionPanel>();
  world.Create<FirstEncounterTracker>();
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  const auto inventory = world.Create<RunInventory>();
  const auto item = world.Create<WorldItem>();
  item->gameObject->SetActive(false);
  item->nameKey = "Ball";
  const auto told = Resources::Load<CaptionSequence>("captions/met-ball");
  item->firstEncounterSet = {told};
  enemy->identity = item;
  // Already marked as seen, and yet the announcement has to show it.
  saves->profile.MarkSeen(told->Name());
  enemy->Announce();
  EXPECT_EQ(captions->sequence, told);

  captions->ResetPanels();
  const auto other = Resources::Load<CaptionSequence>("captions/met-kettle");
  captions->ShowOverlay(other);
  enemy->Announce();
  EXPECT_EQ(captions->sequence, other);
  // Up to 30 s for the other sequence to end; the announced one has to wait and not be lost.
  for (int i = 0; i < 60 && captions->sequence != told; ++i) world.Run(0.5f);
  EXPECT_EQ(captions->sequence, told) << "after what was being told";

  captions->ResetPanels();
  // The entry bears the item's nameKey, so it counts as this machine, and its caption is no longer
  // shown.
  inventory->record.discoveries = {{"Ball", 1}};
  enemy->Announce();
  EXPECT_FALSE(captions->sequence);
}

TEST_F(GreatMachine, NoticesWhoComesIntoItsRoom) {
  level->gameObject->AddComponent<LevelAlertManager>();
  const auto item = world.Create<WorldItem>();
  item->gameObject->SetActive(false);
  item->kind = WorldItemKind::Machine;
  enemy->identity = item;
  const auto room = world.Create<Room>({0, 0, 100});
  room->moduleVolume.size = ModuleSize::Large;
  room->hostsFixedItems = true;
  world.Run(0.2f);
  // Nothing happens while he is elsewhere. Only his place changes after this, so his coming in
  // must be the cause.
  EXPECT_FALSE(enemy->IsHalted());
  player->motor->SetPosition({0, 0.1f, 90});
  world.Run(0.2f);
  EXPECT_TRUE(enemy->IsHalted());
}

}  // namespace
}  // namespace halvorn
