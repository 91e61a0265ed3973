#include "halvorn/lighting/beams/PlaceAir.h"

#include <gtest/gtest.h>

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

}  // namespace halvorn
