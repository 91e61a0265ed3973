/*
 * Fires projectiles at walls, targets and the player and checks how they fly, hit, bounce, stick
 * and end. A test changes the fixture's weapon, prefab or owner first, since Launch reads them at
 * the moment of firing, and then runs the world long enough for the flight. Projectiles come from
 * a pool, so several tests fire twice to see that nothing of an earlier flight is left. Others
 * vary the frame length, because a fast shot covers far more in one frame than the thickness of
 * what it should meet.
 */
#include "halvorn/combat/projectiles/Projectile.h"

#include <algorithm>
#include <functional>
#include <tuple>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/movers/TransformFollower.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

// The fixture's weapon starts out simple: straight flight at 100 m/s and 2 points of damage,
// without a push that would move the targets. In 0.5 s a shot covers 50 m, so a target 10 or 20 m
// away is reached well within that run.
class Shot : public ShootingRange {
 protected:
  Shot() {
    weapon->projectileSpeed = 100;
    weapon->projectileNoGravity = true;
    weapon->damage = 2;
    weapon->hitForce = 0;
  }

  Ref<Projectile> Launch(Vector3 from, Vector3 direction = Vector3::Forward) {
    // May hand back a projectile that has ended before, so whatever a flight changes has to be set
    // anew by the calls below. Place and direction come first, then owner and weapon, and Launch
    // last.
    const auto shot = ObjectPool::SpawnComponent<Projectile>(prefab);
    shot->transform->SetPositionAndRotation(from, Quaternion::LookRotation(direction));
    shot->SetOwner(owner);
    shot->Setup(weapon, {});
    shot->Launch();
    return shot;
  }
  // An ended shot goes back to the pool instead of being destroyed, so the sign of life is whether
  // it is active. A shot that is stuck in something still counts as flying.
  static bool Flies(const Ref<Projectile>& shot) { return shot->gameObject->activeInHierarchy(); }
  /// How often it turns back until it ends.
  int TurnsOf(const Ref<Projectile>& shot) {
    int turns = 0;
    for (Vector3 before = shot->Velocity(); Flies(shot); world.Step()) {
      // The product is negative when the direction changes by more than 90 degrees between two
      // frames. A bounce straight back counts as one turn, a glancing one doesn't count.
      turns += Vector3::Dot(before, shot->Velocity()) < 0;
      before = shot->Velocity();
    }
    return turns;
  }

  Ref<WeaponItem> weapon = new WeaponItem;
  Ref<GameObject> prefab = [] {
    const auto prefab = GameObject::CreatePrefab("Shot");
    prefab->AddComponent<Projectile>();
    return prefab;
  }();
  Ref<StunnableBody> owner;
};

/// What hangs on it, where, and how large.
std::string Look(const Transform& it) {
  std::string look = it.Name();
  // Rounds to hundredths, so 0.123 becomes 12 and tiny differences in calculation don't make two
  // looks unequal. Positions are local, which for the shot itself includes its way through the
  // world.
  for (const Vector3 v : {it.LocalPosition(), it.LocalScale()})
    for (const float x : {v.x, v.y, v.z}) look += Text(" ", Mathf::RoundToInt(x * 100));
  for (const Transform* child : it.Children()) look += Text("[", Look(*child), "]");
  return look;
}

TEST_F(Shot, LooksOutOfThePoolAsItDidTheFirstTime) {
  Box({0, 5, 9}, {20, 10, 1});
  owner = player->GetComponent<StunnableBody>();
  for (const char* folder : {"weapons", "enemies", "great"})
    for (const auto& each : Resources::LoadAll<WeaponItem>(folder)) {
      prefab = each->projectilePrefab;
      const auto model = prefab ? prefab->GetComponent<Projectile>() : nullptr;
      // Weapons without a projectile, or with one that isn't pooled, can't carry anything over
      // from an earlier flight.
      if (!model || model->noPooling) continue;
      SCOPED_TRACE(each->Name());
      weapon = each;
      std::string looks[2];
      for (std::string& look : looks) {
        // The same seed for both rounds, or random spread alone would make them differ.
        Random::InitState(1);
        const auto shot = Launch({0, 3, 0});
        for (int frame = 0; frame < 20 && Flies(shot); ++frame) {
          look += Look(*shot->transform) + "\n";
          world.Step(0.02f);
        }
        shot->Expire();
        // Puts a second shot back in the middle of its flight without Expire, so the next round
        // may receive one that never ended in the regular way.
        ObjectPool::DespawnObject(Launch({0, 3, 0})->gameObject);  // as when its machine falls
        // Gives trails and other remains time to end before the next round looks.
        world.Run(1);
      }
      EXPECT_EQ(looks[0], looks[1]);
    }
}

