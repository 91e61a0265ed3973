/*
 * Compares a registry's radius searches with a plain walk over the lamps, after some were moved,
 * taken out, switched off or destroyed. Query replaces what the list held before, so one list
 * serves all the searches.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {
namespace {

class Lamp : public Behaviour {
  TYPE(Lamp, Behaviour)
};
DESCRIBE(Lamp)

TEST(SpatialGridRegistry, FindsTheSameAsALookAtAll) {
  World world;
  const auto registry = world.Create<SpatialGridRegistry>();
  std::vector<Ref<Lamp>> lamps, found;
  registry->Query(Vector3(), 100, false, false, found);
  EXPECT_TRUE(found.empty());
  for (int i = 0; i < 300; ++i) {
    lamps.push_back(world.Create<Lamp>(Random::insideUnitSphere() * 40));
    registry->Add(lamps.back(), 10);
  }
  lamps[0]->transform->SetPosition({5, 0, 0});  // exactly at the radius of the first query
  registry->Move(lamps[0]);
  registry->Remove(lamps[1]);
  lamps[2]->gameObject->SetActive(false);
  // Destroyed without a Remove, so the registry itself has to leave out the dead lamp.
  Object::DestroyImmediate(lamps[3]);

  // The square of 1e30 no longer fits a float, yet so wide a search must still end and find all
  // that are left.
  for (const float radius : {5.f, 12.f, 39.f, 200.f, 1e30f}) {
    for (const Vector3 at : {Vector3(), Vector3(-9.5f, 20, 3)}) {
      std::vector<Ref<Lamp>> expected;
      for (Lamp& lamp : Alive(lamps))
        if (Ref(&lamp) != lamps[1] && Vector3::Distance(at, lamp.transform->Position()) <= radius)
          expected.push_back(&lamp);
      registry->Query(at, radius, false, true, found);
      EXPECT_TRUE(std::is_sorted(found.begin(), found.end(), [&](auto& a, auto& b) {
        return Vector3::Distance(at, a->transform->Position()) <
               Vector3::Distance(at, b->transform->Position());
      }));
      std::sort(found.begin(), found.end());
      std::sort(expected.begin(), expected.end());
      EXPECT_EQ(found, expected);
      // The third argument leaves out inactive lamps, here lamps[2]; unsorted, only the count is
      // compared.
      registry->Query(at, radius, true, false, found);
      std::erase(expected, lamps[2]);
      EXPECT_EQ(found.size(), expected.size());
    }
  }
}

}  // namespace
}  // namespace halvorn
