/*
 * Follows one alarm ring through its life: it grows by growSpeed a second, hides while time is
 * stopped, shows again and is gone at the end.
 */
#include "halvorn/effects/NoiseRings.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"

namespace halvorn {
namespace {

TEST(NoiseRingPulse, GrowsEvenlyAndHidesWhileTimeStandsStill) {
  World world;
  const auto ring = world.Spawn("player/alarm-ring")->GetComponent<NoiseRingPulse>();
  ring->SetAmount(30, true);
  world.Step(1 / 144.f);
  for (int frame = 0; frame < 20; ++frame) {
    const float before = ring->transform->LocalScale().x;
    world.Step(1 / 144.f);
    EXPECT_NEAR(ring->transform->LocalScale().x - before, ring->growSpeed / 144, 0.01f);
  }
  // Shared by the whole program, so it has to go back to 1 before the ring can grow on and end.
  Time::timeScale = 0;
  world.Step();
  EXPECT_FALSE(ring->sprite->enabled());
  Time::timeScale = 1;
  world.Step();
  EXPECT_TRUE(ring->sprite->enabled());
  world.Run(1);
  EXPECT_FALSE(ring);
}

}  // namespace
}  // namespace halvorn