TEST_F(Shot, StopsAtTheThinnestWallAtAnySpeedAndFrameRate) {
  const auto wall = Box({0, 5, 40}, {20, 10, 1});
  for (const bool hasBody : {false, true}) {
    wall->SetSize({20, 10, hasBody ? 0.05f : 0.001f});
    if (hasBody) {
      prefab->AddComponent<SphereCollider>()->SetRadius(0.1f);
      prefab->AddComponent<Rigidbody>()->continuous = true;
      // Shots already in the pool were made before the prefab got its collider and body, so they
      // must go or the second pass would fire the old kind.
      ObjectPool::ClearPool(prefab);
    }
    for (const float speed : {5.f, 90.f, 400.f})
      for (const float frame : {1 / 144.f, 1 / 60.f, 1 / 20.f}) {
        weapon->projectileSpeed = speed;
        // 4.97 m before the wall. At 400 m/s and 20 frames a second one step is 20 m, so the shot
        // would be far behind the wall if just its end points were tested. At 5 m/s it needs about
        // 1 s, within the 1.5 s allowed.
        const auto shot = Launch({0, 5, 35.03f});
        float farthest = 0;
        for (float time = 0; time < 1.5f && Flies(shot); time += frame) {
          farthest = Mathf::Max(farthest, shot->transform->Position().z);
          world.Step(frame);
        }
        EXPECT_LT(farthest, 40.1f) << speed << " m/s, frames of " << frame << " s, " << hasBody;
        EXPECT_FALSE(Flies(shot)) << speed << " m/s, frames of " << frame << " s, " << hasBody;
      }
  }
}

TEST_F(Shot, FindsWhomItFollowsHoweverLongFramesTake) {
  weapon = Resources::Load<WeaponItem>("weapons/starling-bird");
  prefab = weapon->projectilePrefab;
  owner = player->GetComponent<StunnableBody>();
  for (const float frame : {1 / 60.f, 0.1f}) {
    int hits = 0;
    for (int i = 0; i < 20; ++i) {
      // Integer division lays the targets out in rows of five: i = 7 stands at x = 0, z = 5, and i
      // = 19 at x = 2, z = 7.
      const auto target = Target({i % 5 - 2.f, 5, 4.f + i / 5}, 10, Layer::Actor);
      const auto shot = Launch({0, 5, 0});
      for (float time = 0; time < 2 && Flies(shot); time += frame) world.Step(frame);
      hits += target->health < 10;
      // Removed at once, so the next shot can't turn towards this target.
      Object::DestroyImmediate(target->gameObject);
    }
    EXPECT_GE(hits, 16) << "frames of " << frame << " s";
  }
}

TEST_F(Shot, HitsWhoComesTowardsItQuicklyAtAFewFramesASecond) {
  owner = player->GetComponent<StunnableBody>();
  for (int phase = 0; phase < 30; ++phase) {
    // The starting distances spread over 4.35 m. Shot and target close by about 3.8 m in a frame
    // (3.33 and 0.5), so the meeting falls at each stage of a frame, including between two steps.
    const auto target = Target({0, 5, 10 + phase * 0.15f});
    target->transform->SetLocalScale({1, 1, 0.1f});
    Launch({0, 5, 0});
    for (int frame = 0; frame < 10; ++frame) {
      world.Step(1 / 30.f);
      target->transform->SetPosition(target->transform->Position() - Vector3{0, 0, 0.5f});
    }
    EXPECT_LT(target->health, target->maxHealth) << phase;
    Object::Destroy(target->gameObject);
  }
}

