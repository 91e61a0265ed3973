/*
 * Steps a world by hand to check how scenery drops copies along a path and switches objects off
 * after a time.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/util/scenery/DistanceSpawner.h"
#include "halvorn/util/scenery/TimedActivator.h"

namespace halvorn {
namespace {

TEST(DistanceSpawner, DropsOneAFrameAndCarriesTheRestOver) {
  World world;
  const auto spawner = world.Create<DistanceSpawner>();
  spawner->spacing = 1;
  spawner->prefab = GameObject::CreatePrefab("Crumb");
  std::vector<float> places;
  // The crumb is destroyed at once, so the next Find can only hit a new one.
  const auto walk = [&](float way) {
    spawner->transform->Translate({way, 0, 0});
    world.Step();
    if (const auto crumb = GameObject::Find("Crumb(Clone)")) {
      places.push_back(crumb->transform->Position().x);
      Object::DestroyImmediate(crumb);
    }
  };
  world.Step();
  for (int i = 0; i < 4; ++i) walk(0.6f);
  ASSERT_EQ(places.size(), 2u);
  EXPECT_NEAR(places[0], 1, 1e-5f);
  EXPECT_NEAR(places[1], 2, 1e-5f);

  places.clear();
  // Four steps of 0.6 led to 2.4; the leap to 7.4 owes crumbs at 3, 4, 5, 6 and 7, but only the
  // one at 3 falls in this frame.
  walk(5);
  ASSERT_EQ(places.size(), 1u);
  EXPECT_NEAR(places[0], 3, 1e-5f);
  for (int i = 0; i < 9; ++i) walk(0);
  EXPECT_EQ(places.size(), 5u);
}

TEST(TimedActivator, SwitchesOffWhenItsTimeIsOver) {
  World world;
  const auto activator = world.Create<TimedActivator>();
  const auto lamp = world.Create();
  lamp->SetActive(false);
  activator->duration = 2;
  activator->targets = {{}, lamp};
  activator->ActivateAll();
  world.Run(1.5f);
  activator->RestartTimer();
  world.Run(1.9f);
  EXPECT_TRUE(lamp->activeSelf());
  world.Run(0.2f);
  EXPECT_FALSE(lamp->activeSelf());
}

}  // namespace
}  // namespace halvorn
