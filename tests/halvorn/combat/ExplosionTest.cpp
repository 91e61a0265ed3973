/*
 * Sets off blasts on a shooting range and checks whom they hurt, spare and push, what marks and
 * light they leave, and how shots that burst send out more. The fixture holds a prefab that a test
 * may alter before its first blast; Explode then takes an instance from the pool, names its source
 * and lets time run until the damage is done. As the pool gives instances out again, several tests
 * set off two blasts or more and compare them, so their order within a test matters.
 */
#include "halvorn/combat/projectiles/Explosion.h"

#include "engine/graphics/Light.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/ProjectileSpawner.h"
#include "halvorn/platform/GameSettings.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

class Blast : public ShootingRange {
 protected:
  Ref<Explosion> Explode(Vector3 at, Ref<StunnableBody> by = {}) {
    const auto blast = ObjectPool::SpawnComponentAt<Explosion>(prefab, at, Quaternion::Identity);
    // The source has to be set before time runs, because the blast goes off within that tenth of a
    // second and its source has a say in whom it harms.
    blast->SetSource(by, {});
    world.Run(0.1f);
    return blast;
  }

  // Each test has a fixture of its own, so it can change this prefab without touching the next
  // test. With these numbers a target loses 10 points, less one for each metre to its surface.
  Ref<GameObject> prefab = [] {
    const auto prefab = GameObject::CreatePrefab("Blast");
    const auto blast = prefab->AddComponent<Explosion>();
    blast->radius = 10;
    blast->damage = 10;
    blast->distanceFalloff = true;
    return prefab;
  }();
};

TEST_F(Blast, HurtsEverybodyOnceAndTheNearMost) {
  const auto near = Target({0, 5, 22.5f}, 100), far = Target({0, 5, 28.5f}, 100),
             beyond = Target({0, 5, 40}, 100);
  Box({0, 5, 24}, Vector3::One)->transform->SetParent(near->transform);  // another part of it
  Target({0, 5, 23.5f}, 100)->parentBody = near;                         // and one of its limbs
  const auto first = Explode({0, 5, 20});
  // The numbers fit a surface half a metre before each middle: 2 m to near give 10 * (1 - 2 / 10)
  // = 8, and 8 m to far give 2. The box and the limb add nothing, as one body pays once, for its
  // nearest part.
  EXPECT_NEAR(near->health, 92, 0.01f);
  EXPECT_NEAR(far->health, 98, 0.01f);
  EXPECT_EQ(beyond->health, 100);
  EXPECT_EQ(Explode({0, 5, 20}), first) << "the pool gives it out again,";
  EXPECT_NEAR(near->health, 84, 0.01f) << "and it is no dud";
}

TEST_F(Blast, ShinesFromTheFrameOnInWhichTheLightOfItsShotGoesOut) {
  world.Spawn("weapons/blast", {0, 5, 20});
  // The light is looked for before world.Step in each round, so frame 0 is the very frame of the
  // spawn.
  for (int frame = 0; frame < 6; ++frame, world.Step())
    EXPECT_TRUE(std::ranges::any_of(Light::All(), [](const Light* it) {
      return it->type == LightType::Point && it->intensity > 1;
    })) << frame;
}

TEST_F(Blast, LeavesNoMarkThatHangsOverAnEdge) {
  prefab->GetComponent<Explosion>()->scorchPrefab = GameObject::CreatePrefab("Scorch");
  const auto wall = Box({0, 20, 21}, {20, 10, 1});
  // The wall reaches from y = 15 to 25. At 20 a mark has room for its full size; at 24 the edge is
  // 1 m away and the mark shrinks to 0.4.
  for (const auto& [height, size] : {std::pair(20.f, 1.f), std::pair(24.f, 0.4f)}) {
    wall->gameObject->layer = size < 1 ? Layer::Solid : Layer::Platform;  // lifts have marks, too
    Explode({0, height, 20});
    ASSERT_FALSE(wall->transform->Children().empty());
    EXPECT_FLOAT_EQ(wall->transform->Children().back()->LocalScale().x, size);
  }
  Explode({0, 20.3f, 20});
  EXPECT_EQ(wall->transform->Children().size(), 2u) << "marks in one place would become a blot";
}