TEST_F(Shot, HurtsWhatItHitsAndSparesItsOwner) {
  const auto target = Target({0, 2, 20});
  // Stands between the muzzle at z = 8 and the target at z = 20, so the shot has to pass through
  // its owner.
  const auto gunner = Target({0, 2, 10}, 10, Layer::Actor);
  owner = gunner->gameObject->AddComponent<StunnableBody>();
  owner->damageFactor = 2;
  Launch({0, 2, 8});
  world.Run(0.5f);
  EXPECT_EQ(gunner->health, 10) << "it flies out of its owner";
  // The owner's factor doubles the damage: 10 - 2 * 2 = 6. Once he is gone the plain 2 is taken,
  // which leaves 4.
  EXPECT_EQ(target->health, 6);

  Object::Destroy(owner->gameObject);
  // Destroy takes effect at the end of the frame, so a step is needed before the owner is really
  // gone.
  world.Step();
  Launch({0, 2, 8});
  world.Run(0.5f);
  EXPECT_EQ(target->health, 4) << "a shot outlives who fired it";
}

TEST_F(Shot, SetsOffWhatOnlyHasHitPoints) {
  const auto squib = world.Spawn("range/squib", {0, 2, 10});
  // Keeps it hanging at the height of the shot instead of falling out of its way.
  squib->GetComponent<Rigidbody>()->SetKinematic(true);
  Launch({0, 2, 0});
  world.Run(0.6f);
  EXPECT_FALSE(squib);
}

TEST_F(Shot, GoesOnWhenItsTargetDiesOfIt) {
  LogCapture log;
  const auto first = Target({0, 2, 10}, 1), second = Target({0, 2, 20}, 10);
  weapon->passThroughBodies = true;
  weapon->stunDuration = 1;
  // Stun and sticking both concern the body that was hit, and the first target has 1 point against
  // 2 damage. The shot must neither stop in it nor touch it once it is dead.
  weapon->stickOnHit = weapon->stickOnlyIfSurvives = true;
  Launch({0, 2, 0});
  world.Run(0.5f);
  EXPECT_FALSE(first);
  EXPECT_EQ(second->health, 8);
  // The message is built just when the check fails, so the first line is not read from an empty
  // log.
  EXPECT_TRUE(log.Lines().empty()) << log.Lines()[0].text;
}

/// A Lash has nine links with a body each.
TEST_F(Shot, HurtsWhomItGoesThroughOnce) {
  const auto whole = Target({0, 2, 10}), limb = Target({0, 2, 14}), next = Target({0, 2, 18});
  // Makes the limb a part of the first target. The shot touches both, but the whole may lose 2
  // only once: 8, not 6.
  limb->parentBody = whole;
  weapon->passThroughBodies = true;
  Launch({0, 2, 0});
  world.Run(0.5f);
  EXPECT_EQ(whole->health, 8);
  EXPECT_EQ(next->health, 8);
}

/// It flies where its nose points, and each touch turns a thing with a Rigidbody.
TEST_F(Shot, KeepsItsWayThroughWhoeverItPassesAndOffAWall) {
  prefab->AddComponent<Rigidbody>()->continuous = true;
  prefab->AddComponent<SphereCollider>()->SetRadius(0.1f);
  weapon->accelerate = weapon->passThroughBodies = weapon->bounces = true;
  weapon->maxBounces = 1;
  // Start and end speed are equal, so the acceleration code steers the shot each frame while its
  // speed stays at 40.
  weapon->projectileSpeed = weapon->rampStartSpeed = 40;
  // Both stand on the line of flight: a direction of (0.1, 0, 1) gives x = 1 at z = 10 and x = 2
  // at z = 20. A turn at the first touch would make it miss the second.
  const auto first = Target({1, 2, 10}), second = Target({2, 2, 20});
  Box({0, 5, 30}, {40, 10, 1});
  const auto shot = Launch({0, 2, 0}, {0.1f, 0, 1});
  while (Flies(shot) && shot->Velocity().z > 0) world.Step();
  EXPECT_EQ(first->health, 8);
  EXPECT_EQ(second->health, 8);
  // The wall reverses just z and keeps the sideways part, as a mirror would.
  EXPECT_LT(Vector3::Angle(shot->Velocity(), {0.1f, 0, -1}), 1);
}

TEST_F(Shot, BouncesOffWallsAsOftenAsItMay) {
  // With 0 the first wall ends the shot. With 2 it turns at the far wall and at the near one and
  // ends when it meets the far one again.
  for (const int most : {0, 1, 2}) {
    Box({0, 5, 20}, {20, 10, 1});
    Box({0, 5, -1}, {20, 10, 1});
    weapon->bounces = true;
    weapon->maxBounces = most;
    EXPECT_EQ(TurnsOf(Launch({5, 5, 10})), most);
  }
}

