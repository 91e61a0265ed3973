/*
 * Follows instances of one prefab through ObjectPool: spawned, handed back, kept waiting and
 * spawned again, with a look at what must be reset in between. The static calls work on the pool
 * that the fixture creates in its World. A Spark on a child object writes down each hook it hears,
 * so its text shows which hooks ran and in what order. Comparing references shows whether an
 * instance was reused or made anew.
 */
#include "halvorn/util/pools/ObjectPool.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Transform.h"

namespace halvorn {
namespace {

class Spark : public Behaviour, public PoolHooks, public PoolCreationHook {
 public:
  std::string life;
  void OnPoolInstanceCreated(PooledObject&) override { life += "made "; }
  void OnDespawned() override { life += "despawned "; }
  void OnSpawned() override { life += "spawned "; }

 protected:
  void Awake() override { life += "awake "; }

  TYPE(Spark, Behaviour)
};
DESCRIBE(Spark)

struct ObjectPoolTest : testing::Test {
  ObjectPoolTest() {
    pool = world.Create<ObjectPool>();
    prefab = GameObject::CreatePrefab("Spark");
    // The Spark sits on a child, so the hooks have to reach further than the root.
    GameObject::Create("Glow", prefab->transform)->AddComponent<Spark>();
  }
  static Ref<Spark> In(Ref<GameObject> instance) {
    // Inactive objects are included, as an instance in the pool is switched off.
    return instance->GetComponentInChildren<Spark>(true);
  }

