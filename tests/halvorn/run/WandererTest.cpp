// Somebody made of code plays a few runs; build/bin/playtest lets him play hundreds.

#include <gtest/gtest.h>

#include "tests/playtest/Trip.h"

namespace halvorn {
namespace {

TEST(Wanderer, GetsThroughMostRunsAndTheSameWayEachTime) {
  int stuck = 0;
  for (const int seed : {4, 8, 9, 12}) {
    SCOPED_TRACE(seed);
    TripPlan plan;
    plan.seed = seed;
    plan.levels = 1;
    const TripReport trip = Travel(plan);
    for (const std::string& fault : trip.faults) ADD_FAILURE() << fault;
    stuck += !trip.stuck.empty();
    if (seed != 4) continue;
    EXPECT_EQ(Travel(plan).trace, trip.trace);
  }
  EXPECT_LE(stuck, 2) << "build/bin/playtest --seeds 4,8,9,12 --tell says where";
}

}  // namespace
}  // namespace halvorn
