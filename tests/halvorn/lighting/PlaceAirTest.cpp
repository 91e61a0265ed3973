#include "halvorn/lighting/beams/PlaceAir.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/World.h"
#include "engine/graphics/picture/Environment.h"

namespace halvorn {

/// An alarm may begin while one is outside, and end when he is back, or the other way round.
TEST(PlaceAir, HasItsOwnAirAgainInWhateverOrderOthersLeave) {
  World world;
  const Ref<Environment> hall(new Environment), clear(new Environment);
  hall->hazeDistance = 80;
  clear->hazeDistance = 400;
  Environment::Use(hall);
  const auto alarm = world.Create("Alarm"), outside = world.Create("Outside");
  const auto see = [] { return Environment::Active().hazeDistance; };
  const auto dim = [](Environment& air) { air.hazeDistance *= 0.5f; };
  const auto blend = [&](Environment& air) { PlaceAir::Blend(air, *clear, 0.5f); };

  PlaceAir::Set(*alarm, dim);
  EXPECT_FLOAT_EQ(see(), 40);
  PlaceAir::Set(*outside, blend);
  EXPECT_FLOAT_EQ(see(), 220);
  PlaceAir::Set(*alarm, dim);  // it goes on
  EXPECT_FLOAT_EQ(see(), 220);
  PlaceAir::Set(*alarm, {});
  EXPECT_FLOAT_EQ(see(), 240);
  PlaceAir::Set(*outside, {});
  EXPECT_EQ(Environment::Get(), hall);
  Environment::Use({});
}

/// Between two places there may be none for a moment, and the first one is destroyed with its
/// scene.
TEST(AirFlow, LetsOneAirFlowIntoTheNext) {
  World world;
  const auto see = [] { return Environment::Active().ambientIntensity; };
  const auto use = [](float intensity) {
    const Ref<Environment> air(new Environment);
    air->ambientIntensity = intensity;
    Environment::Use(air);
    return air;
  };
  const auto hall = use(2);
  world.Create<AirFlow>();
  world.Run(3);
  EXPECT_FLOAT_EQ(see(), 2);
  float last = see(), leap = 0;
  const auto watch = [&](int frames) {
    for (int frame = 0; frame < frames; ++frame) {
      world.Step();
      leap = std::max(leap, std::abs(std::exchange(last, see()) - last));
    }
  };
  Object::DestroyImmediate(hall);
  watch(3);
  use(1);
  watch(20);
  use(3);
  watch(200);
  EXPECT_FLOAT_EQ(see(), 3);
  EXPECT_LT(leap, 0.1f);
  Environment::Use({});
}

}  // namespace halvorn