  World world;
  Ref<ObjectPool> pool;
  Ref<GameObject> prefab;
};

TEST_F(ObjectPoolTest, ReusesWhatComesBack) {
  const auto first = ObjectPool::Spawn(prefab);
  // The creation hook comes before Awake. The first spawn doesn't call OnSpawned, which is kept
  // for instances that come back.
  EXPECT_EQ(In(first)->life, "made awake ");
  EXPECT_TRUE(prefab->activeSelf());
  const PooledRef<Spark> hold(In(first));
  // The transform has no pool hooks, yet a reference to it must expire with the use as well.
  const PooledRef<Transform> holdOutside(first->transform);
  EXPECT_EQ(hold.Target(), In(first));

  ObjectPool::DespawnObject(first);
  EXPECT_FALSE(first->activeInHierarchy());
  EXPECT_FALSE(hold.IsValid());
  EXPECT_FALSE(holdOutside.IsValid());

  const auto parent = world.Create("Parent");
  EXPECT_EQ(ObjectPool::Spawn(prefab, parent->transform), first);
  EXPECT_EQ(first->transform->Parent(), Ref(parent->transform));
  EXPECT_EQ(In(first)->life, "made awake despawned spawned ");
  EXPECT_EQ(first->GetComponent<PooledObject>()->useCount, 2);
  // The object is alive and in use again, but this is its second use and the reference was taken
  // in the first. Otherwise an old holder would act on what now belongs to another.
  EXPECT_FALSE(holdOutside.IsValid());

  LogCapture log;
  ObjectPool::DespawnObject(first);
  // Entering it twice would let the next two spawns hand out the same object to two users.
  ObjectPool::DespawnObject(first);
  EXPECT_TRUE(log.Contains("in its pool already"));
  EXPECT_NE(ObjectPool::Spawn(prefab), ObjectPool::Spawn(prefab));
}

TEST_F(ObjectPoolTest, GivesWhatItSpawnsToTheSceneThatIsPlayed) {
  const auto shot = ObjectPool::Spawn(prefab);
  ObjectPool::DespawnObject(shot);
  Scene& level = Scene::Open("Level");
  // The instance was made before this scene was active, so it has to be moved over on its way out
  // of the pool.
  Scene::SetActive(&level);
  EXPECT_EQ(ObjectPool::Spawn(prefab), shot);
  EXPECT_EQ(shot->GetScene(), Ref(&level)) << "it would outlive its level";
}

TEST_F(ObjectPoolTest, PlacesUnderAParentAsIfItWereNew) {
  prefab->transform->SetLocalPosition({0, 1, 0});
  const auto trail = ObjectPool::Spawn(prefab);
  // These values are left over from the last use. None may survive: the prefab's own local place
  // (0, 1, 0) under a parent at (5, 0, 0) gives (5, 1, 0), with no turn and a scale of 1.
  trail->transform->SetPositionAndRotation({30, 2, 50}, Quaternion::Euler(0, 90, 0));
  trail->transform->SetLocalScale(Vector3::One * 3);
  ObjectPool::DespawnObject(trail);

  const auto shot = world.Create("Shot");
  shot->transform->SetPosition({5, 0, 0});
  EXPECT_EQ(ObjectPool::Spawn(prefab, shot->transform), trail);
  EXPECT_EQ(trail->transform->Position(), Vector3(5, 1, 0));
  EXPECT_EQ(trail->transform->Forward(), Vector3::Forward);
  EXPECT_EQ(trail->transform->LossyScale(), Vector3::One);
}

TEST_F(ObjectPoolTest, HandsOutBodiesAtRest) {
  prefab->AddComponent<Rigidbody>();
  const auto body = ObjectPool::SpawnComponent<Rigidbody>(prefab);
  body->SetVelocity({0, 9, 0});
  body->SetAngularVelocity({3, 0, 0});
  // The step lets physics take up the velocities before the body goes back.
  world.Step();
  ObjectPool::DespawnObject(body->gameObject);
  EXPECT_EQ(ObjectPool::SpawnComponent<Rigidbody>(prefab), body);
  EXPECT_EQ(body->Velocity(), Vector3::Zero);
  EXPECT_EQ(body->AngularVelocity(), Vector3::Zero);
}

TEST_F(ObjectPoolTest, DespawnsOnBothClocksAndOnlyOnce) {
  const auto game = ObjectPool::Spawn(prefab), real = ObjectPool::Spawn(prefab),
             moved = ObjectPool::Spawn(prefab);
  ObjectPool::Despawn(game, 2);
  ObjectPool::Despawn(real, 2, true);
  ObjectPool::Despawn(moved, 5, true);
  // A later request replaces the earlier one, clock included. The 5 real seconds no longer count,
  // only 1 second of game time.
  ObjectPool::Despawn(moved, 1);
  Time::timeScale = 0;
  // Game time stands still, so only the instance on the real clock runs out.
  world.Run(2.1f);
  EXPECT_TRUE(game->activeSelf());
  EXPECT_FALSE(real->activeSelf());
  EXPECT_TRUE(moved->activeSelf());
  Time::timeScale = 1;
  world.Run(1.1f);
  EXPECT_FALSE(moved->activeSelf());
  // What came back first goes out first.
  EXPECT_EQ(ObjectPool::Spawn(prefab), real);
  EXPECT_EQ(ObjectPool::Spawn(prefab), moved);
  // By now over 7 real seconds have passed since the request for 5, so it would have struck if it
  // were only put aside. The first instance has used up its 2 seconds of game time.
  world.Run(4);
  EXPECT_FALSE(game->activeSelf());
  EXPECT_TRUE(moved->activeSelf());
}

TEST_F(ObjectPoolTest, HandsOutWhatWasKeptActiveToOneUserOnly) {
  const auto instance = ObjectPool::Spawn(prefab);
  PooledObject& marker = *instance->GetComponent<PooledObject>();
  const PooledRef<Spark> hold(In(instance));
  ObjectPool::Despawn(instance, 1);
  // With true the instance stays active and waits in the pool for a new user within this frame.
  // The timed despawn set just before must go, or it would take the instance from that user.
  ObjectPool::DespawnNow(marker, true);
  EXPECT_TRUE(instance->activeSelf());
  EXPECT_EQ(ObjectPool::Spawn(prefab), instance);
  // Handed on in this way, it hears neither of the two hooks.
  EXPECT_EQ(In(instance)->life, "made awake ");
  EXPECT_NE(ObjectPool::Spawn(prefab), instance);
  world.Run(2);
  EXPECT_TRUE(instance->activeSelf());

  ObjectPool::DespawnNow(marker, true);
  // Nobody has asked for it this time, so the step completes the return, with its hook.
  world.Step();
  EXPECT_FALSE(instance->activeSelf());
  EXPECT_EQ(In(instance)->life, "made awake despawned ");
}

TEST_F(ObjectPoolTest, MakesReservesAndForgetsThem) {
  ObjectPool::CreateInstance(prefab, 5);
  // The number is a total to reach and not one to add, so there are still 5.
  ObjectPool::CreateInstance(prefab, 5);
  EXPECT_EQ(pool->GetComponentsInChildren<Spark>(true).size(), 5u);
  const auto out = ObjectPool::Spawn(prefab), returned = ObjectPool::Spawn(prefab);
  ObjectPool::DespawnNow(*returned->GetComponent<PooledObject>(), true);
  // Those waiting are destroyed, even the one still active. The one in use is left to its user and
  // destroyed only when it comes back.
  ObjectPool::ClearPool(prefab);
  world.Step();
  EXPECT_EQ(pool->GetComponentsInChildren<Spark>(true).size(), 0u);
  EXPECT_FALSE(returned);
  ObjectPool::DespawnObject(out);
  world.Step();
  EXPECT_FALSE(out);
}

TEST_F(ObjectPoolTest, SavesInstancesFromADyingParent) {
  const auto level = world.Create("Level");
  const auto outer = ObjectPool::Spawn(prefab, level->transform);
  const auto inner = ObjectPool::Spawn(prefab, outer->transform);
  const auto loyal = ObjectPool::Spawn(prefab, level->transform);
  loyal->GetComponent<PooledObject>()->ignoreParentDespawn = true;
  // This has to come before the parent is destroyed, as children die with it. It also reaches the
  // inner instance, which hangs below another one.
  ObjectPool::DespawnChildren(level);
  Object::Destroy(level);
  world.Step();
  EXPECT_FALSE(loyal);
  EXPECT_EQ(ObjectPool::Spawn(prefab), outer);
  EXPECT_EQ(ObjectPool::Spawn(prefab), inner);
}

TEST_F(ObjectPoolTest, InstantiatesAndDestroysWhenSwitchedOff) {
  pool->poolingDisabled = true;
  const auto instance = ObjectPool::Spawn(prefab);
  // Without pooling there is no creation hook, but the despawn hook still runs before the object
  // is destroyed.
  EXPECT_EQ(In(instance)->life, "awake ");
  ObjectPool::DespawnObject(instance);
  EXPECT_EQ(In(instance)->life, "awake despawned ");
  world.Step();
  EXPECT_FALSE(instance);
}

}  // namespace
}  // namespace halvorn