TEST_F(Blast, SparesWhomItMust) {
  const auto shielded = Target({0, 5, 25}, 100), gunner = Target({5, 5, 20}, 100),
             friendOfHis = Target({0, 5, 15}, 100);
  const auto body = gunner->gameObject->AddComponent<StunnableBody>();
  friendOfHis->gameObject->AddComponent<StunnableBody>();
  prefab->GetComponent<Explosion>()->lineOfSightTest = true;
  // Hides z = 25 from the blast, while the gunner at x = 5 is past its edge at x = 4 and the other
  // stands on the near side.
  Box({0, 5, 23}, {8, 8, 0.5f});
  Explode({0, 5, 20}, body);
  EXPECT_EQ(shielded->health, 100);
  // His own blast hurts him while harmsActors is on; below, the same blast with it off leaves both
  // whole.
  EXPECT_LT(gunner->health, 100);
  EXPECT_LT(friendOfHis->health, 100);

  body->harmsActors = false;
  gunner->health = friendOfHis->health = 100;
  Explode({0, 5, 20}, body);
  EXPECT_EQ(gunner->health, 100);
  EXPECT_EQ(friendOfHis->health, 100);
}

TEST_F(Blast, ReachesWhoeverStandsBehindOthers) {
  prefab->GetComponent<Explosion>()->lineOfSightTest = true;
  const auto first = Target({0, 5, 22}, 100, Layer::Actor),
             second = Target({0, 5, 24}, 100, Layer::Actor);
  Explode({0, 5, 20});
  // 1.5 m and 3.5 m to their surfaces make 8.5 and 6.5 points, so an actor in front takes nothing
  // off for the one behind.
  EXPECT_NEAR(first->health, 91.5f, 0.01f);
  EXPECT_NEAR(second->health, 93.5f, 0.01f);
  first->transform->SetParent(second->transform);  // a shield of his own
  Explode({0, 5, 20});
  // Unchanged since the first blast: what hangs on the second body itself does stand in the way.
  EXPECT_NEAR(second->health, 93.5f, 0.01f);
  first->gameObject->layer = Layer::Shell;  // which lets shots through
  Explode({0, 5, 20});
  EXPECT_NEAR(second->health, 87, 0.01f);
}

TEST_F(Blast, DoesTheSameWhileDamageIsLogged) {
  const auto shielded = Target({0, 5, 25}, 100);
  Box({0, 5, 23}, {8, 8, 0.5f});
  for (const bool logs : {false, true}) {
    // The switch lives in a singleton that outlasts the test, so it is turned off at the end.
    // EXPECT rather than ASSERT lets the test get there after a failure.
    GameSettings::Instance()->debugSwitches.logDamage = logs;
    shielded->health = 100;
    Explode({0, 5, 20});
    // The box doesn't count while lineOfSightTest is left alone: 4.5 m to the surface leave 5.5
    // points.
    EXPECT_FLOAT_EQ(shielded->health, 94.5f) << logs;
  }
  GameSettings::Instance()->debugSwitches.logDamage = false;
}

TEST_F(Blast, PassesOverWhomSomethingShieldsFromIt) {
  player->body->firstCounter = 1;
  Explode(Position() + Vector3::Right);
  EXPECT_EQ(player->HealthFraction(), 1);
  player->body->firstCounter = 0;
  Explode(Position() + Vector3::Right);
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Blast, MayOnlyPush) {
  prefab->GetComponent<Explosion>()->damage = 0;
  Explode({0, 1, 3});
  EXPECT_GT(Position().Magnitude(), 0.05f);
  EXPECT_EQ(player->damageHandler->lastHitTime, 0) << "he isn't hurt by nothing";
}

