/*
 * Tests the level alarm and the machines that are called to the player, in a small arena with
 * walls, rooms and spawn points placed by hand. One group of tests calls moles through a
 * RandomPrefabSpawner and checks which spots they take; another adds Stragglers and checks when a
 * last machine is brought nearer or promised on the HUD. The rest raise the alarm itself and
 * follow its doors, light, siren, cooldown and end, or break props that change it. Moles need time
 * to arrive, so world.Run between a call and its check is part of each test.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "engine/audio/AudioSource.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/spawners/RandomPrefabSpawner.h"
#include "halvorn/enemies/spawners/Stragglers.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/AlarmLight.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/MapIconView.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

// Puts an alarm manager on the arena's level and offers short ways to build what the tests need.
// Rooms and spawn points start out empty, so a test decides alone where a machine may appear.
class Alarm : public Arena {
 protected:
  Alarm() {
    // The sun: tests read it back as Light::All()[0] to compare its intensity before, during and
    // after an alarm.
    world.Create<Light>()->type = LightType::Directional;
    choice.content = Resources::Load<RewardDefinition>("levels/kiln");
    level->levelChoice = &choice;
    level->gameObject->AddComponent<AlarmLight>();
    alerts = level->gameObject->AddComponent<LevelAlertManager>();
    const auto original = Resources::Load<GameObject>("levels/level-manager");
    alerts->alertPrefab = original->GetComponent<LevelAlertManager>()->alertPrefab;
    // The siren is cloned from the level manager's prefab, so a test that plays it or turns it
    // down doesn't touch the loaded resource.
    alerts->alarmObject = Object::Instantiate(Ref(original->transform->Find("Siren")->gameObject));
  }
  Ref<InteractableDevice> Door(float distance) {
    const auto door =
        world.Spawn("modules/connector", {0, 4, distance})->GetComponent<InteractableDevice>();
    world.Step();
    return door;
  }
  Ref<RandomPrefabSpawner> CallerOfMoles() {
    const auto caller = world.Create<RandomPrefabSpawner>();
    // With the mole as the only entry, every machine that this caller brings is a mole.
    caller->ownList = {
        Resources::Load<GameObject>("enemies/mole/mole")->GetComponent<ModuleIdentity>()};
    return caller;
  }
  Ref<Room> EnterHall() {
    const auto room = world.Create<Room>();
    room->volume = Box({0, 0, 0}, {200, 60, 200});
    // The box only gives the room its extent. Left enabled, it would be a solid block with the
    // player inside.
    room->volume->SetEnabled(false);
    player->currentArea = room;
    return room;
  }
  /// The last mole stands that far ahead, and may come to him.
  void LeaveOne(float ahead, Ref<Room> its, Ref<Room> his) {
    level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, ahead})};
    level->actorSpawnPoints[0]->owner = its;
    CallerOfMoles()->SpawnMany(1);
    world.Run(2);
    // This spot is added after the mole has come, so it can only serve to call that mole over
    // later, never as the place where it first appears.
    level->standardActorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, 30})};
    level->standardActorSpawnPoints[0]->owner = his;
  }
  bool Raise() { return alerts->TriggerAlert({0, 0, 20}, player->gameObject); }

  ContentRoller choice;
  Ref<LevelAlertManager> alerts;
};

TEST_F(Alarm, AnnouncesEachOneThatAHornCalls) {
  level->musicStarted = true;
  // Far from the player, with a bare ModuleIdentity to call, so the test is about the marker that
  // announces a call and not about a machine.
  const auto horn = world.Create<RandomPrefabSpawner>({0, 1, 300});
  horn->ownList = {world.Create<ModuleIdentity>()};
  horn->interval = 2;
  horn->spawnPoint = horn->transform;
  horn->markerPrefab = Resources::Load<GameObject>("props/horn-call");
  std::size_t rings = 0, seen = 0;
  // 400 steps of 0.02 make 8 seconds, in which an interval of 2 gives four or five calls.
  for (int frame = 0; frame < 400; ++frame) {
    world.Step(0.02f);
    const auto left = Object::FindObjectsOfType<ScaleDownAndDestroy>().size();
    EXPECT_LE(left, 1u);
    // Counts only the frames in which a marker is new. One that stays for many frames leaves left
    // equal to seen and adds nothing.
    rings += left > seen;
    seen = left;
  }
  EXPECT_GE(rings, 4u);
  EXPECT_LE(rings, 5u);
  while (Object::FindObjectsOfType<ScaleDownAndDestroy>().empty()) world.Step(0.02f);
  // The horn goes while a marker is still showing, which the loop before has waited for; the
  // marker must go along with it.
  Object::Destroy(horn->gameObject);
  world.Step(0.02f);
  EXPECT_TRUE(Object::FindObjectsOfType<ScaleDownAndDestroy>().empty()) << "it is broken";
}

TEST_F(Alarm, CallsNoMachineToWhereSomebodyStands) {
  for (const float x : {-8.f, 0.f, 8.f})
    level->actorSpawnPoints.push_back(world.Create<ActorSpawnPoint>({x, 1, 30}));
  // Two of the five spots are taken from the start, this one by the player himself and the next by
  // a burr. That leaves x = -8, 0 and 8.
  level->actorSpawnPoints.push_back(world.Create<ActorSpawnPoint>(Position()));
  level->actorSpawnPoints.push_back(world.Create<ActorSpawnPoint>({16, 1, 30}));
  world.Spawn("enemies/burr/burr", {16, 0, 30});  // it would burst
  const auto caller = CallerOfMoles();
  for (int call = 0; call < 3; ++call) {
    caller->SpawnMany(3);
    // Waits 0, 2 and 4 seconds. The second call thus comes while the first moles are still on
    // their way, and must count their spots as taken.
    world.Run(call * 2.f);
  }
  std::set<float> places;
  const auto moles = LiveActorRegistry::LiveActors();
  // Rounded places in a set show doubles: nine moles are asked for, and three at three different
  // places are right.
  for (const auto& mole : moles) places.insert(std::round(mole->transform->Position().x));
  EXPECT_EQ(moles.size(), 3u);
  EXPECT_EQ(places.size(), 3u);
}

TEST_F(Alarm, CallsMachinesBeforeHisEyesWhileThereIsASpot) {
  // The only spot before him is last in the list, so taking the first free one would send the mole
  // behind his back.
  for (const float z : {-20.f, -30.f, -40.f, -50.f, 30.f})
    level->actorSpawnPoints.push_back(world.Create<ActorSpawnPoint>({0, 1, z}));
  const auto caller = CallerOfMoles();
  // The first mole fills the spot at z = 30, so the second has to make do with one behind him.
  for (const bool isBefore : {true, false}) {
    caller->SpawnMany(1);
    world.Run(2);
    EXPECT_EQ(LiveActorRegistry::LiveActors().back()->transform->Position().z > 0, isBefore);
  }
}

TEST_F(Alarm, CallsMachinesToHisStoreyWhileThereIsASpot) {
  // i % 4 is zero for -4, 0 and 4, so x = -32, 0 and 32 lie on his storey and the other six spots
  // at height 20. The three moles fit exactly into the low ones.
  for (int i = -4; i < 5; ++i)
    level->actorSpawnPoints.push_back(
        world.Create<ActorSpawnPoint>({8.f * i, i % 4 == 0 ? 1.f : 20.f, 60}));
  CallerOfMoles()->SpawnMany(3);
  world.Run(2);
  ASSERT_EQ(LiveActorRegistry::LiveActors().size(), 3u);
  for (const auto& mole : LiveActorRegistry::LiveActors())
    EXPECT_LT(mole->transform->Position().y, 5);
}

TEST_F(Alarm, CallsNobodyOnceAHornIsOutOfBreath) {
  for (const float x : {-16.f, -8.f, 0.f, 8.f, 16.f})
    level->actorSpawnPoints.push_back(world.Create<ActorSpawnPoint>({x, 1, 30}));
  const auto caller = CallerOfMoles();
  // The limit counts machines over all calls: two come at first, and of the next two only one.
  // Five spots are there, so want of room can't be the cause.
  caller->mostCalls = 3;
  for (int alarm = 0; alarm < 2; ++alarm) {
    caller->SpawnMany(2);
    world.Run(2);
    EXPECT_EQ(LiveActorRegistry::LiveActors().size(), alarm == 0 ? 2u : 3u);
  }
}

/// His own room has few spots, and on later floors most others are full.
TEST_F(Alarm, CallsMachinesAsNearToHimAsThereIsASpot) {
  player->currentArea = world.Create<Room>();
  for (const float z : {60.f, 90.f}) {
    const auto room = world.Create<Room>({0, 0, z});
    // The nearer room is given nine machines and the farther one none. The mole still has to come
    // to z = 60, since nearness counts for more than how full a room is.
    room->actorCount = z < 90 ? 9 : 0;
    const auto spot = world.Create<ActorSpawnPoint>({0, 1, z});
    spot->owner = room;
    level->actorSpawnPoints.push_back(spot);
  }
  const auto caller = CallerOfMoles();
  caller->SpawnMany(1);
  world.Run(2);
  ASSERT_EQ(LiveActorRegistry::LiveActors().size(), 1u);
  EXPECT_NEAR(LiveActorRegistry::LiveActors()[0]->transform->Position().z, 60, 1);
}

/// From each shot it fled to another corner behind a hill, and nobody ever met it.
TEST_F(Alarm, CallsTheLastMachineNearerOrIntoViewButNeverFurtherAway) {
  const auto room = EnterHall();
  // A wall between him and all that lies beyond z = 30, so spots at 40, 50 and 80 are out of his
  // sight.
  Box({0, 5, 30}, {100, 20, 1});
  const auto addSpot = [&](Vector3 place) {
    const auto spot = world.Create<ActorSpawnPoint>(place);
    spot->owner = room;
    level->actorSpawnPoints.push_back(spot);
    // Both lists are kept alike here: the first mole comes by one of them, and a later move may
    // use the other.
    level->standardActorSpawnPoints = level->actorSpawnPoints;
  };
  addSpot({0, 1, 50});
  CallerOfMoles()->SpawnMany(1);
  world.Run(2);
  level->gameObject->AddComponent<Stragglers>()->patience = 2;
  // Shoots for 8 seconds, well beyond the patience of 2, and then tells where the one mole stands.
  const auto place = [&] {
    Fire(8);
    return LiveActorRegistry::LiveActors().at(0)->transform->Position().z;
  };
  // Farther off and just as hidden, so the mole stays at 50.
  addSpot({0, 1, 80});
  EXPECT_NEAR(place(), 50, 1);
  addSpot({0, 1, 40});
  EXPECT_NEAR(place(), 40, 1);
  // Farther than 40 but on his side of the wall; coming into view makes up for the longer way.
  addSpot({0, 1, -45});
  EXPECT_NEAR(place(), -45, 1) << "out from behind the hill";
  addSpot({0, 1, 9});
  // Leaves the spot at z = 9 as the only choice, and the long run after it gives the mole time to
  // accept a place so close to him.
  level->standardActorSpawnPoints = {level->actorSpawnPoints.back()};
  world.Run(20);
  EXPECT_NEAR(place(), 9, 1) << "a small hall has no place farther off";
  // A machine that is moved must not be counted as one that he has beaten.
  EXPECT_EQ(level->machinesBeaten, 0);
}

/// "Fire a shot, and it comes"
TEST_F(Alarm, PromisesTheLastMachineOnlyWhereItHasAPlace) {
  world.Spawn("hud/hud");
  Ref<Room> rooms[2];
  for (int i = 0; i < 2; ++i) {
    rooms[i] = world.Create<Room>();
    // The two halls reach from z = -30 to 30 and from 60 to 120, with the wall at 45 between them.
    rooms[i]->volume = Box({0, 0, 90.f * i}, {60, 60, 60});
    rooms[i]->volume->SetEnabled(false);
  }
  player->currentArea = rooms[0];
  Box({0, 5, 45}, {100, 20, 1});
  const auto addSpot = [&](float z, Ref<Room> owner) {
    const auto spot = world.Create<ActorSpawnPoint>({0, 1, z});
    spot->owner = owner;
    level->actorSpawnPoints.push_back(spot);
    level->standardActorSpawnPoints = level->actorSpawnPoints;
  };
  addSpot(90, rooms[1]);
  CallerOfMoles()->SpawnMany(1);
  world.Run(2);
  level->gameObject->AddComponent<Stragglers>()->patience = 2;
  // Runs for longer than the patience of 2 and then looks for a notice. It is used twice, before
  // and after his own room has a spot.
  const auto isTold = [&] {
    world.Run(3);
    return !Object::FindObjectsOfType<FadingNotice>().empty();
  };
  EXPECT_FALSE(isTold());
  // Until now the only spot lay in the other room, which is no reason to promise him anything.
  addSpot(20, rooms[0]);
  EXPECT_TRUE(isTold());
}

/// It was taken away as soon as it came, and never told again.
TEST_F(Alarm, PromisesTheLastMachineAlsoToWhoIsShutIn) {
  world.Spawn("hud/hud");
  const auto room = EnterHall();
  Box({0, 5, 50}, {100, 20, 1});
  // The mole waits in a room that isn't his, behind the wall, while the hall around him has a spot
  // at z = 30 to which it can be called.
  LeaveOne(150, world.Create<Room>(), room);
  ASSERT_TRUE(Raise());
  level->gameObject->AddComponent<Stragglers>();
  // Long enough that a notice which was taken back at once would be missing by the time of the
  // check.
  world.Run(7);
  EXPECT_FALSE(Object::FindObjectsOfType<FadingNotice>().empty());
}

/// Nobody looks for them, either.
TEST_F(Alarm, PromisesTheLastMachineAlsoWhereAMoonLetsItSleep) {
  world.Spawn("hud/hud");
  const auto room = EnterHall();
  LeaveOne(20, room, room);
  const auto last = LiveActorRegistry::LiveActors().at(0)->GetComponent<StunnableBody>();
  const auto stragglers = level->gameObject->AddComponent<Stragglers>();
  // Both waits are shortened, so that the 4 seconds below outlast either of them.
  stragglers->patience = stragglers->standoff = 2;
  last->DropDead();
  world.Run(4);
  EXPECT_FALSE(Object::FindObjectsOfType<FadingNotice>().empty());
}

/// Two stood in one another.
TEST_F(Alarm, CallsNobodyToWhereAMoleHides) {
  const auto room = EnterHall();
  Box({0, 5, 50}, {100, 20, 1});
  const auto addSpot = [&](float z) {
    // Replaces the first list but extends the second. Each mole thus appears exactly at the newest
    // spot, while all spots so far remain open to a later move.
    level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, z})};
    level->actorSpawnPoints.back()->owner = room;
    level->standardActorSpawnPoints.push_back(level->actorSpawnPoints.back());
  };
  for (const float z : {70.f, 20.f}) {
    addSpot(z);
    CallerOfMoles()->SpawnMany(1);
    world.Run(2);
  }
  CheatCommands::playerUnnoticed = true;
  world.Run(6);  // they forget him, and sink
  addSpot(30);
  level->gameObject->AddComponent<Stragglers>()->lull = 2;
  // The mole from 70 is to be moved. Spots 20 and 30 are both nearer, but another mole is hidden
  // at 20, so 30 is the only right answer.
  world.Run(5);
  std::set<float> places;
  for (const auto& mole : LiveActorRegistry::LiveActors())
    places.insert(std::round(mole->transform->Position().z));
  // Compares the whole set: two moles in one place would leave a single entry.
  EXPECT_EQ(places, (std::set<float>{20, 30}));
}

/// He stood before barred ways for twenty seconds.
TEST_F(Alarm, SendsOneOfManyToWhoIsShutInAlone) {
  const auto room = EnterHall();
  Box({0, 5, 50}, {100, 20, 1});
  for (const float z : {70.f, 80.f}) {
    // The list holds one spot at a time, which sends the first mole to 70 and the second to 80,
    // both behind the wall at 50.
    level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, z})};
    level->actorSpawnPoints[0]->owner = room;
    CallerOfMoles()->SpawnMany(1);
    world.Run(2);
  }
  level->standardActorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, 30})};
  level->standardActorSpawnPoints[0]->owner = room;
  level->gameObject->AddComponent<Stragglers>()->patience = 2;
  // Everything with z below 50 is on his side of the wall.
  const auto isAnyHere = [&] {
    world.Run(5);
    return std::ranges::any_of(LiveActorRegistry::LiveActors(),
                               [](const auto& mole) { return mole->transform->Position().z < 50; });
  };
  // With two machines left and no alarm, patience alone brings nobody. The same wait with the ways
  // barred brings one.
  EXPECT_FALSE(isAnyHere());
  ASSERT_TRUE(Raise());
  EXPECT_TRUE(isAnyHere());
  // A second free spot, so that only the rule about being alone can hold the other mole back.
  level->standardActorSpawnPoints.push_back(world.Create<ActorSpawnPoint>({20, 1, 30}));
  level->standardActorSpawnPoints.back()->owner = room;
  CheatCommands::haltGameplay = true;
  world.Run(10);
  EXPECT_EQ(std::ranges::count_if(LiveActorRegistry::LiveActors(),
                                  [](const auto& it) { return it->transform->Position().z < 50; }),
            1)
      << "now he isn't alone";
}

// A machine without a body, whose fall the test sets by hand through hasFallen.
struct Titan : LiveActorRegistry {
  bool IsDead() const override { return hasFallen; }
  bool hasFallen = false;
  TYPE(Titan, LiveActorRegistry)
};
DESCRIBE(Titan)

/// Its wreck lies there for seconds before the level ends.
TEST_F(Alarm, CallsNobodyOnceTheLastMachineHasFallen) {
  const auto titan = world.Create<Titan>();
  LiveActorRegistry::Register(titan);
  level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 1, 30})};
  const auto caller = CallerOfMoles();
  // In the first round the mole is called while the titan lives, and the titan falls half a second
  // later; in the second it has fallen before the call. Either way the registry may hold nothing
  // but the titan.
  for (const bool isOnItsWay : {true, false}) {
    titan->hasFallen = !isOnItsWay;
    caller->SpawnMany(1);
    world.Run(0.5f);
    titan->hasFallen = true;
    world.Run(2);
    EXPECT_EQ(LiveActorRegistry::LiveActors().size(), 1u) << isOnItsWay;
  }
}

TEST_F(Alarm, SoonEndsWhenOnlyAGreatMachineIsLeft) {
  EnterHall();
  LiveActorRegistry::Register(world.Create<Titan>());
  level->gameObject->AddComponent<Stragglers>();
  // Lets the stragglers' clock run before the alarm, without a fight that it could take as a
  // reason to wait.
  world.Run(12);  // he has met nobody
  ASSERT_TRUE(Raise());
  // The alarm still has time after 5 seconds and none after 10, so it is cut short but not ended
  // at once.
  world.Run(5);
  EXPECT_TRUE(alerts->HasAlertTime());
  world.Run(5);
  EXPECT_FALSE(alerts->HasAlertTime());
}

/// It was taken for a fight as long as it lived, and nobody came to him any more.
TEST_F(Alarm, SoonEndsAlsoWhereHeHasLeftAGreatMachineBehind) {
  EnterHall();
  // A wall 100 high between him and the kettle, which is awake but can't get at him or be seen.
  Box({0, 50, 150}, {400, 100, 1});
  const auto kettle =
      world.Spawn("great/kettle/kettle", {0, 0, 200})->GetComponentInChildren<EnemyBase>();
  kettle->Awaken();
  level->gameObject->AddComponent<Stragglers>();
  ASSERT_TRUE(Raise());
  world.Run(12);
  // Rules out that the alarm ended because the kettle fell.
  ASSERT_FALSE(kettle->IsDead());
  EXPECT_FALSE(alerts->HasAlertTime());
}

TEST_F(Alarm, ClosesTheWaysAroundThePlayerForAWhile) {
  // The alarm locks doors up to a distance between 190 and 210. The third door is well inside it
  // but already spent, and has to keep that state.
  const auto near = Door(190), far = Door(210), sealed = Door(150);
  sealed->ShowSpent();
  const float sun = Light::All()[0]->intensity;
  ASSERT_TRUE(Raise());
  EXPECT_TRUE(near->IsLocked());
  EXPECT_FALSE(far->IsLocked());
  EXPECT_FALSE(Raise()) << "one at a time";
  world.Run(2);
  EXPECT_LT(Light::All()[0]->intensity, sun / 2);
  EXPECT_LT(Environment::Active().hazeDistance, Environment().hazeDistance);

  // Two seconds have passed already, so this reaches beyond the end of the alarm.
  world.Run(GameSettings::Level().alertDuration);
  EXPECT_FALSE(alerts->HasAlertTime());
  EXPECT_FALSE(near->IsLocked());
  EXPECT_FALSE(near->IsUsable()) << "it stands open again";
  // The cooldown outlives the alarm. Four seconds later it is over, and the last line can raise
  // another.
  EXPECT_FALSE(Raise()) << "there is time to get out";
  EXPECT_TRUE(sealed->IsSpent()) << "as it was";
  world.Run(4);
  // Compared exactly, not nearly: an alarm must leave no trace in the light, or each one would
  // darken the level a little more.
  EXPECT_EQ(Light::All()[0]->intensity, sun);
  EXPECT_FALSE(Environment::Get());
  EXPECT_TRUE(Raise());
}

TEST_F(Alarm, DrawsItsBarsUpAgain) {
  const auto bars = Door(190)->lockedLook.marker;
  for (int time = 0; time < 2; ++time) {
    // Clears the cooldown, or the second round would be refused.
    alerts->cooldownEndTime = 0;
    ASSERT_TRUE(Raise());
    world.Run(1);
    const auto bar = bars->transform->Find("Bar 1");
    ASSERT_LT(bar->LocalPosition().y, 0.1f) << "they are down";
    // Ends the alarm at this moment without waiting for its full time.
    alerts->alertEndTime = Time::time;
    float height = bar->LocalPosition().y, leap = 0;
    for (int frame = 0; frame < 60; ++frame) {
      world.Step();
      // Once the bars are hidden their position no longer matters. Skipping those frames keeps
      // height at the last place where they were seen.
      if (!bars->activeSelf()) continue;
      leap = std::max(leap, std::abs(bar->LocalPosition().y - height));
      height = bar->LocalPosition().y;
    }
    EXPECT_GT(height, 6);
    // The greatest way in one frame. Above 6 in the end with no leap of 1 means that the bars
    // glide up and don't jump.
    EXPECT_LT(leap, 1);
    EXPECT_FALSE(bars->activeSelf());
  }
}

TEST_F(Alarm, IsSeenHeardAndSurvived) {
  const auto hud = world.Spawn("hud/hud")->GetComponent<LevelStatusHud>();
  const auto siren = alerts->alarmObject->GetComponent<AudioSource>();
  // Turned by 90 degrees, so that it lies across his path and the walk below breaks it.
  world.Spawn("enemies/wire/wire", {-6, 0, 5}, Quaternion::Euler({0, 90, 0}));
  const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 40});
  world.Run(1);
  EXPECT_FALSE(siren->isPlaying());
  Walk(2);  // through the wire
  ASSERT_TRUE(alerts->HasAlertTime());
  EXPECT_TRUE(GameObject::Find("Alarm(Clone)"));
  EXPECT_TRUE(hud->alertObject->activeSelf());
  EXPECT_TRUE(siren->isPlaying());
  EXPECT_GT(siren->volume, 0.3f);

  player->AcquireItem(Resources::Load<WeaponItem>("weapons/finch"));
  const auto body = machine->GetComponentInChildren<DamageableBody>();
  // Aims anew before each shot because the machine moves. The loop ends as soon as the reference
  // turns false, which is when the body has been destroyed, or after 60 shots.
  for (int shot = 0; shot < 60 && body; ++shot) {
    Aim(body->stunnableBody->GetAimTransform()->Position());
    Fire(0.3f);
  }
  EXPECT_FALSE(body);
  world.Run(GameSettings::Level().alertDuration);
  // He must have lived through the alarm, and its siren and HUD sign must both be gone.
  EXPECT_FALSE(player->IsDead() || alerts->HasAlertTime() || siren->isPlaying() ||
               hud->alertObject->activeSelf());
}

/// It went on below the page that tells how his run was.
TEST_F(Alarm, EndsWithHisLife) {
  ASSERT_TRUE(Raise());
  world.Run(1);
  player->damageHandler->Die();
  ASSERT_TRUE(player->IsDead());
  world.Run(3);
  EXPECT_FALSE(alerts->alarmObject->GetComponent<AudioSource>()->isPlaying());
}

TEST_F(Alarm, LetsItsSirenDieAway) {
  const auto siren = alerts->alarmObject->GetComponent<AudioSource>();
  // An alarm without a place or a culprit is allowed as well.
  ASSERT_TRUE(alerts->TriggerAlert({}, {}));
  world.Run(2);
  const float loudness = siren->volume;
  const auto raiseAgain = [&] {
    alerts->cooldownEndTime = 0;
    EXPECT_TRUE(Raise());
    world.Run(0.1f);
    // Checked a tenth of a second after each new alarm: a siren that started over would be quieter
    // then. The second time it has already been fading for half a second and has to be back at
    // full loudness.
    EXPECT_EQ(siren->volume, loudness) << "it goes on";
  };
  raiseAgain();
  alerts->CallOff();
  world.Run(0.5f);
  raiseAgain();
  world.Run(1);
  alerts->CallOff();
  world.Run(0.5f);
  EXPECT_TRUE(siren->isPlaying());
  // The fade takes about a second: half the loudness is left after 0.5, and nothing after 1.2.
  EXPECT_NEAR(siren->volume, loudness / 2, loudness / 5);
  world.Run(0.7f);
  EXPECT_FALSE(siren->isPlaying());
}

TEST_F(Alarm, BringsMachinesThatHaveNotSeenThePlayer) {
  // Hides the gunner from the player, so that only the alarm can give it a target.
  Box({0, 3, 9}, {30, 6, 1});
  const auto gunner =
      world.Spawn("enemies/gunner/gunner", {0, 0, 18})->GetComponent<TargetTracker>();
  world.Run(1);
  EXPECT_FALSE(gunner->HasTarget());
  Raise();
  world.Run(0.5f);
  EXPECT_TRUE(gunner->HasTarget());
}

TEST_F(Alarm, WakesSomeMachinesOnlyWhenTheMoonIsGone) {
  const auto moon = world.Spawn("props/moon", {9, 0, 20});
  const auto machine =
      world.Spawn("enemies/rotor/rotor", {-9, 0, 20})->GetComponent<StunnableBody>();
  const auto isOnMap = [&] {
    return machine->GetComponent<MapIconView>()->GetIconObject()->activeSelf();
  };
  // Puts the machine to sleep directly, which leaves the moon as the one thing that keeps it so
  // once the level runs.
  machine->Sleep();  // with its room
  world.Run(0.5f);
  EXPECT_TRUE(machine->isStunned);
  EXPECT_FALSE(isOnMap());
  moon->GetComponentInChildren<DamageableBody>()->Kill();
  world.Run(0.5f);
  EXPECT_FALSE(machine->isStunned);
  // Sleeping switches more off than the stun flag, so waking has to bring back the tracker and the
  // map icon, too.
  EXPECT_TRUE(machine->tracker->enabled()) << "it would never see him";
  EXPECT_TRUE(isOnMap());
}

/// So that he sees whom he needn't fear.
TEST_F(Alarm, DimsTheFramesOfThoseWhomAThingKeepsStill) {
  // What each thing keeps still depends on the machine: the moon holds a marksman but not a wire,
  // the hood a wire but not a runner.
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"props/moon", "enemies/marksman/marksman", true}, {"props/moon", "enemies/wire/wire", false},
      {"props/web", "enemies/wire/wire", true},          {"props/hood", "enemies/wire/wire", true},
      {"props/hood", "enemies/runner/runner", false},
  };
  for (const auto& [name, machine, isDimmed] : cases) {
    const auto thing = world.Spawn(name, {9, 0, 20});
    const auto body = world.Spawn(machine, {-9, 0, 40})->GetComponent<StunnableBody>();
    world.Run(0.1f);
    EXPECT_EQ(body->indicatorAnchor->IsTargetActive(), isDimmed) << name << ", " << machine;
    // Both go at once, since a moon or web left standing would spoil the next case.
    Object::DestroyImmediate(body->gameObject);
    Object::DestroyImmediate(thing);
  }
}

TEST_F(Alarm, IsCalledOffByAWebOnlyWhileThereIsOne) {
  world.Spawn("props/web", {-9, 0, 20});
  // Breaks a bell and counts in how many of the next ten frames an alarm is on. Zero means that
  // not even a short one was raised.
  const auto take = [&](Vector3 place) {
    const auto bell = world.Spawn("props/bell", place);
    world.Run(0.1f);
    bell->GetComponentInChildren<DamageableBody>()->Kill();
    int frames = 0;
    for (int frame = 0; frame < 10; ++frame) {
      world.Step();
      frames += alerts->HasAlertTime();
    }
    return frames;
  };
  EXPECT_EQ(take({9, 0, 20}), 0) << "or it would be announced, and end";
  ASSERT_TRUE(Raise());
  // An alarm that is already on may last a frame or two longer, but must then be called off.
  EXPECT_LT(take({9, 0, 30}), 3);
}

TEST_F(Alarm, OpensSealedWaysWithTheLastLock) {
  const auto door = Door(30);
  const auto first = world.Spawn("props/lock", {-9, 0, 20}),
             last = world.Spawn("props/lock", {9, 0, 20});
  // A spent door stays so while one lock stands, and opens with the last. The alarm raised in
  // between adds its own bar, so the door is then no longer spent but still locked.
  door->ShowSpent();
  first->GetComponentInChildren<DamageableBody>()->Kill();
  world.Run(0.1f);
  EXPECT_TRUE(door->IsSpent());
  ASSERT_TRUE(Raise());
  last->GetComponentInChildren<DamageableBody>()->Kill();
  world.Run(0.1f);
  EXPECT_FALSE(door->IsSpent());
  EXPECT_TRUE(door->IsLocked()) << "as long as the alarm lasts";
}

TEST_F(Alarm, IsNotRaisedOnWhoIsOutOfReach) {
  player->SetActiveState(true);
  EXPECT_FALSE(Raise());
  EXPECT_TRUE(LevelAlertManager::IsPlayerSafe());
  player->SetActiveState(false);
  EXPECT_TRUE(Raise());
  level->levelCleared = true;
  // Takes the cooldown of the alarm before out of play, so that it can't be the reason for the
  // refusal.
  alerts->cooldownEndTime = 0;
  EXPECT_FALSE(Raise());
  EXPECT_TRUE(alerts->IsSuppressed());
}

TEST_F(Alarm, ShowsSpringsAndBeltsDeadWhileAHoodStandsAlsoWhereTheySleptMeanwhile) {
  for (const char* name : {"devices/spring", "devices/belt"}) {
    const auto thing = world.Spawn(name);
    world.Step();
    const auto look = thing->GetComponentInChildren<Renderer>();
    const Ref<Material> own = look->sharedMaterial();
    for (const bool isBlind : {true, false}) {
      // The thing is off while the change is announced and so may miss it. It has to catch up with
      // the current state when it is switched on again.
      thing->SetActive(false);
      alerts->hasKindEightItems = isBlind;
      LevelAlertManager::IndicatorChanged.Raise();
      thing->SetActive(true);
      EXPECT_EQ(look->sharedMaterial() != own, isBlind) << name;
    }
  }
}

/// He has waited there while he brought the hood down.
TEST_F(Alarm, LetsASpringThrowWhoeverStandsOnItAsItWakes) {
  alerts->hasKindEightItems = true;
  world.Spawn("devices/spring", Position());
  EXPECT_LT(Highest(1), 1);
  alerts->hasKindEightItems = false;
  LevelAlertManager::IndicatorChanged.Raise();
  EXPECT_GT(Highest(2), 4);
  // Takes him off the spring before the same announcement is made again; now it must not throw
  // him.
  player->motor->SetPosition({20, 0.1f, 0});
  world.Run(0.5f);
  LevelAlertManager::IndicatorChanged.Raise();
  EXPECT_LT(Highest(1), 1) << "he has left it";
}

}  // namespace
}  // namespace halvorn