/// It meets the wall and the floor in one frame.
TEST_F(Shot, ComesBackOutOfACorner) {
  Box({0, 5, 20}, {20, 10, 1});
  weapon->bounces = true;
  weapon->maxBounces = 2;
  // It goes down and forward at the same rate, so it reaches the wall's face at z = 19.5 when it
  // is 0.1 m above the floor. Both bounces are needed, and they use up the two that it has.
  const auto shot = Launch({0, 3, 16.6f}, {0, -1, 1});
  world.Run(0.4f);
  EXPECT_TRUE(Flies(shot));
  EXPECT_LT(Vector3::Angle(shot->Velocity(), {0, 1, -1}), 1);
}

/// Also a living thing that it touches as it turns.
TEST_F(Shot, HurtsNobodyWhoThrowsItBack) {
  const auto shield = Target({0, 2, 10}, 10, Layer::Actor);
  shield->gameObject->AddComponent<BounceSurface>();
  // Up to 20 degrees of turn send the shot back at most 40 degrees off its old line, so z must be
  // negative in each case.
  for (const float turn : {-20.f, -13.f, -5.f, 0.f, 6.f, 11.f, 17.f}) {
    shield->transform->SetEulerAngles({0, turn, 0});
    const auto shot = Launch({0, 2, 0});
    world.Run(0.3f);
    EXPECT_LT(shot->Velocity().z, 0) << turn;
  }
  // Checked after the whole series, so a single harmful touch at one of the angles would show.
  EXPECT_EQ(shield->health, 10);
}

TEST_F(Shot, BouncesToAndFroBetweenTheWallsOfOneRoom) {
  auto* walls = new Mesh;
  for (const float z : {-1.f, 20.f})
    for (const Vector3 corner : {Vector3(-9, 0), Vector3(-9, 9), Vector3(9, 9), Vector3(9, 0)})
      walls->vertices.push_back(corner + Vector3::Forward * z);
  // The two walls are wound in opposite order and so face each other across the room. As they form
  // one collider, a shot that ignored the collider it last touched would fly through the second
  // wall.
  walls->SetTriangles({0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7});
  const auto room = world.Create("Room");
  room->layer = Layer::Solid;
  room->AddComponent<MeshCollider>()->SetSharedMesh(walls);
  weapon->bounces = true;
  weapon->maxBounces = 3;
  EXPECT_EQ(TurnsOf(Launch({5, 5, 10})), 3);
}

TEST_F(Shot, StaysWhereItSticksAndGoesWithIt) {
  const auto target = Target({0, 2, 10});
  weapon->stickOnHit = true;
  weapon->projectileLifetime = 1;
  const auto shot = Launch({0, 2, 0});
  world.Run(0.5f);
  ASSERT_TRUE(Flies(shot));
  target->transform->SetPosition({3, 2, 10});
  EXPECT_NEAR(shot->transform->Position().x, 3, 0.01f);
  world.Run(0.7f);
  // 1.2 s have passed since the launch, more than the lifetime of 1 s, so sticking neither stops
  // nor restarts that clock.
  EXPECT_FALSE(Flies(shot)) << "its lifetime goes on";
  EXPECT_TRUE(target);
}

TEST_F(Shot, ShowsNothingOfItsLastEndAsItLeavesAgain) {
  Target({0, 2, 10});
  weapon->stickOnHit = true;
  weapon->stuckVisualPrefab = GameObject::CreatePrefab("Dust");
  const auto shot = Launch({0, 2, 0});
  world.Run(0.5f);
  ASSERT_EQ(shot->transform->ChildCount(), 1);
  const auto dust = shot->transform->Children()[0]->gameObject;
  EXPECT_TRUE(dust->activeInHierarchy());
  shot->Expire();
  // No step lies between the end and the new launch, so the pool returns the same object while the
  // old dust still hangs on it. It has to be switched off at once, not just marked for
  // destruction.
  EXPECT_EQ(Launch({0, 2, 0}), shot);
  EXPECT_FALSE(dust->activeInHierarchy()) << "it is destroyed only at the end of the frame";
}