TEST_F(Blast, SendsOutShotsThatDoSoOnlyThreeTimes) {
  const Ref<WeaponItem> weapon = new WeaponItem;
  weapon->projectilePrefab = GameObject::CreatePrefab("Shot");
  weapon->projectilePrefab->AddComponent<Projectile>();
  weapon->detonationEffectPrefab = GameObject::CreatePrefab("Rest");
  weapon->detonationEffectPrefab->AddComponent<ProjectileSpawner>();
  weapon->projectileSpeed = 1;
  weapon->projectileNoGravity = weapon->splits = true;
  // The weapon splits into itself, so the chain has to end by a limit and not for want of a next
  // weapon.
  weapon->splitWeapon = weapon;
  weapon->splitCount = 3;

  const auto shot = ObjectPool::SpawnComponent<Projectile>(weapon->projectilePrefab);
  shot->transform->SetPosition({0, 50, 0});
  shot->Setup(weapon, {});
  shot->Launch();
  for (const std::size_t expected : {3, 9, 27, 0}) {
    // Listed before they expire, so the shots born of them wait for the next round: 1 becomes 3,
    // then 9, then 27, and those 27 leave nothing.
    const auto all = Object::FindObjectsOfType<Projectile>();
    for (Projectile& each : Alive(all)) each.Expire();
    world.Run(0.1f);
    EXPECT_EQ(Object::FindObjectsOfType<Projectile>().size(), expected);
  }
}

/// As when a pod cracks on it.
TEST_F(Blast, SendsItsShotsOutOnThisSideOfAFloor) {
  // Its top is at y = 19.8 + 0.2 = 20 and the pod bursts 0.3 m above, so a spread of 0.3 m reaches
  // right down to it.
  const auto floor = Box({0, 19.8f, 10}, {20, 0.4f, 20});
  for (const int layer : {Layer::Solid, Layer::Platform}) {
    floor->gameObject->layer = layer;
    const auto pod = world.Create<ProjectileSpawner>({0, 20.3f, 10});
    pod->childWeapon = Resources::Load<WeaponItem>("enemies/sower/seeds");
    pod->count = 8;
    pod->spreadRadius = 0.3f;
    pod->overrideSpeed = true;
    pod->childSpeed = 5.5f;
    world.Run(0.2f);
    const auto seeds = Object::FindObjectsOfType<Projectile>();
    EXPECT_FALSE(seeds.empty());
    for (const auto& seed : seeds) EXPECT_GT(seed->transform->Position().y, 20) << layer;
    world.Run(3);
  }
}

/// The hardest weapon, too.
TEST_F(Blast, TakesNobodyHalfHisLifeWhoBlewItUp) {
  prefab->GetComponent<Explosion>()->damage = 15;
  // A reference, so it shows the health after the blast, while before keeps a copy. Of the 15
  // points he loses about 4.
  const float& health = player->damageHandler->health;
  const float before = health;
  Explode(Position() + Vector3::Up, player->body);
  EXPECT_NEAR(health, before - 4, 0.1f);
}

TEST_F(Blast, HurtsAsMuchWhateverHasBurstBefore) {
  const auto damageOf = [&](std::string_view weapon) {
    const auto blast =
        Resources::Load<WeaponItem>(weapon)->SpawnDetonationEffect(*world.Create()->transform);
    const float damage = blast->GetComponent<Explosion>()->damage;
    // Back to the pool, so that the next call may get the same instance; damage left over from the
    // stork would show in the second reading of the heron.
    ObjectPool::DespawnObject(blast);
    return damage;
  };
  const float heron = damageOf("weapons/heron");
  EXPECT_NE(damageOf("weapons/stork"), heron);
  EXPECT_EQ(damageOf("weapons/heron"), heron);
}

}  // namespace
}  // namespace halvorn
