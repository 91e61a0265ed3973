/*
 * Puts the pool under random load and checks its books after each frame. Every Fly answers its
 * hooks and engine events with a random act on a random instance, so spawns, returns and
 * destructions happen in the middle of one another. The globals carry the dice, the known
 * instances and the acts left, and the test sets them anew for each seed.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

RandomStream dice;
Ref<GameObject> prefab;
std::vector<Ref<PooledObject>> markers;
// One act can set off hooks that act again. This budget ends such chains, and at 0 the flies keep
// still.
int actsLeft = 0;  // in this frame

/// Spawns, hands back or destroys anybody whenever it is told something.
class Fly : public Behaviour, public PoolHooks, public PoolCreationHook {
 public:
  void OnPoolInstanceCreated(PooledObject& marker) override { markers.push_back(&marker); }
  void OnSpawned() override { Act(); }
  void OnDespawned() override {
    Act();
    // With no acts left nothing is thrown, so filling up between the frames can't fail.
    if (actsLeft > 0 && dice.value() < 0.05f) {
      // This must be set before the throw, as the test leaves out such an instance.
      hasFailed = true;
      throw std::runtime_error("It fails");
    }
  }
  bool hasFailed = false;  ///< and so got stuck on its way back

 protected:
  void OnEnable() override { Act(); }
  void Update() override { Act(); }
  void OnDisable() override { Act(); }
  void OnDestroy() override { Act(); }

 private:
  static void Act() {
    // Once used up, the count just goes further below zero until the test sets it again.
    if (--actsLeft < 0) return;
    const auto marker = markers[dice.Range(0, static_cast<int>(markers.size()))];
    if (!marker) return;
    const Ref<GameObject> object = marker->gameObject;
    try {
      switch (dice.Range(0, 10)) {
        case 0:
          return ObjectPool::DespawnNow(*marker);
        case 1:
          return ObjectPool::DespawnNow(*marker, true);
        case 2:
        case 3:
          return ObjectPool::Despawn(object, dice.Range(0, 0.1f), dice.value() < 0.5f);
        case 4:
          return ObjectPool::CreateInstance(prefab, 3);
        case 5:
          return Object::DestroyImmediate(object);
        // The numbers 6 to 9 end here, so four acts in ten spawn, which makes up for those
        // destroyed.
        default:
          ObjectPool::Spawn(prefab);
      }
    } catch (const std::runtime_error&) {  // of another's hook
    }
  }

  TYPE(Fly, Behaviour)
};
DESCRIBE(Fly)

TEST(PoolStorm, LosesNobodyAndTakesNobodyAway) {
  // It stops after the first seed that fails, and the trace names it. The same seed rolls the same
  // dice again.
  for (int seed = 0; seed < 40 && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    World world;
    LogCapture log;
    dice = RandomStream(seed);
    markers.clear();
    world.Create<ObjectPool>();
    prefab = GameObject::CreatePrefab("Fly");
    prefab->AddComponent<Fly>();
    for (int frame = 0; frame < 30; ++frame) {
      std::erase_if(markers, [](const auto& marker) { return !marker; });
      // The flies must keep still while the number is brought back to six.
      actsLeft = 0;
      while (markers.size() < 6) ObjectPool::Spawn(prefab);
      actsLeft = 40;
      world.Step(0.02f);
      actsLeft = 0;
      for (PooledObject& marker : Alive(markers)) {
        if (marker.GetComponent<Fly>()->hasFailed) continue;
        const PrefabPool& pool = *marker.pool;
        const auto waiting = std::count(pool.available.begin(), pool.available.end(), &marker);
        const auto pending = std::count(pool.pending.begin(), pool.pending.end(), &marker);
        // An instance in the pool is in exactly one of the two lists, and once. A sum of 2 would
        // mean two users for it, and a sum of 0 that it is lost.
        EXPECT_EQ(waiting + pending, marker.inPool);
        // Only a pending one may still be active.
        EXPECT_FALSE(waiting && marker.gameObject->activeSelf());
        EXPECT_FALSE(marker.inPool && marker.despawnAt >= 0) << "its next user would lose it";
      }
    }
  }
}

}  // namespace
}  // namespace halvorn