TEST_F(Shot, SitsDownOnlyWhereItIsLet) {
  weapon->stickOnHit = weapon->stickOnlyIfSurvives = weapon->passThroughBodies = true;
  const auto target = Target({0, 2, 10});
  const auto shot = Launch({0, 2, 0});
  world.Run(0.5f);
  EXPECT_EQ(shot->transform->Parent(), target->transform);
  const auto limb = Target({3, 2, 10}, 1);
  // The limb has 1 point and the shot deals 2, but the damage goes to the whole, which falls from
  // 8 to 6 and lives. Whether the shot may stick is decided by the whole.
  limb->parentBody = target;
  const auto rider = Launch({3, 2, 0});
  world.Run(0.5f);
  EXPECT_EQ(rider->transform->Parent(), limb->transform) << "the whole survives it";
  target->gameObject->AddComponent<NoStickMarker>();
  const auto other = Launch({0.3f, 2, 0});
  world.Run(0.5f);
  EXPECT_GT(other->transform->Position().z, 11) << "it has gone through him";
  // The shot that went through has hurt him as well: three shots of 2 leave 4 of 10.
  EXPECT_EQ(target->health, 4);
}

TEST_F(Shot, SitsDownOnWhoeverSurvivesItOnAHarshDay) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->profile.difficultyIndex = 2;  // takes a little less from machines
  weapon->stickOnHit = weapon->stickOnlyIfSurvives = weapon->passThroughBodies = true;
  // Has just as many points as the weapon's nominal damage. The difficulty takes a little off, so
  // he lives, and the choice between sticking and flying on must use the reduced number.
  const auto target = Target({0, 2, 10}, weapon->damage);
  const auto shot = Launch({0, 2, 0});
  world.Run(0.5f);
  ASSERT_TRUE(target);
  EXPECT_EQ(shot->transform->Parent(), target->transform);
}

TEST_F(Shot, FallsWhenWhatItStuckInIsGone) {
  prefab->AddComponent<StickToTarget>();
  weapon->stickOnHit = true;
  weapon->projectileNoGravity = false;
  weapon->projectileGravity = 5;
  const auto target = Target({0, 4, 10});
  const auto shot = Launch({0, 4, 0});
  // Five seconds with gravity on show that the shot really hangs on the target.
  world.Run(5);
  const float height = shot->transform->Position().y;
  Object::Destroy(target->gameObject);
  world.Run(0.3f);
  EXPECT_GT(height, 3);
  EXPECT_NEAR(shot->transform->Position().y, height - 0.6f, 0.2f) << "from rest";
  world.Run(2);
  EXPECT_NEAR(shot->transform->Position().y, 0, 0.1f) << "and sticks there";
}

TEST_F(Shot, MarksAThinWallThoughItHasABody) {
  prefab->AddComponent<Rigidbody>();
  prefab->AddComponent<SphereCollider>()->SetRadius(0.1f);
  weapon->hitMarkPrefab = GameObject::CreatePrefab("Mark");
  // Just 0.1 m thick, while the shot covers about 1.7 m in a sixtieth of a second. The mark has to
  // be put on the wall that was crossed, not looked for around the place where the body ends up.
  const auto wall = Box({0, 2, 10.3f}, {6, 4, 0.1f});
  Launch({0, 2, 0});
  world.Run(0.5f);
  const auto mark = GameObject::Find("Mark(Clone)");
  ASSERT_TRUE(mark);
  EXPECT_EQ(mark->transform->Parent(), wall->transform);
}

TEST_F(Shot, FliesOnAmongThoseOfItsVolley) {
  prefab->AddComponent<Rigidbody>();
  prefab->AddComponent<SphereCollider>()->SetRadius(0.1f);
  weapon->projectileSpeed = 20;
  const auto target = Target({0, 2, 10});
  // Two start in the very same place and the others touch them, so they would stop each other if
  // shots could collide. All four arrive: 10 - 4 * 2 = 2.
  for (const float aside : {0.f, 0.f, 0.05f, -0.05f}) Launch({aside, 2, 0});
  world.Run(1);
  EXPECT_EQ(target->health, 2);
}

