// Somebody made of code plays a few runs; build/bin/playtest lets him play hundreds.

#include <gtest/gtest.h>

#include "tests/playtest/Trip.h"

namespace halvorn {
namespace {

TEST(Wanderer, GetsThroughRunsAndTheSameWayEachTime) {
  for (const int seed : {11, 21}) {
    SCOPED_TRACE(seed);
    TripPlan plan;
    plan.seed = seed;
    plan.levels = 1;
    const TripReport trip = Travel(plan);
    for (const std::string& fault : trip.faults) ADD_FAILURE() << fault;
    EXPECT_EQ(trip.stuck, "");
    if (seed == 21) {
      EXPECT_EQ(Travel(plan).trace, trip.trace);
    }
  }
}

}  // namespace
}  // namespace halvorn
