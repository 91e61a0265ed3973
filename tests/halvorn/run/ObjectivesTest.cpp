/*
 * Checks the objectives of a run by playing them: a table pairs each objective with a deed of the
 * player and says whether the deed meets it. Objective builds the level and holds the deeds as
 * methods; Judge sets the objective, starts the level, performs the deed, announces the end of the
 * run and compares the verdict and the reward. Further tests cover what the table can't show, such
 * as progress texts, limits, early failure and how objectives are drawn. What is rolled in choice
 * and what stands in the world are set up separately, and a test that changes one often has to
 * change the other.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/hazards/CollisionDamageDealer.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemDisplayStand.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

// Dead from the start. Once registered, it tells the level that its machines have all fallen,
// though nobody had to fight.
struct Wreck : LiveActorRegistry {
  bool IsDead() const override { return true; }
  TYPE(Wreck, LiveActorRegistry)
};
DESCRIBE(Wreck)

/// A level with a sun, two bells and whatever else it takes, where the player does something.
struct Objective : Arena {
  using Arena::world;
  Objective() {
    world.Spawn("hud/hud");
    world.Create<SaveFiles>();
    world.Create<SaveManager>();
    world.Create<RunInventory>();
    world.Create<ItemPoolManager>();
    world.Create<LevelAlertManager>();
    level->stage = LevelManager::Stage::Ready;
    player->AcquireItem(finch);
    // An objective about turning hits away is only on offer to a player who holds or can get
    // something for it; the snail is that thing.
    SaveManager::Run().AddOrUpdateEntry(snail, 1);

    choice.floorDefinition = Resources::Load<FloorDefinition>("levels/floor-3");
    choice.content = Resources::Load<RewardDefinition>("levels/kiln");
    choice.offeredItems = {Resources::Load<ContentDefinition>("weapons/heron")};
    choice.spawnCounts = {2, 0, 0, 0};
    choice.timeLimit = 60;
    // Mind the order: the sun comes first among the entries, while in items below the bells are 0
    // and 1 and the sun is 2.
    for (const char* item : {"props/sun", "props/bell", "props/bell"})
      choice.entries.emplace_back(Resources::Load<GameObject>(item)->GetComponent<WorldItem>());
    level->levelChoice = &choice;
    items = {world.Spawn("props/bell", {-4, 0, 12}), world.Spawn("props/bell", {4, 0, 12}),
             world.Spawn("props/sun", {0, 0, 16})};
    world.Step();  // what a run brings along, such as wounds, is there before he does anything
  }

  /// Of the kind of bells, if it is about things, and about machines that are met below.
  RunModifier Set(const char* name) {
    const auto definition =
        Resources::Load<RunModifierDefinition>(std::string("objectives/") + name);
    // Each new RunModifier picks its thing or machine afresh, so this draws until the pick fits.
    // It is meant for objectives that can pick a Bell, or nothing; otherwise it would go on for
    // ever.
    for (;;) {
      RunModifier modifier(choice, definition);
      const std::string& machine = modifier.pickedActorType.bodyKey;
      const bool shoots = std::string_view(name) == "marksman";
      // The gunner is what the marksman deeds shoot at. The other objectives about machines are
      // played with wires, whose key is "Tripwire".
      const bool isMet = machine.empty() || machine == (shoots ? "Gunner" : "Tripwire");
      if (isMet && (modifier.pickedEntry.IsEmpty() || modifier.pickedEntry.nameKey == "Bell"))
        return modifier;
    }
  }

  void Shoot(Ref<GameObject> thing, int times = 30) {
    const auto body = thing->GetComponentInChildren<DamageableBody>();
    // The reference turns false when the thing is destroyed, so it is asked before body is
    // touched. At 0.3 seconds a shot, 30 shots take up to 9 seconds.
    for (int shot = 0; shot < times && thing && body && !body->IsDead(); ++shot) {
      Aim(body->gameObject->GetComponent<Collider>()->WorldBounds().center);
      Fire(0.3f);
    }
  }
  void Use(Ref<GameObject> thing, float holdTime = 3) {
    // Two units before the thing on the side of lower z, looking at a point 1.3 above its foot.
    player->motor->SetPosition(thing->transform->Position() - Vector3(0, 0, 2));
    Aim(thing->transform->Position() + Vector3::Up * 1.3f);
    // Gives the view a moment to settle on the thing before the key goes down.
    world.Run(0.2f);
    Hold("Interact", holdTime);
  }
  Ref<GameObject> Gunner() {
    return world.Spawn("enemies/gunner/gunner", {-12, 0, 14}, Quaternion::Euler({0, 180, 0}));
  }

  // What he does.
  void Nothing() {}
  // One second beyond the time limit of 60.
  void Dawdle() { world.Run(61); }
  void WatchTheLastOneFall() {
    // With every machine fallen the level's clock stops, so the same 61 seconds no longer break
    // the limit.
    LiveActorRegistry::Register(world.Create<Wreck>());
    Dawdle();
    EXPECT_LT(level->levelTime, choice.timeLimit) << "his results tell it, too";
  }
  void ShootBell() { Shoot(items[0]); }
  void ShootBells() { Shoot(items[0]), Shoot(items[1]); }
  // The pause is longer than the minute within which both have to be broken.
  void ShootBellsSlowly() { Shoot(items[0]), world.Run(61), Shoot(items[1]); }
  void ShootBellsBesideADouble() {
    world.Spawn("props/double", {9, 0, 16});
    // Tells the double what to bring back. The bell that returns is why breaking both isn't enough
    // to clear them.
    items[0]->GetComponent<WorldItem>()->respawnPrefab = Resources::Load<GameObject>("props/bell");
    ShootBells();
  }
  /// As doubles are, when he takes something else.
  void SeeBellsGo() {
    for (const auto& bell : {items[0], items[1]}) {
      // Asked before each bell, so the objective can't be met until the second one is gone.
      EXPECT_TRUE(choice.modifiers[0].IsPending());
      bell->GetComponent<WorldItem>()->Consume();
      world.Run(0.1f);
    }
    EXPECT_TRUE(choice.modifiers[0].IsAchieved());
  }
  void ShootSun() { Shoot(items[2]); }
  void ShootAll() { ShootBells(), ShootSun(); }
  void StandInFire() {
    Gunner();
    for (int i = 0; i < 60 && !player->IsDead(); ++i) world.Run(1);
  }
  void StandInCrossfire() {
    // Little enough that the first hit would kill him, which brings his last chance into play.
    player->damageHandler->health = 0.5f;  // the next hit leaves him a last chance
    // Twelve gunners in a row from x = -17 to 16.
    for (int i = 0; i < 12; ++i) world.Spawn("enemies/gunner/gunner", {i * 3.f - 17, 0, -14});
    world.Run(20);
  }
  /// Under the Snail, or while he uses something that protects him.
  void Protect() { player->body->shieldedUntil = Time::time + 60; }
  void StandInFireProtected() {
    Protect();
    Gunner();
    world.Run(12);
  }
  void StandAmongClawsProtected() {
    Protect();
    world.Spawn("enemies/runner/runner", {0, 0.1f, 4}, Quaternion::Euler({0, 180, 0}));
    world.Run(3);
  }
  /// Too many to be counted.
  void StandInSparksProtected() {
    const auto sparks = world.Create<CollisionDamageDealer>();
    sparks->particleHits = true;
    sparks->damage = 0.1f;
    GameObject& body = *player->GetComponentInChildren<Collider>()->gameObject;
    const auto meet = [&] {
      Messenger::SendTo<&Messenger::OnParticleCollision>(*sparks, MessageIndex::OnParticleCollision,
                                                         body);
    };
    // One hit without protection first: it proves that the sparks do harm, or the hundred below
    // would show nothing.
    meet();
    EXPECT_LT(player->HealthFraction(), 1);
    Protect();
    for (int i = 0; i < 100; ++i) meet();
  }
  void StandBesideABlast(float distance, bool hasWall) {
    Protect();
    // Halfway between them; for a blast at 1.5 the wall stands at 0.75 and breaks the line of
    // sight.
    if (hasWall) Box({0, 2, distance / 2}, {20, 6, 0.5f});
    const auto blast = world.Create<Explosion>({0, 1, distance});
    // With falloff, what would have reached him depends on the distance: at 0.5 the blast counts
    // as a hit turned away, at 4.5, close to the rim, it is too weak.
    blast->radius = 5;
    blast->damage = 1.5f;
    blast->distanceFalloff = blast->lineOfSightTest = true;
    world.Run(0.2f);
  }
  void StandInABlast() { StandBesideABlast(0.5f, false); }
  void StandFarFromABlast() { StandBesideABlast(4.5f, false); }
  void StandBehindAWall() { StandBesideABlast(1.5f, true); }
  void Heal() {
    // Lowered first, so that there is something to heal.
    player->damageHandler->health = 3;
    Use(world.Spawn("props/health", {0, 0, -20}));
  }
  Ref<GameObject> Heron() {
    world.Create<RunMapManager>();
    const auto stand = world.Spawn("devices/stand", {0, 0, -20});
    world.Step();
    level->itemStands = {stand->GetComponent<ItemDisplayStand>()};
    level->itemStands[0]->ShowItem(Resources::Load<WeaponItem>("weapons/heron"));
    return stand;
  }
  void TakeHeron() { Use(Heron()); }
  // The key is held only for a moment, and the level is won before the usual 3 seconds are over.
  // What he was taking still has to count.
  void HoldHeronAsHeWins() { Use(Heron(), 0.3f), level->levelCleared = true; }
  void HitGunner() { Shoot(Gunner()); }
  void HitCrestedGunner() { Shoot(world.Spawn("levels/veterans/gunner", {-12, 0, 14})); }
  void BlowUpGunner() {
    const auto blast = world.Create<Explosion>(Gunner()->transform->Position() + Vector3::Up);
    blast->damage = 1000;
    // Names the player and his finch as the source, without which the blast would be nobody's and
    // not count for the weapon.
    blast->SetSource(player->body, finch);
    world.Run(1);
  }
  Ref<GameObject> Wire() { return world.Spawn("enemies/wire/wire", {-12, 0, 14}); }
  // The wire stands off to the side and stays whole, which meets a truce but not a hunt.
  void PassWire() { Wire(); }
  void ShootWire() { Shoot(Wire()); }
  /// As those that burst beside him do. He sees at once that none is left to hunt.
  void OutliveWires() {
    // Both wires are made before the loop begins, so the objective is still open when the first
    // one goes.
    for (const auto& wire : {Wire(), Wire()}) {
      EXPECT_TRUE(choice.modifiers[0].IsPending());
      Object::Destroy(wire);
      world.Run(0.1f);
    }
    EXPECT_TRUE(choice.modifiers[0].IsAchieved());
  }
  /// Their shots meet what stands before him.
  void LetAGunnerBreak(Ref<GameObject> thing) {
    // The damage is applied directly in the gunner's name, which spares the test waiting for a
    // shot to hit. The check below makes sure that the thing did break.
    thing->GetComponentInChildren<DamageableBody>()->ApplyDamage(
        {.amount = 100, .instigator = Gunner()->transform});
    world.Run(0.1f);
    EXPECT_FALSE(thing);
  }
  void LetAGunnerBreakWire() { LetAGunnerBreak(Wire()); }
  void LetAGunnerBreakBell() { LetAGunnerBreak(items[0]); }
  void ShootBellAfterAGunnerBrokeTheSun() { LetAGunnerBreak(items[2]), ShootBell(); }
  void RunIntoWire() {
    world.Spawn("enemies/wire/wire", {-6, 0, 5}, Quaternion::Euler({0, 90, 0}));
    world.Run(1);
    Walk(2);
  }
  // Takes another deed as its parameter and is itself a member without arguments, so it fits into
  // the table like any other.
  template <auto Deed>
  void OnceAllHaveFallen() {
    LiveActorRegistry::Register(world.Create<Wreck>());
    // Time for the objectives to notice that nothing is left to fight; the deed that follows must
    // no longer change their verdict.
    world.Run(0.1f);
    (this->*Deed)();
  }
  Ref<GameObject> Seal() {
    const auto door = world.Spawn("modules/exit", {0, 3.8f, -30});
    door->GetComponent<InteractableDevice>()->ShowSpent();
    return door;
  }
  void Unlock(Ref<GameObject> door) {
    // Stands on the far side of the door, 4 units behind it, and looks back at it.
    player->motor->SetPosition({0, 0.1f, -34});
    Aim(door->transform->Position());
    Hold("Interact", 3);
  }
  void OpenSeal() {
    const auto door = Seal();
    // A new key for each door, used up by the time the next seal is made.
    Use(world.Spawn("props/key", {0, 0, -10}));
    Unlock(door);
  }
  void OpenSeals() { OpenSeal(), OpenSeal(); }
  void OpenSealsWithAMagpie() {
    player->AcquireItem(Resources::Load<ContentDefinition>("gadgets/magpie"));
    const auto door = Seal();
    // Raised again because the magpie was acquired after the level had begun, and its help comes
    // with the start of a level. The first door is then opened without a key from the floor, and
    // the second with one.
    PlayerCharacter::LevelStarted.Raise();
    Unlock(door);
    OpenSeal();
  }
  void PutAwayFinch() { player->GetEquipSlot(0)->Equip(nullptr); }

  const Ref<WeaponItem> finch = Resources::Load<WeaponItem>("weapons/finch");
  const Ref<ContentDefinition> snail = Resources::Load<ContentDefinition>("gadgets/snail");
  ContentRoller choice;
  std::vector<Ref<GameObject>> items;

  // One row of the table: the objective's resource name, the deed as text for messages and as a
  // pointer to call, and the verdict that is expected.
  struct Case {
    const char* objective;
    const char* deed;
    void (Objective::*play)();
    bool isMet;
  };
  static const std::vector<Case>& Cases();
  void Judge(const Case& play);
  // Makes the class concrete, so that a plain TEST can create an Objective as a local variable and
  // steer it from outside.
  void TestBody() override {}
};

// Uses a world of its own and copies the names out, as nothing of that world may be touched once
// the function returns.
std::vector<std::string> NamesOfWeapons() {
  World world;
  std::vector<std::string> names;
  for (const auto& weapon : ItemRegistry::Instance()->weapons) names.push_back(weapon->Name());
  return names;
}

// Gives the deed twice, as text and as a member pointer, so that the two can't drift apart. A deed
// whose template arguments held a comma would be split by the macro.
#define PLAY(deed) #deed, &Objective::deed
// Many deeds appear in more than one row with different verdicts, such as PassWire, which meets
// "truce" and fails "hunt". A change to a deed therefore touches several objectives.
const std::vector<Objective::Case>& Objective::Cases() {
  static const std::vector<Case> cases = {
      {"in-time", PLAY(Nothing), true},
      {"in-time", PLAY(Dawdle), false},
      {"in-time", PLAY(WatchTheLastOneFall), true},
      {"unhurt", PLAY(Nothing), true},
      {"unhurt", PLAY(StandInFire), false},
      {"turned-away", PLAY(StandInCrossfire), true},
      {"turned-away", PLAY(Nothing), false},
      {"turned-away", PLAY(StandInFireProtected), true},
      {"turned-away", PLAY(StandAmongClawsProtected), true},
      {"turned-away", PLAY(StandInSparksProtected), false},
      {"turned-away", PLAY(StandInABlast), true},
      {"turned-away", PLAY(StandFarFromABlast), false},
      {"turned-away", PLAY(StandBehindAWall), false},
      {"no-healing", PLAY(Nothing), true},
      {"no-healing", PLAY(Heal), false},
      {"no-healing", PLAY(OnceAllHaveFallen<&Objective::Heal>), true},
      {"offered", PLAY(TakeHeron), true},
      {"offered", PLAY(HoldHeronAsHeWins), true},
      {"offered", PLAY(Nothing), false},
      {"marksman", PLAY(HitGunner), true},
      {"marksman", PLAY(HitCrestedGunner), true},
      {"marksman", PLAY(ShootAll), false},
      {"marksman", PLAY(BlowUpGunner), true},
      {"hunt", PLAY(ShootWire), true},
      {"hunt", PLAY(PassWire), false},
      {"hunt", PLAY(OutliveWires), true},
      {"truce", PLAY(PassWire), true},
      {"truce", PLAY(ShootWire), false},
      {"truce", PLAY(LetAGunnerBreakWire), true},
      {"quiet", PLAY(Nothing), true},
      {"quiet", PLAY(RunIntoWire), false},
      {"quiet", PLAY(OnceAllHaveFallen<&Objective::RunIntoWire>), true},
      {"empty-halls", PLAY(ShootAll), true},
      {"empty-halls", PLAY(ShootBells), false},
      {"opener", PLAY(OpenSeals), true},
      {"opener", PLAY(OpenSeal), false},
      {"opener", PLAY(OpenSealsWithAMagpie), true},
      {"few-keys", PLAY(OpenSeal), true},
      {"few-keys", PLAY(OpenSeals), false},
      {"few-keys", PLAY(OnceAllHaveFallen<&Objective::OpenSeals>), true},
      {"cleared", PLAY(ShootBells), true},
      {"cleared", PLAY(ShootBell), false},
      {"cleared", PLAY(SeeBellsGo), true},
      {"cleared", PLAY(ShootBellsBesideADouble), false},
      {"spared", PLAY(ShootSun), true},
      {"spared", PLAY(ShootBell), false},
      {"spared", PLAY(LetAGunnerBreakBell), true},
      {"first", PLAY(ShootBell), true},
      {"first", PLAY(ShootSun), false},
      {"first", PLAY(ShootBellAfterAGunnerBrokeTheSun), true},
      {"two-at-once", PLAY(ShootBells), true},
      {"two-at-once", PLAY(ShootBellsSlowly), false},
      {"keeper", PLAY(Nothing), true},
      {"keeper", PLAY(ShootBell), false},
      {"keeper", PLAY(OnceAllHaveFallen<&Objective::ShootBell>), true},
      {"keeper", PLAY(LetAGunnerBreakBell), true},
      {"old-friend", PLAY(Nothing), true},
      {"old-friend", PLAY(PutAwayFinch), false},
  };
  // The list is built at the first call and then shared, so the reference stays valid for as long
  // as the program runs.
  return cases;
}

void Objective::Judge(const Case& play) {
  SaveManager::Instance()->MarkRunInProgress();  // writes down what he holds
  // Matches "few-keys" and "opener" but not "keeper". These two need something that seals doors,
  // and the entry has to be changed before Set draws the objective from the choice.
  if (std::string_view(play.objective).find("key") != std::string::npos ||
      std::string_view(play.objective) == "opener")
    choice.entries[0].kind = WorldItemKind::Sealer;
  choice.modifiers = {Set(play.objective)};
  // Refers into the vector, so modifiers must not be replaced or grow before the verdict is read.
  const RunModifier& objective = choice.modifiers[0];
  ASSERT_FALSE(objective.rejected);
  EXPECT_FALSE(objective.title.empty());
  PlayerCharacter::LevelStarted.Raise();
  // Nothing may be decided before the deed, or a row could pass without it.
  EXPECT_TRUE(objective.IsPending());
  (this->*play.play)();
  // Objectives that ask him to avoid something stay open until the run ends; without this call, a
  // row with Nothing would still be pending.
  RunModifierDispatcher::NotifyRunEnd();
  EXPECT_EQ(objective.IsAchieved(), play.isMet)
      << objective.progress << " of " << objective.targetCount;
  // The reward has to agree with the verdict: no pay for a failed wish, and some for each that is
  // met.
  EXPECT_EQ(objective.EarnedReward() > 0, play.isMet);
}

/// One test for each, so that processes share them.
struct EachDeed : Objective, testing::WithParamInterface<Objective::Case> {};
INSTANTIATE_TEST_SUITE_P(Objectives, EachDeed, testing::ValuesIn(Objective::Cases()));

TEST_P(EachDeed, MeetsOrFailsWhatIsAskedFor) {
  // Adds the objective and the deed to each failure, since the body of the test is the same for
  // all rows.
  SCOPED_TRACE(std::string(GetParam().objective) + " " + GetParam().deed);
  Judge(GetParam());
}

TEST(Objectives, AskForNothingThatTakesWhatHeLacks) {
  Objective level;
  const auto turnAway = Resources::Load<RunModifierDefinition>("objectives/turned-away");
  EXPECT_TRUE(turnAway->IsAvailableFor(level.choice));
  // The snail is what makes it possible. Taken from him, the objective goes; offered in the level,
  // it comes back, as he could still get it in time.
  SaveManager::Run().RemoveEntry(level.snail);
  EXPECT_FALSE(turnAway->IsAvailableFor(level.choice));
  level.choice.offeredItems.push_back(level.snail);
  EXPECT_TRUE(turnAway->IsAvailableFor(level.choice));
}

/// All ways are open then, unless a Drum brings one back.
TEST(Objectives, GiveUpSealsWithTheLastLock) {
  for (const bool hasDrum : {false, true}) {
    Objective level;
    // Done before Set, as the objective about seals is drawn from these entries.
    level.choice.entries[0].kind = WorldItemKind::Sealer;
    level.choice.modifiers = {level.Set("opener")};
    std::vector things = {"props/lock", "props/lock"};
    // With a drum there are three things to break. After the second lock the objective has to be
    // still pending, because the drum could bring a lock back, and it fails only once the drum is
    // gone, too.
    if (hasDrum) things.push_back("props/drum");
    std::vector<Ref<WorldItem>> items;
    for (const char* thing : things)
      items.push_back(
          level.world.Spawn(thing, {20.f + items.size() * 10, 0, 40})->GetComponent<WorldItem>());
    level.world.Step();
    for (const auto& item : items) {
      // Asked before each thing falls, so giving up one too early is caught as well as giving up
      // too late.
      EXPECT_TRUE(level.choice.modifiers[0].IsPending());
      for (DamageableBody& body : Alive(item->contentBodies)) body.Kill();
      level.world.Run(0.1f);
    }
    EXPECT_TRUE(level.choice.modifiers[0].failed);
  }
}

TEST(Objectives, GiveUpTwoFindsWithTheLastButOne) {
  Objective level;
  level.choice.modifiers = {level.Set("two-at-once")};
  const RunModifier& objective = level.choice.modifiers[0];
  for (const auto& item : {level.items[0], level.items[1]}) {
    EXPECT_TRUE(objective.IsPending());
    level.Shoot(item);
    // Longer than the minute that is allowed. After the first bell a second bell and the sun still
    // make a pair; after the second only the sun is left, and no pair is possible any more.
    level.world.Run(61);
  }
  EXPECT_TRUE(objective.failed);
}

/// While a Horn stands, more may come.
TEST(Objectives, GiveUpShootingMachinesThatOthersHaveBeaten) {
  Objective level;
  level.choice.modifiers = {level.Set("marksman")};
  const auto horn = level.world.Spawn("props/horn", {30, 0, 40})->GetComponent<WorldItem>();
  const auto gunner = level.Gunner();
  level.world.Spawn("enemies/mole/mole", {-30, 0, 40});  // or he would have won
  level.world.Step();
  // Killed by nobody's weapon, so it doesn't count for him. As long as the horn can call more
  // gunners he may still succeed.
  gunner->GetComponentInChildren<DamageableBody>()->Kill();
  level.world.Run(0.1f);
  EXPECT_TRUE(level.choice.modifiers[0].IsPending());
  for (DamageableBody& body : Alive(horn->contentBodies)) body.Kill();
  level.world.Run(0.1f);
  // With the horn gone no further gunner can come, so the objective gives up, though the mole
  // still lives.
  EXPECT_TRUE(level.choice.modifiers[0].failed);
}

TEST(Objectives, CountWhatHeLosesAsHeReadsIt) {
  Objective level;
  level.choice.modifiers = {level.Set("unhurt")};
  PlayerCharacter::LevelStarted.Raise();
  const auto health = PlayerCharacter::Instance()->damageHandler;
  // Ten points of health read as 100 on the display, which makes the numbers below easy to follow.
  health->maxHealth = health->health = 10;
  health->ApplyDamage({.amount = 1.2f});
  EXPECT_EQ(health->SeenHealth(), 8.5f);
  const RunModifier& objective = level.choice.modifiers[0];
  // Counts from the health that is shown: 10 - 8.5 = 1.5, which reads as 15, and not the 12 that
  // the hit was given with.
  EXPECT_EQ(objective.definition->Progress(objective), "15 / 70");
}

/// On floor 11 the first hit would have been too much.
TEST(Objectives, LetHimLoseMoreWhereMachinesHitHarder) {
  Objective level;
  // A copy, because its skill is changed below and the loaded floor must keep its own.
  const auto floor = Object::Instantiate(Resources::Load<FloorDefinition>("levels/floor-6"));
  level.choice.floorDefinition = floor;
  EXPECT_EQ(level.Set("unhurt").title, "LOSE AT MOST 70 HIT POINTS");
  floor->skill = 8.6f;
  RunModifier wish = level.Set("unhurt");
  EXPECT_EQ(wish.title, "LOSE AT MOST 150 HIT POINTS");
  // Amounts are in health and titles in hit points, ten to one: 15 is exactly the 150 allowed and
  // still within the limit, and half a point more breaks it.
  wish.definition->OnDamageTaken(wish, 15);
  EXPECT_TRUE(wish.IsPending());
  wish.definition->OnDamageTaken(wish, 0.5f);
  EXPECT_FALSE(wish.IsPending());
}

TEST(Objectives, ShowNoGoalAsReachedBeforeItIs) {
  Objective level;
  level.choice.modifiers = {level.Set("turned-away")};
  level.choice.floorDefinition = nullptr;  // hits cost what they are
  RunModifierDispatcher::ForwardDamageAbsorbed(0.95f);
  // 0.95 makes 9.5 hit points and is rounded down. Rounded up, it would read "10 / 10" while the
  // objective is still open.
  EXPECT_EQ(level.choice.modifiers[0].ProgressText(), "9 / 10");
}

TEST(Objectives, CountWhatHeWardsOffAsWhatItWouldHaveCost) {
  constexpr float kHit = 0.3f;
  Objective level;
  level.choice.modifiers = {level.Set("turned-away")};
  const auto health = PlayerCharacter::Instance()->damageHandler;
  // The difficulty changes what a hit costs, so the same hit is measured at two of them.
  for (const int difficulty : {0, 2}) {
    SaveManager::Instance()->profile.difficultyIndex = difficulty;
    // Starts each difficulty from zero, as the total would otherwise hold the hit before.
    level.choice.modifiers[0].total = 0;
    health->ResetHealth();
    level.world.Run(1.1f);
    const float before = health->health;
    health->ApplyDamage({.amount = kHit, .instigator = level.items[0]->transform});
    RunModifierDispatcher::ForwardDamageAbsorbed(kHit);
    // What is credited for a hit turned away has to equal the health that the same hit really
    // took.
    EXPECT_NEAR(level.choice.modifiers[0].total, before - health->health, 1e-4f);
  }
}

/// Who he is decides what stands there, and he chooses that last.
TEST(Objectives, AskForWhatStandsThereInPlaceOfWhatHisKitBrings) {
  Objective level;
  const auto player = PlayerCharacter::Instance();
  const auto stand = level.world.Spawn("devices/stand")->GetComponent<ItemDisplayStand>();
  stand->ShowItem(Resources::Load<WeaponItem>("weapons/heron"));
  LevelManager::Instance()->itemStands = {stand};
  // Drawn while the heron still stands there, so the pick is out of date as soon as the stand
  // changes.
  level.choice.modifiers = {level.Set("offered")};
  player->AssignProfile(Resources::Load<ContentCatalog>("characters/Bulwark"));
  player->rerollStandsRequested = true;
  player->SetupForMode(true, true);
  // Makes sure that the stand did change; if it still held the heron, the next check would prove
  // nothing.
  EXPECT_NE(stand->GetShownItem()->Id(), "heron");
  EXPECT_EQ(level.choice.modifiers[0].pickedItem, stand->GetShownItem());
}

/// "Beat every Gunner with the Finch" was met by the first.
TEST(Objectives, CountWhatAWeaponHasToDestroy) {
  Objective level;
  const auto hunt =
      Object::Instantiate(Resources::Load<ActorTypeDefinition>("objectives/marksman"));
  hunt->counted = false;
  hunt->mode = ActorTypeDefinition::Eliminate;
  hunt->countFraction = 1;
  level.choice.spawnCounts[0] = 6;
  // With six machines rolled for the first kind and a fraction of 1, the goal has to be 3, not the
  // single one that ended it too soon.
  EXPECT_EQ(RunModifier(level.choice, hunt).targetCount, 3);
}

/// Also by what it lets out, throws or sends back.
TEST(Objectives, CountWhomEachWeaponDestroys) {
  // One weapon is left out because it does no harm, and one only sends shots back, so it needs a
  // machine that shoots.
  constexpr std::string_view kHurtsNobody = "spider", kTurnsShots = "peacock";
  for (const std::string& name : NamesOfWeapons()) {
    if (name == kHurtsNobody) continue;
    SCOPED_TRACE(name);
    // A new level for each weapon, so no shot, effect or count is carried over from the one
    // before.
    Objective level;
    const auto hunt =
        Object::Instantiate(Resources::Load<ActorTypeDefinition>("objectives/marksman"));
    level.choice.modifiers = {level.Set("marksman")};
    RunModifier& objective = level.choice.modifiers[0];
    objective.definition = hunt;
    // One more than can be reached here, so that the objective stays open and its progress can be
    // read as exactly 1.
    objective.targetCount = 2;
    hunt->weapon = Resources::Load<WeaponItem>("weapons/" + name);
    PlayerCharacter::Instance()->GetEquipSlot(0)->Equip(hunt->weapon);
    const auto machine = level.world.Spawn(
        name == kTurnsShots ? "enemies/gunner/gunner" : "enemies/runner/runner", {0, 0, 3});
    // The objective was drawn for a gunner; now it asks for whichever machine stands here.
    objective.pickedActorType.bodyKey = machine->GetComponent<StunnableBody>()->GetNameKey();
    level.world.Step();
    // Nearly dead, so weak weapons manage it within the 12 shots, too.
    machine->GetComponent<DamageableBody>()->health = 0.5f;
    level.Shoot(machine, 12);
    EXPECT_EQ(objective.progress, 1);
  }
}

TEST(Objectives, CountDownToTheSecondThingOnceTheFirstIsBroken) {
  Objective level;
  level.choice.modifiers = {level.Set("two-at-once")};
  const RunModifier& objective = level.choice.modifiers[0];
  EXPECT_EQ(objective.ProgressText(), "");
  level.ShootBell();
  // Runs to 20.5 seconds after the bell broke, however long the shooting took. Of the 60 seconds
  // 39.5 are left, which are shown rounded up as 0:40.
  level.world.Run(objective.lastEventTime + 20.5f - Time::time);
  EXPECT_EQ(objective.ProgressText(), "0:40");
  level.world.Run(39);
  // At 59.5 seconds half a second is left and still shows as 0:01. One second later the time is
  // over and the text is empty.
  EXPECT_EQ(objective.ProgressText(), "0:01");  // until it is over
  level.world.Run(1);
  EXPECT_EQ(objective.ProgressText(), "");
}

TEST(Objectives, CountWhatADrumBringsBackAmongWhatIsLeft) {
  Objective level;
  level.choice.modifiers = {level.Set("cleared")};
  const auto drum = level.world.Spawn("props/drum", {9, 0, 16});
  level.items[0]->GetComponent<WorldItem>()->respawnPrefab =
      Resources::Load<GameObject>("props/bell");
  level.ShootBell();
  // The other bell and the one that the drum can still bring back. With the drum broken only the
  // other bell remains.
  EXPECT_EQ(level.choice.modifiers[0].ProgressText(), "2 left");
  level.Shoot(drum);
  EXPECT_EQ(level.choice.modifiers[0].ProgressText(), "1 left");
}

/// "First find: Horn, 3 left" asked for all three.
TEST(Objectives, CountNothingWhereOneIsEnough) {
  Objective level;
  level.choice.modifiers = {level.Set("first")};
  EXPECT_EQ(level.choice.modifiers[0].ProgressText(), "");
}

/// It falls in any case, and would take the wish along that he had kept until then.
TEST(Objectives, CountNoGreatMachineAmongFinds) {
  Objective level;
  level.choice.modifiers = {level.Set("keeper")};
  const RunModifier& objective = level.choice.modifiers[0];
  // Two bells and the sun; the great machine that comes next must not raise the number.
  ASSERT_EQ(objective.targetCount, 3);
  level.world.Spawn("great/ring/half-ring", {0, 0, 60});
  EXPECT_EQ(objective.ProgressText(), "3 whole");
  level.ShootBell();
  EXPECT_TRUE(objective.failed);
}

/// Which goes in the place of what he breaks.
TEST(Objectives, CountADoubleAmongWhatHeIsToLeave) {
  Objective level;
  level.choice.modifiers = {level.Set("keeper")};
  RunModifier& objective = level.choice.modifiers[0];
  level.world.Spawn("props/double", {9, 0, 16});
  level.items[0]->GetComponent<WorldItem>()->respawnPrefab =
      Resources::Load<GameObject>("props/bell");
  // Set by hand to the four things that now stand: two bells, the sun and the double.
  objective.targetCount = 4;
  level.world.Run(0.1f);
  EXPECT_TRUE(objective.IsPending());
  level.ShootBell();
  // The double takes the place of the broken bell, so three of four are left and the wish has
  // failed. If the returned bell were counted beside the double, the loss would go unseen.
  EXPECT_TRUE(objective.failed) << objective.definition->Progress(objective);
}

TEST(Objectives, PayTheBaseForATimeLimit) {
  World world;
  auto floor = Object::Instantiate(Resources::Load<FloorDefinition>("levels/floor-1"));
  // Without spread the reward holds no chance, so it can be compared exactly with the base.
  floor->rewardSpread = 0;
  ContentRoller choice;
  choice.floorDefinition = floor;
  const auto inTime = Resources::Load<RunModifierDefinition>("objectives/in-time");
  EXPECT_EQ(RunModifier(choice, inTime).reward, choice.BaseReward());

  choice.entries.emplace_back(Resources::Load<GameObject>("props/bell")->GetComponent<WorldItem>());
  const auto spared = Resources::Load<RunModifierDefinition>("objectives/spared");
  // Leaves a reward of nothing. With a spread of 10 around it, a draw could then fall below zero,
  // and the ten tries below check that none does.
  spared->rewardMultiplier = ContentRollSettings::Instance()->rewardStep = 0;
  EXPECT_EQ(RunModifier(choice, spared).reward, 0);
  floor->rewardSpread = 10;
  for (int i = 0; i < 10; ++i) EXPECT_GE(RunModifier(choice, spared).reward, 0);
}

TEST(Objectives, AskForEachKindOfItemsAndMachinesOnceInALevel) {
  World world;
  const auto floor = Resources::Load<FloorDefinition>("levels/floor-6");
  const auto place = Resources::Load<RewardDefinition>("levels/kiln");
  world.Create<SaveFiles>();
  world.Create<SaveManager>();
  SaveManager::Run().AddOrUpdateEntry(Resources::Load<ContentDefinition>("weapons/finch"), 1);
  int pairs = 0, machinePairs = 0;
  for (int seed = 1; seed <= 300; ++seed) {
    // Goes through the constructor that draws a level's own objectives from the seed, unlike the
    // tests above, which set them by hand.
    const ContentRoller choice(seed, 6, floor, place);
    std::vector<WorldItemKind> kinds;
    std::set<std::string> machines;
    std::size_t aboutMachines = 0;
    for (const RunModifier& objective : choice.modifiers) {
      if (!objective.pickedEntry.IsEmpty()) kinds.push_back(objective.pickedEntry.kind);
      const bool isAboutOne = !objective.pickedEntry.IsEmpty() || objective.pickedItem ||
                              objective.pickedActorType.source;
      // An objective shows a sign exactly when it is about one thing, item or machine that could
      // be drawn.
      EXPECT_EQ(bool(objective.Sign()), isAboutOne) << objective.title;
      if (!objective.pickedActorType.source) continue;
      machines.insert(objective.pickedActorType.bodyKey);
      ++aboutMachines;
    }
    // The set drops doubles, so it is smaller than the count as soon as two objectives ask for the
    // same machine.
    EXPECT_EQ(machines.size(), aboutMachines) << "seed " << seed;
    machinePairs += aboutMachines > 1;
    pairs += kinds.size() > 1;
    // adjacent_find only sees equal neighbours, so the kinds have to be sorted first.
    std::sort(kinds.begin(), kinds.end());
    EXPECT_EQ(std::adjacent_find(kinds.begin(), kinds.end()), kinds.end()) << "seed " << seed;
  }
  // Without levels that ask for two things or two machines, the checks for doubles would pass
  // without testing anything.
  EXPECT_GT(pairs, 0);
  EXPECT_GT(machinePairs, 0);
}

TEST(Objectives, AreToldInGermanToo) {
  World world;
  Localizer::SetLanguage("German");
  for (const auto& objective : ItemRegistry::Instance()->modifierDefinitions) {
    // The results aren't needed. Asking for the texts makes the localizer note each term that has
    // no German form, and that list has to stay empty.
    objective->TitleFor("A", "B", "C");
    objective->DescriptionFor("A", "B", "C");
  }
  EXPECT_THAT(*Localizer::MissingTerms, testing::IsEmpty());
}

}  // namespace
}  // namespace halvorn