TEST_F(Shot, OutlivesThoseThatItSticksBesideOrIn) {
  prefab->AddComponent<MeshRenderer>()->SetSharedMesh(Resources::Load<Mesh>("weapons/bolt"));
  weapon->stickOnHit = true;
  const auto target = Target({0, 2, 10});
  const auto first = Launch({0, 2, 0});
  world.Run(0.5f);
  const auto second = Launch({0, 2, 0});
  world.Run(0.5f);
  // The second follows the same line, but it must hang on the target and not on the first shot,
  // whose end would take it along.
  EXPECT_EQ(second->transform->Parent(), target->transform);

  const auto third = Launch({0, 2, 0});
  // Placed under the first shot by hand, to see that its end lets go of another shot and of a
  // pooled mark instead of taking them into the pool with it.
  third->transform->SetParent(first->transform);
  const auto mark = ObjectPool::Spawn(GameObject::CreatePrefab("Mark"), first->transform);
  first->Expire();
  EXPECT_TRUE(Flies(second));
  EXPECT_TRUE(Flies(third));
  EXPECT_FALSE(mark->transform->IsChildOf(*first->transform));
}

TEST_F(Shot, IsSeenAtRestOnWhatItSticksIn) {
  prefab->AddComponent<StickToTarget>();
  prefab->AddComponent<MeshRenderer>();
  weapon->stickOnHit = true;
  const auto machine = Target({0, 2, 10})->gameObject;
  machine->AddComponent<Rigidbody>()->useGravity = false;
  machine->AddComponent<SmoothMotion>();
  const auto seen = machine->AddComponent<MeshRenderer>();
  const auto shot = Launch({0, 2, 0})->GetComponent<Renderer>();
  world.Run(0.5f);
  // Set in motion after the shot has stuck, so both must move as one from then on.
  machine->GetComponent<Rigidbody>()->SetVelocity({8, 0, 0});
  world.Run(0.1f);
  for (int frame = 0; frame < 20; ++frame) {
    world.Step(1 / 144.f);
    // Compares where the two are drawn, not their transforms, since smoothing lies between them.
    // At 8 m/s the machine moves 5.6 cm in a frame, so lagging by one would break the limit of 1
    // cm.
    const Vector3 way = shot->DrawnMatrix().Position() - seen->DrawnMatrix().Position();
    EXPECT_NEAR(way.x, 0, 0.01f);
  }
}

TEST_F(Shot, LeavesAMarkThatGoesWithWhatItHit) {
  const auto target = Target({0, 2, 10}, 3);
  weapon->hitMarkPrefab = GameObject::CreatePrefab("Mark");
  Launch({0, 2, 0});
  world.Run(0.5f);
  const auto mark = GameObject::Find("Mark(Clone)");
  ASSERT_TRUE(mark);
  EXPECT_EQ(mark->transform->Position(), Vector3(0, 2, 9.5f));
  target->transform->SetPosition({3, 2, 10});
  EXPECT_EQ(mark->transform->Position(), Vector3(3, 2, 9.5f));
  // The first shot left 1 of 3 points, so this one kills. Neither the old mark nor the one of this
  // shot may be left in view.
  Launch({3, 2, 0});
  world.Run(0.5f);
  EXPECT_FALSE(target);
  EXPECT_TRUE(!mark || !mark->activeInHierarchy()) << "it may wait in its pool";
  EXPECT_FALSE(GameObject::Find("Mark(Clone)"));
}

TEST_F(Shot, FliesAsItsWeaponSays) {
  // Far to the side, so that just the homing shot turns towards him.
  player->motor->SetPosition({40, 0.1f, 10});
  using Order = void (*)(WeaponItem&);
  // At 20 m/s a free shot covers 10 m in 0.5 s. A gravity of 20 adds a drop of 20 * 0.25 / 2 = 2.5
  // m, a drag of 2 shortens the way to 20 * (1 - 1/e) / 2 = 6.3 m, and a delay of 1 s leaves the
  // shot where it is. With a turn rate of 100 the last one flies almost straight at the player.
  const std::tuple<const char*, Order, Vector3> kOrders[] = {
      // and where it is after 0.5 s
      {"ahead", [](WeaponItem&) {}, {0, 10, 10}},
      {"down", [](WeaponItem& it) { it.projectileGravity = 20; }, {0, 7.5f, 10}},
      {"slower", [](WeaponItem& it) { it.projectileDrag = 2; }, {0, 10, 6.3f}},
      {"later", [](WeaponItem& it) { it.accelerate = true, it.rampDelay = 1; }, {0, 10, 0}},
      {"at the player",
       [](WeaponItem& it) { it.homing = it.homeOnPlayer = true, it.homingTurnRate = 100; },
       {9.5f, 7.9f, 2.4f}}};
  for (const auto& [name, order, place] : kOrders) {
    SCOPED_TRACE(name);
    weapon = new WeaponItem;
    weapon->projectileSpeed = 20;
    weapon->projectileNoGravity = true;
    order(*weapon);
    const auto shot = Launch({0, 10, 0});
    world.Run(0.5f);
    EXPECT_LT(Vector3::Distance(shot->transform->Position(), place), 0.4f);
  }
}

