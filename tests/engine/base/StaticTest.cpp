/*
 * Checks that ResetStatics brings back the first value of every Static, including those made by
 * two threads at once.
 */
#include "engine/base/Static.h"

#include <gtest/gtest.h>

#include <latch>
#include <thread>
#include <vector>

namespace engine {
namespace {

TEST(Static, StartsAnewWhicheverThreadMadeIt) {
  using Values = std::vector<Static<int>*>;  // never freed, as those of the game
  constexpr int kMany = 3000;
  // Holds both threads until the other is ready, so that they create their values at the same
  // time.
  std::latch begin(2);
  const auto make = [&](Values& values) {
    begin.arrive_and_wait();
    for (int i = 0; i < kMany; ++i) values.push_back(new Static<int>(1));
    for (Static<int>* value : values) *value = 2;
  };
  Values here, there;
  std::thread other(make, std::ref(there));
  make(here);
  other.join();

  // Both threads are done by now, and each value has gone from 1 to 2, so reading 1 proves the
  // reset.
  ResetStatics();
  for (const Values& values : {here, there})
    for (Static<int>* value : values) ASSERT_EQ(**value, 1);
}

}  // namespace
}  // namespace engine
