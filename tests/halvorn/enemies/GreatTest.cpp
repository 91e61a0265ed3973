/*
 * Puts six great machines, each in its own hall, through the same checks, and adds single tests
 * for ground marks, the arena's bounds, a head's lock and a pair of half rings. The Great fixture
 * spawns hall and machine, and most tests then call WakeUp, which steps the world until the
 * machine has a current part. After that Step moves time on and Hurt deals damage to whatever
 * bodies the machine has. Tests that beat it hand over to ExpectThatItPaysBeforeTheLevelEnds,
 * which times the reward and the level's end. A Ref that tests false means its object is gone, and
 * many checks rest on that.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyArena.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/kettle/SentryHead.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/player/eye/ScreenTargetSelector.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/start/GameBootstrap.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/enemies/GreatFight.h"
#include "tests/halvorn/level/Walk.h"

namespace halvorn {
namespace {

struct GreatKind {
  const char* item;
  const char* hall;
};
// The suite's name generator cuts the test names out of `item`, so each path must start with a
// six-character "great/" and differ from the others in the four characters after it.
constexpr GreatKind kKinds[] = {
    {"great/ring/half-ring", "great/ring/hall"},    {"great/ball/ball", "great/ball/hall"},
    {"great/kettle/kettle", "great/kettle/hall"},   {"great/serpent/serpent", "great/serpent/hall"},
    {"great/crown/chandelier", "great/crown/hall"}, {"great/walker/walker", "great/walker/hall"}};

/// What holds for each of them, in its own hall.
struct Great : Arena, testing::WithParamInterface<GreatKind> {
  // Spawned while the fixture's members are set up, so it already stands when the constructor body
  // looks for a target in it.
  Ref<GameObject> hall = world.Spawn(GetParam().hall, {0, 28, 0});
  Ref<WorldItem> item;
  Ref<EnemyBase> machine;

  Great() {
    level->musicStarted = true;
    player->motor->SetPosition({0, 0.2f, -18});
    item = world.Spawn(GetParam().item)->GetComponent<WorldItem>();
    machine = item->GetComponentInChildren<EnemyBase>();
    // Set before the first world.Run, so the machine knows the target in its hall from its first
    // step on.
    machine->targets = {hall->GetComponentInChildren<EnemyTarget>()};
    world.Run(0.1f);
  }
  void Step() {
    // The reset comes before the step, so damage doesn't add up over a long fight, while health
    // read after Step still shows what that one step took.
    player->damageHandler->ResetHealth();
    // Frame counts in the Great tests are thirtieths of a second: 600 frames are 20 seconds.
    world.Step(1 / 30.f);
  }
  void WakeUp() {
    // A halted machine isn't announced again; the loop then gives it up to 20 seconds to begin its
    // first part.
    if (!machine->IsHalted()) machine->Announce();
    for (int frame = 0; frame < 600 && !machine->CurrentPart(); ++frame) Step();
    ASSERT_TRUE(machine->CurrentPart());
  }
  /// Whatever of it can be hurt now.
  void Hurt(float points) {
    // One blow may destroy other bodies in the list or the machine itself, so both are tested
    // again before each blow. The points go to each body in full, not shared out among them.
    for (const auto& body : machine->GetComponentsInChildren<DamageableBody>())
      if (body && machine) body->TakeDamage(points);
  }
  /// What homing shots fly at lies in the part that they are to hurt.
  void ExpectThatItsPartsAreFound() {
    for (const auto& body : machine->GetComponentsInChildren<DamageableBody>()) {
      const auto shape = body->GetComponent<Collider>();
      // Bodies without a collider, with one that is switched off, or already broken are passed
      // over, since nothing can be hit there now.
      if (!shape || !shape->enabled() || !body->IsIntact()) continue;
      const Vector3 aim = body->GetTargetPoint()->Position();
      EXPECT_LT(Vector3::Distance(shape->ClosestPoint(aim), aim), 0.5f) << body->Name();
    }
  }
  // Call it once the machine is beaten. `paid` is the time at which the item is first found gone,
  // `over` the time at which the level is cleared, and 0 stands for "not yet" in both. An item
  // paid at 4 seconds needs a level that ends after more than 6; if either doesn't happen within
  // 15 seconds, its value stays 0 and the checks at the end fail.
  void ExpectThatItPaysBeforeTheLevelEnds() {
    EXPECT_EQ(level->MachinesLeft(), 0) << "nobody looks for what falls";
    float paid = 0, over = 0;
    for (float now = 0; now < 15 && over == 0; now += 1 / 30.f) {
      Step();
      // Runs for one frame only, the first without the item. The machine is still read here, so it
      // has to outlast its item.
      if (!item && paid == 0) {
        paid = now;
        for (const auto& lamp : machine->GetComponentsInChildren<Light>())
          EXPECT_FALSE(lamp->enabled()) << "nothing is seen there that could shine";
        const auto mark = machine->GetComponent<StunnableBody>()->indicatorAnchor;
        EXPECT_TRUE(!mark || mark->hidden) << "nobody is there";
      }
      if (level->levelCleared) over = now;
    }
    EXPECT_GT(paid, 0);
    EXPECT_GT(over, paid + 2);
  }
};

TEST_P(Great, FightsThroughAllPhasesFromItsAnnouncementToItsReward) {
  Hurt(1000);
  machine->Announce();
  // The blow falls right after the announcement, with no step between, and must have as little
  // effect as the one before it.
  Hurt(1000);
  EXPECT_EQ(machine->HealthFraction(), 1);
  WakeUp();
  std::set<std::string> parts;
  for (float now = 0; now < 600 && !machine->IsDead(); now += 1 / 30.f) {
    Step();
    // At 30 steps a second this is 3.6 points a second for each body, slow enough to see the parts
    // change; the loop allows 600 seconds of it.
    Hurt(0.12f);
    // Read after Hurt, so even in the step that kills the machine its current part must still be
    // there. The set keeps each name once, and at least four different ones must turn up.
    parts.insert(machine->CurrentPart()->Name());
    ExpectThatItsPartsAreFound();
  }
  EXPECT_TRUE(machine->IsDead()) << machine->HealthFraction();
  EXPECT_GE(parts.size(), 4u);
  // This is a copy, so the loop stays valid even if a kill changes the level's own list.
  const auto called = level->kindOneTrackers;  // by the serpent; they fight on
  for (const auto& other : called) other->GetComponent<DamageableBody>()->Kill();
  Step();
  ExpectThatItPaysBeforeTheLevelEnds();
}

TEST_P(Great, EndsTheLevelThoughItsRoomSleepsWhenItIsBeaten) {
  WakeUp();
  // It sleeps before it dies, so the reward and the level's end must not depend on the body being
  // awake.
  machine->GetComponent<StunnableBody>()->Sleep();
  machine->Die();
  ExpectThatItPaysBeforeTheLevelEnds();
}

/// It bounced off the bright edge at the top, and burst at the feet of whoever had thrown it.
TEST_P(Great, LetsWhatIsThrownOutOfItsHollowOverTheEdge) {
  const auto rooster = world.Spawn("gadgets/devices/rooster", {3, 7.8f, -46.8f});
  // It starts at z -46.8 and has to get past -50. Unhindered, 3.2 metres at 13 metres a second
  // take about a quarter of a second; one that bounces back ends above -50.
  rooster->GetComponent<Rigidbody>()->SetVelocity({0, 0, -13});
  world.Run(3);
  EXPECT_LT(rooster->transform->Position().z, -50);
}

/// On the ground and in the air, and as it wakes: a lantern held the serpent down as it came out.
TEST_P(Great, LeavesItsGuardsRoom) {
  auto spots = hall->GetComponentsInChildren<SpatialGridTag>();
  // Keeps only the spots that are free at the start and aren't for items; a spot blocked by the
  // hall itself would fail whatever the machine did.
  std::erase_if(spots, [](const auto& spot) {
    return dynamic_cast<ItemSpawnPoint*>(spot.Get()) || !spot->IsFree();
  });
  // An ASSERT inside a lambda leaves only the lambda, which is why the loop below asks
  // HasFatalFailure and stops there.
  const auto expectRoom = [&] {
    for (const auto& spot : spots)
      ASSERT_FALSE(Physics::CheckSphere(spot->transform->Position(), 0.9f, kVictimLayers))
          << spot->transform->Position().x << ", " << spot->transform->Position().y;
  };
  expectRoom();
  machine->Announce();
  // Does the work of WakeUp by hand, because the spots have to be checked after each step of the
  // waking.
  for (int frame = 0; frame < 600 && !machine->CurrentPart() && !HasFatalFailure(); ++frame) {
    Step();
    expectRoom();
  }
}

/// The next shots would leave marks that nobody sees, or pale ones.
TEST_P(Great, KeepsTheMarksOfShotsThatWentWithIt) {
  const auto prefab = Resources::Load<GameObject>("weapons/mark");
  const auto look = prefab->GetComponent<Renderer>();
  WakeUp();
  const auto hull = machine->GetComponentsInChildren<Collider>();
  // Fills the registry to its limit with marks that hang on the machine, dealt out in turn: with 5
  // colliders, mark 7 goes to collider 2. When the machine goes, they go with it.
  for (int i = 0; i < FadingObjectRegistry::MaxObjects(); ++i)
    FadingObjectRegistry::Leave(prefab, {}, Vector3::Up, hull[i % hull.size()]->transform);
  for (int blow = 0; blow < 200 && !machine->IsDead(); ++blow) Hurt(1000);
  for (int shot = 0; shot < 80; ++shot) {  // he goes on firing at walls
    for (int frame = 0; frame < 3; ++frame) Step();
    const auto mark = FadingObjectRegistry::Leave(prefab, {}, Vector3::Up, {});
    const auto renderer = mark->GetComponent<Renderer>();
    // A new mark must be visible and still have the prefab's shader; a reused one that was hidden
    // or left in its fading look would fail here.
    ASSERT_TRUE(renderer->enabled()) << shot;
    ASSERT_EQ(renderer->sharedMaterial()->shader(), look->sharedMaterial()->shader()) << shot;
  }
}

/// However badly it is hurt: else one shoots from there until it falls.
TEST_P(Great, ReachesWhoeverStaysOnTheSlopesOrFliesAboveIt) {
  WakeUp();
  // Brings it down to half its health first, so the attacks tested are those of a badly hurt
  // machine.
  while (machine->HealthFraction() > 0.5f) {
    Hurt(0.5f);
    Step();
  }
  player->motor->gravityOff = true;
  for (const Vector3 place : {Vector3(0, 6, -44), Vector3(0, 36, -20)}) {
    const float whole = player->damageHandler->health;
    float now = 0;
    for (; now < 120 && player->damageHandler->health == whole; now += 1 / 30.f) {
      // Set again before each step, so that neither shots nor movement carry him away from the
      // place under test.
      player->motor->SetPosition(place);
      Step();
    }
    EXPECT_LT(now, 120) << place.y;
    // Step resets his health before `whole` is read for the next place. Otherwise `whole` would be
    // the reduced value, and the reset in the next loop would look like a hit.
    Step();
  }
}

/// Behind the Walker's gates, and in a corner of the Kettle's hall, nothing ever hit him.
TEST_P(Great, SeesWhoeverHidesAtTheRimOfItsHall) {
  constexpr float kRim = 40;  // metres; further in, it comes to him
  // With the item switched off, the machine's own shapes can't block the lines that are tested
  // below.
  item->gameObject->SetActive(false);
  std::vector<Vector3> eyes;
  // Twelve eyes on a circle of 12 metres, 10 metres up: angle 0 gives (0, 10, 12), angle 180 gives
  // (0, 10, -12).
  for (float angle = 0; angle < 360; angle += 30)
    eyes.push_back(Quaternion::Euler(0, angle, 0) * Vector3(0, 10, 12));
  const halvorn::Walk walk({0, 8.1f, -52});
  int seen = 0;
  for (const Vector3& place : walk.Places()) {
    // Distance is measured on the ground: (20, 30) is about 36 metres out and skipped, (30, 30)
    // about 42 and tested. One free line from one of the eyes is enough.
    if (std::hypot(place.x, place.z) < kRim) continue;
    ++seen;
    EXPECT_TRUE(std::ranges::any_of(eyes,
                                    [&](Vector3 eye) {
                                      return !SceneObjectUtility::IsLineBlocked(
                                          eye, place + Vector3::Up * kChest);
                                    }))
        << place.x << ", " << place.z;
  }
  // Without this, a walk that found hardly any places would pass with nothing tested.
  EXPECT_GT(seen, 3000);
}

/// Whoever has it behind him doesn't see what shines there.
TEST_P(Great, IsHeardToChargeBeforeItFires) {
  const auto gunner = machine->GetComponent<EnemyGunner>();
  WakeUp();
  // The last part with a weapon stays queued, and UpdatePartActivation is called at once so the
  // test needn't wait for its turn.
  for (const auto& part : machine->GetComponentsInChildren<EnemyPart>())
    if (part->weapon) machine->queuedPart = part;
  machine->UpdatePartActivation();
  for (float now = 0; now < 12 && !gunner->IsCharging(); now += 1 / 30.f) Step();
  Step();
  ASSERT_TRUE(gunner->IsCharging());
  const auto sound = gunner->chargeLight->GetComponent<AudioSource>();
  ASSERT_TRUE(sound && sound->isPlaying());
  float heard = 0;
  // The time is read only while it still charges, so `heard` is up to one step, 0.033 seconds,
  // behind the end. The tolerance of 0.07 covers about two steps.
  for (; gunner->IsCharging(); Step()) heard = sound->PlaybackTime();
  EXPECT_NEAR(heard, sound->clip->OwnLength(), 0.07f) << "it ends as it fires";
}

/// Nor is it silent for good where lightning strikes again and again.
TEST_P(Great, DoesNotFireWhileItIsStunned) {
  const auto gunner = machine->GetComponent<EnemyGunner>();
  const auto body = machine->GetComponent<StunnableBody>();
  WakeUp();
  bool fires = false;
  for (int frame = 0; frame < 450; ++frame) {
    // A blow of 3 seconds comes every 78 frames, or 2.6 seconds, so the blows overlap. `fires` can
    // still become true only if the machine is free of the stun at some time between them.
    if (frame % 78 == 0) body->KnockDown(3);
    Step();
    ASSERT_FALSE(body->isStunned && gunner->enabled()) << frame;
    fires |= gunner->enabled();
  }
  EXPECT_TRUE(fires);
}

/// The rays of the Half ring and the Walker went on.
TEST_P(Great, BurnsNobodyWhileItIsStunned) {
  const auto body = machine->GetComponent<StunnableBody>();
  const auto beams = machine->GetComponentsInChildren<BeamEmitter>(true);
  const auto burns = [&] {
    return std::ranges::any_of(
        beams, [](const auto& beam) { return beam && beam->beamCollider && beam->IsOn(); });
  };
  // A machine without beams has nothing to test here and passes at once.
  if (beams.empty()) return;
  WakeUp();
  for (const auto& part : machine->GetComponentsInChildren<EnemyPart>()) {
    BeginPart(*machine, part->Name());
    for (int frame = 0; frame < 100 && !burns(); ++frame) Step();
    // Parts that light no beam within 100 frames are passed over; for the others, three steps
    // after the blow must be enough to put it out.
    if (!burns()) continue;
    body->KnockDown(1);
    for (int frame = 0; frame < 3; ++frame) Step();
    EXPECT_FALSE(burns()) << part->Name();
  }
}

/// Though he looks far past it. What can be hurt may be on its other side.
TEST_P(Great, IsAMachineThatGannetsDiveOn) {
  WakeUp();
  const auto slot = player->slotContainer;
  for (float now = 0; now < 60 && machine->HealthFraction() == 1; now += 1 / 30.f) {
    // He changes sides every 8 seconds: at 5 he stands at z -44, at 10 at z 44, and at 17, which
    // fmod makes 1, at -44 again.
    player->motor->SetPosition({0, 6, std::fmod(now, 16) < 8 ? -44.f : 44.f});
    const Vector3 eye = player->cameraRig->transform->Position();
    const Vector3 way = machine->GetComponent<StunnableBody>()->GetAimTransform()->Position() - eye;
    // Looks 35 degrees to the side of the machine, so a gannet that only flew straight ahead would
    // miss it.
    Aim(eye + Quaternion::Euler(0, 35, 0) * way);
    if (slot->IsHoldingNothing())
      slot->EquipSecondary(Resources::Load<StatModifierDefinition>("gadgets/gannet"));
    slot->UseGadget();
    Step();
  }
  EXPECT_LT(machine->HealthFraction(), 1);
}

/// And not at what is shut beside it.
TEST_P(Great, IsAimedAtWithAControllersHelpWhereverItCanBeHurt) {
  WakeUp();
  const auto help = player->GetComponentInChildren<ScreenTargetSelector>();
  const Transform& eye = *player->cameraRig->transform;
  int aimed = 0, helped = 0;
  for (int look = 0; look < 40; ++look) {
    for (int frame = 0; frame < 15; ++frame) Step();
    for (const auto& part : Object::FindObjectsOfType<DamageableBody>()) {
      const auto hull = part ? part->GetComponentInChildren<Collider>() : nullptr;
      if (!hull || !part->IsIntact()) continue;
      Aim(hull->WorldBounds().center);
      const auto hit = Physics::Raycast(eye.Position(), eye.Forward(), help->searchRange);
      // Counts a part only if the ray from the eye meets that part first; one that is covered by
      // something else isn't held against the help.
      if (!hit || hit.collider->GetComponentInParent<DamageableBody>() != part) continue;
      ++aimed;
      help->UpdateTarget();
      const auto target = help->Target();
      // Any intact body will do as the target, even if it isn't the one aimed at. With 21 aimed
      // at, 19 have to be helped, as the limit is 18.9.
      helped += target && target->gameObject->GetComponentInParent<DamageableBody>()->IsIntact();
    }
  }
  EXPECT_GT(aimed, 20);
  EXPECT_GT(helped, aimed * 0.9f);
}

/// Shots went through a Walker's plates and feet.
TEST_P(Great, IsHitWhereItIsSeen) {
  WakeUp();
  int seen = 0, hit = 0;
  for (int look = 0; look < 6; ++look) {
    for (int frame = 0; frame < 60; ++frame) Step();
    const Vector3 eye = player->cameraRig->transform->Position();
    // Built anew for each look, since the machine has moved for two seconds in between.
    const SeenShape shape(*machine->gameObject, Bounds(eye, Vector3::One * 200));
    const Quaternion ahead = Quaternion::LookRotation(machine->transform->Position() - eye);
    // A grid of 41 by 31 directions, 2 degrees apart, makes 1271 rays in each look.
    for (float right = -40; right <= 40; right += 2)
      for (float down = -30; down <= 30; down += 2) {
        const Vector3 way = ahead * Quaternion::Euler(down, right, 0) * Vector3::Forward * 90;
        const SeenSurface surface = shape.Find(eye, way);
        if (!surface) continue;
        ++seen;
        constexpr float kBehind = 3;  // metres; most of it is felt as balls and boxes
        // For a surface 20 metres away the ray ends at 23, so a hit on something far behind the
        // machine doesn't count.
        const float reach = Vector3::Distance(eye, surface.point) + kBehind;
        hit += bool(Physics::Raycast(eye, way, reach, kAimedLayers));
      }
  }
  EXPECT_GT(seen, 300);
  EXPECT_GT(hit, 0.8f * seen);
}

/// All of it is destroyed then, piece by piece.
TEST_P(Great, IsNotBeatenByWhoeverLeavesTheGame) {
  WakeUp();
  *GameBootstrap::IsQuitting = true;
  // Loops over a copy, as destroying a body may change the machine's own list, and asks for each
  // body again because it may have gone with an earlier one.
  for (const auto& body : std::vector(machine->bodies))
    if (body) Object::DestroyImmediate(body->gameObject);
  EXPECT_FALSE(machine && machine->IsDead());
}

TEST_P(Great, DiesWithinOneFrame) {
  LogCapture log;
  WakeUp();
  // No step runs between the blows, so all phases are passed in a single frame. Should the blows
  // not be enough, the kill below ends it directly.
  for (int blow = 0; blow < 200 && !machine->IsDead(); ++blow) Hurt(1000);
  if (!machine->IsDead()) machine->GetComponent<StunnableBody>()->damageBody->Kill();
  ASSERT_TRUE(machine->IsDead());
  ExpectThatItPaysBeforeTheLevelEnds();
  for (const LogLine& line : log.Lines()) EXPECT_EQ(line.level, LogLevel::Info) << line.text;
}

TEST_P(Great, OutlivesThePlayerAndWaitsForWhoeverComesBack) {
  LogCapture log;
  const auto body = machine->GetComponent<StunnableBody>();
  machine->Announce();
  world.Run(0.5f);
  body->Sleep();  // he ran away at once
  world.Run(0.5f);
  body->Wake();
  WakeUp();
  for (const auto& part : machine->GetComponentsInChildren<EnemyPart>()) {
    machine->queuedPart = part;
    machine->UpdatePartActivation();
    for (int frame = 0; frame < 60; ++frame) Step();
    // With time stopped, the place must stay exactly equal, without tolerance. The scale is shared
    // by the whole program, so it goes back to 1 before anything else is run.
    Time::timeScale = 0;
    const Vector3 place = machine->transform->Position();
    world.Run(0.3f);
    EXPECT_EQ(machine->transform->Position(), place) << part->Name();
    Time::timeScale = 1;
    body->Sleep();
    world.Run(0.3f);
    body->Wake();
  }
  player->damageHandler->Die();
  // Uses world.Run because Step would give the dead player his health back.
  world.Run(5);
  EXPECT_FALSE(machine->IsDead());
  for (const LogLine& line : log.Lines()) EXPECT_NE(line.level, LogLevel::Error) << line.text;
}

/// However an attack ends, nothing of it stays; what is in the air comes down first.
TEST_P(Great, TakesBackWhatWasCutShort) {
  WakeUp();
  const auto parts = machine->GetComponentsInChildren<EnemyPart>();
  for (const auto& part : parts)
    for (const float after : {0.9f, 2.f, 3.1f}) {
      machine->queuedPart = part;
      machine->UpdatePartActivation();
      for (float now = 0; now < after; now += 1 / 30.f) Step();
      machine->queuedPart = parts[0];
      machine->UpdatePartActivation();
      Step();
      // Gathered one step after the change. Two seconds later each of these marks must be gone or
      // have struck; one that still only warns was left behind.
      const auto marks = Object::FindObjectsOfType<GroundStrike>();
      for (float now = 0; now < 2; now += 1 / 30.f) Step();
      for (const auto& mark : marks)
        EXPECT_TRUE(!mark || mark->HasStruck()) << part->Name() << " after " << after;
    }
}

TEST_F(Arena, AMarkIsWholeFromItsFirstFrame) {
  const auto strike =
      GroundStrike::Place(Resources::Load<GameObject>("great/walker/stamp"), {0, 0, 30}, {});
  // A frame of no length, in which dividing by the time passed would give heights that aren't
  // finite.
  world.Step(0);  // or a pause begins now
  for (const Vector3& vertex : strike->mark->GetComponent<MeshRenderer>()->mesh()->vertices)
    ASSERT_TRUE(std::isfinite(vertex.y));
}

/// From its first frame on, whenever in a frame it begins.
TEST_F(Arena, AMarkAndItsHoopAreNeverSeenWiderThanWhatTheyHurt) {
  Ref<GroundStrike> drop;
  // The closure has a name because the coroutine reaches `drop` through it after its first wait; a
  // temporary one would be gone by then.
  const auto attack = [&]() -> Routine {
    co_await NextFrame();
    drop = GroundStrike::Place(Resources::Load<GameObject>("great/serpent/drop"), {0, 0, 30}, {});
  };
  player->StartCoroutine(attack());
  while (!drop) world.Step();
  for (float time = 0; time < drop->warnTime + 0.2f; time += 1 / 60.f, world.Step())
    EXPECT_LT((drop->HasStruck() ? drop->hoop : drop->mark)->LocalScale().x * 8, drop->width + 0.1f)
        << "after " << time;
}

TEST(EnemyArena, KeepsWhoFightsInARectangleAndACircle) {
  World world;
  const auto arena = world.Create<EnemyArena>({100, 0, 0});
  arena->radius = 8;
  arena->corners = {world.Create("Near", {90, 0, -5})->transform,
                    world.Create("Far", {110, 0, 5})->transform};
  // The rectangle spans x 90 to 110 and z -5 to 5. The first place is inside both shapes and
  // stays; the second is cut to z 5, about 5.1 from the centre and so within the circle; the third
  // is cut to x 110 and then by the radius to 108. Height stays 7.
  const std::pair<Vector3, Vector3> cases[] = {
      {{103, 7, 2}, {103, 7, 2}}, {{101, 7, 30}, {101, 7, 5}}, {{120, 7, 0}, {108, 7, 0}}};
  for (const auto& [place, kept] : cases)
    EXPECT_LT(Vector3::Distance(arena->Inside(place), kept), 0.01f);
}

/// Or the level could never be won.
TEST_P(Great, IsBackOrBeatenWhenItHasFallenOutOfTheLevel) {
  WakeUp();
  machine->transform->SetPosition({0, -400, 0});
  Step();
  // If one step has put it back up, the fight simply goes on and there is nothing more to check.
  if (machine->transform->Position().y < -300) ExpectThatItPaysBeforeTheLevelEnds();
}

/// Whoever is in its sight for two seconds is locked on; behind its back he is lost.
TEST_F(Arena, AHeadLocksOnWhomItHasSeenForAWhile) {
  const auto mount = world.Create("Mount", {0, 3, 12});
  mount->transform->SetEulerAngles({0, 180, 0});
  const auto object = world.Create("Head", {0, 3, 12});
  object->transform->SetParent(mount->transform);
  world.Create("Face")->transform->SetParent(object->transform);
  const auto head = object->AddComponent<SentryHead>();
  head->mount = mount->transform;
  world.Run(1.8f);
  EXPECT_FALSE(head->IsLockedOn());
  // 1.8 seconds were too few; with these 0.4 it makes 2.2, past the two that are needed.
  world.Run(0.4f);
  EXPECT_TRUE(head->IsLockedOn());
  // Turns the mount round and not the head, so he is now behind it, and the lock must go within
  // 0.1 seconds.
  mount->transform->SetRotation(Quaternion::Identity);
  world.Run(0.1f);
  EXPECT_FALSE(head->IsLockedOn());
}

/// Two half rings count as one thing.
TEST_F(Arena, APairOfHalfRingsPaysWhenBothHaveFallen) {
  level->musicStarted = true;
  // No hall is spawned in this test, so the target that a hall would bring is made by hand.
  world.Create<EnemyTarget>();
  const auto item = world.Spawn("great/ring/pair")->GetComponent<WorldItem>();
  world.Run(0.1f);
  // A copy, so that 0 and 1 still mean the same two machines after one has fallen.
  const auto machines = item->contentEnemies;
  ASSERT_EQ(machines.size(), 2u);
  for (const auto& machine : machines) machine->Announce();
  world.Run(8);
  EXPECT_GT(
      Vector3::Distance(machines[0]->transform->Position(), machines[1]->transform->Position()),
      17);
  machines[0]->GetComponent<StunnableBody>()->damageBody->Kill();
  world.Run(6);
  EXPECT_FALSE(machines[0]);
  const auto sign = item->GetComponent<MapIconView>()->GetIconObject();
  ASSERT_TRUE(sign) << "where the other one is on the map";
  // The sign must have moved to the half that is left; only the distance on the ground counts, not
  // the height.
  const Vector3 off = sign->transform->Position() - machines[1]->transform->Position();
  EXPECT_LT(std::hypot(off.x, off.z), 3);
  EXPECT_TRUE(item);
  EXPECT_FALSE(level->levelCleared);
  const auto last = machines[1]->GetComponent<StunnableBody>();
  last->damageBody->Kill();
  last->Sleep();  // he runs away while it falls
  world.Run(6);
  EXPECT_FALSE(item);
  EXPECT_TRUE(level->levelCleared);
}

// Skips the six characters of "great/" and takes four: "great/kettle/kettle" becomes "kett". The
// test framework needs these names to be unique.
INSTANTIATE_TEST_SUITE_P(All, Great, testing::ValuesIn(kKinds),
                         [](const auto& kind) { return std::string(kind.param.item + 6, 4); });

}  // namespace
}  // namespace halvorn