TEST_F(Shot, FliesAsItsWeaponSaysAfterOthersHadIt) {
  player->motor->SetPosition({10, 0.1f, 10});
  prefab->AddComponent<Rigidbody>();
  prefab->AddComponent<PidRotationDriver>();
  // This level is a weapon and hides the fixture's level inside this test.
  const Ref<WeaponItem> level = weapon, falling = new WeaponItem, seeking = new WeaponItem;
  level->projectileSpeed = falling->projectileSpeed = seeking->projectileSpeed = 20;
  seeking->projectileNoGravity = seeking->homing = seeking->homeOnPlayer = true;
  seeking->homingTurnRate = 3;
  seeking->homingPidGains = {20, 40, 0.05f};
  std::vector<Vector3> places;  // after 0.5 s
  // Each weapon gets the shot back from another one, so gravity, homing and the driver's stored
  // error have to be reset. The second three must repeat the first three to within 1 cm.
  for (const auto& each : {level, falling, seeking, level, falling, seeking}) {
    weapon = each;
    const auto shot = Launch({0, 10, 0});
    world.Run(0.5f);
    places.push_back(shot->transform->Position());
    shot->Expire();
    world.Run(0.1f);
  }
  EXPECT_NEAR(places[0].y, 10, 0.01f);
  EXPECT_NEAR(places[1].y, 8.8f, 0.1f);
  EXPECT_GT(places[2].x, 0.1f);
  for (int i = 0; i < 3; ++i) EXPECT_LT(Vector3::Distance(places[i], places[i + 3]), 0.01f) << i;
}

/// He is in its way only for a part of a long frame.
TEST_F(Shot, OfMachinesMeetsWhoRunsAcrossItsWayNoMoreOftenInLongFrames) {
  owner = world.Create<StunnableBody>();
  weapon->projectileSpeed = 15;
  weapon->damage = 0;  // he runs on
  std::vector<std::ptrdiff_t> hits;
  for (const float rate : {20.f, 240.f}) {
    player->motor->SetPosition({0, 0.1f, 0});
    InputEvents::SetAction("MoveX");
    // Brings him to full speed before the shots are placed ahead of where he is now.
    world.Run(1);
    std::vector<Ref<Projectile>> row;
    // About a hundred shots 5 cm apart fly across his path. At 15 m/s they need less than 0.5 s
    // for the 7 m to him, so the 0.7 s below are enough.
    for (float ahead = 1; ahead < 6; ahead += 0.05f)
      row.push_back(Launch(Position() + Vector3(ahead, 1, 7), Vector3::Back));
    for (float now = 0; now < 0.7f; now += 1 / rate) world.Step(1 / rate);
    // A shot that no longer flies has met him.
    hits.push_back(std::ranges::count_if(row, std::not_fn(Flies)));
    InputEvents::SetAction("MoveX", 0);
    world.Run(1);
  }
  EXPECT_GT(hits[1], 20);
  // In a frame of 1/20 s a shot moves 0.75 m and he about 0.3 m. Testing the shot's whole way
  // against one position of his would change the count, so both must be followed through the
  // frame.
  EXPECT_NEAR(hits[0], hits[1], 2);
}

TEST_F(Shot, PassesWhatItIsNotMeantFor) {
  const auto crate = Target({0, 2, 10}), machine = Target({0, 2, 20}, 10, Layer::Actor);
  weapon->hitMask = 1 << Layer::Actor;
  Launch({0, 2, 0});
  world.Run(0.5f);
  EXPECT_EQ(crate->health, 10);
  EXPECT_EQ(machine->health, 8);
}

TEST_F(Shot, MayEndWhereARoomBegins) {
  const auto volume = world.Create<BoxCollider>({0, 5, 20});
  volume->SetSize({10, 10, 10});
  // Switched off, so the shot can't simply strike it as an obstacle; the volume just says where
  // the room lies.
  volume->SetEnabled(false);
  const auto room = volume->gameObject->AddComponent<Room>();
  room->volume = volume;
  level->levelRooms.push_back(room);
  weapon->projectileSpeed = 20;
  weapon->expireInAreas = true;
  const auto shot = Launch({0, 5, 0});
  // The room begins at z = 15. After 0.6 s the shot is at 12 and still outside, after 0.9 s it
  // would be at 18.
  world.Run(0.6f);
  EXPECT_TRUE(Flies(shot));
  world.Run(0.3f);
  EXPECT_FALSE(Flies(shot));
}

TEST_F(Shot, SeeksWhatIsBeforeIt) {
  GameSettings::Instance()->targetLayerMask = 1 << Layer::Actor;
  weapon->projectileSpeed = 20;
  weapon->homing = true;
  weapon->homingTurnRate = 3;
  weapon->homingSearchRadius = 30;
  const struct {
    Vector3 at;
    bool excluded, isHit;
  } cases[] = {{{7, 5, 20}, false, true}, {{7, 5, 20}, true, false}, {{20, 5, 12}, false, false}};
  for (const auto& [at, excluded, isHit] : cases) {
    const auto target = Target(at, 10, Layer::Actor);
    target->homingExcluded = excluded;
    Launch({0, 5, 0});
    world.Run(3);
    EXPECT_EQ(target->health < 10, isHit) << at.x << " " << excluded;
    Object::DestroyImmediate(target->gameObject);
  }
  const auto seen = Target({7, 5, 20}, 10, Layer::Actor);
  Target({-3, 5, 12}, 10, Layer::Actor);  // nearer, but
  // Covers the line from the muzzle to the nearer target, which crosses z = 8 at x = -2. What
  // can't be seen must not draw the shot away from the one that can.
  Box({-2.5f, 5, 8}, {3, 4, 0.3f});
  Launch({0, 5, 0});
  world.Run(3);
  EXPECT_LT(seen->health, 10);
}

TEST_F(Shot, ReachesThePlayerBeforeTheFloor) {
  // With such a radius a shot that sinks towards him comes near the floor early, yet it must reach
  // him first. At 9 m/s the 20 m take about 2.2 s.
  prefab->GetComponent<Projectile>()->radius = 0.6f;
  weapon->projectileSpeed = 9;
  weapon->homing = weapon->homeOnPlayer = true;
  weapon->homingTurnRate = 0.9f;
  Launch({0, 2, 20}, Vector3::Back);
  world.Run(2.5f);
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Shot, BeginsAnewWhenThePoolGivesItOutAgain) {
  weapon->accelerate = true;
  weapon->rampStartSpeed = 10;
  weapon->rampDelay = 0.1f;
  weapon->rampDuration = 0.2f;
  weapon->projectileLifetime = 0.5f;
  weapon->useLimit = 1;
  Ref<Projectile> first;
  for (int round = 0; round < 2; ++round) {
    const auto shot = Launch({0, 5, 0});
    shot->CountAsUse();
    if (round == 0) first = shot;
    EXPECT_EQ(shot, first);
    world.Run(0.08f);
    // Still inside the delay of 0.1 s. If the second round kept the clock of the first, it would
    // already be faster here.
    EXPECT_NEAR(shot->Velocity().Magnitude(), 10, 0.01f);
    world.Run(0.3f);
    // At 0.38 s the ramp, which ends at 0.3 s, is over, and the lifetime of 0.5 s is not.
    EXPECT_NEAR(shot->Velocity().Magnitude(), 100, 0.01f);
    EXPECT_EQ(level->liveShotCounts[weapon], 1);
    shot->Expire();
    // Ending twice must give back the use once, or the count would drop below zero and let through
    // more shots than the limit.
    shot->Expire();
    EXPECT_EQ(level->liveShotCounts[weapon], 0);
    EXPECT_FALSE(Flies(shot));
  }
}

}  // namespace
}  // namespace halvorn
