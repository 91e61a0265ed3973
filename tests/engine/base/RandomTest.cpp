/*
 * Pins down the random numbers, since a seed has to give the same results for good, and the sort
 * that draws a key for each element. The functions of Random share one stream, so each draw shifts
 * all that follow, whereas a RandomStream of its own leaves the shared one alone. Besides exact
 * values, the tests check how many draws an operation takes and how evenly whole numbers fall.
 */
#include "engine/base/Random.h"

#include <gmock/gmock.h>

#include <string>

#include "engine/base/Sort.h"

namespace engine {
namespace {

using testing::ElementsAre;

TEST(Random, TheSequenceOfASeedNeverChanges) {
  // The expectations below hold only in this order, as each continues the stream where the one
  // before left it.
  Random::InitState(1234);
  std::vector<int> numbers(5);
  for (int& number : numbers) number = Random::Range(0, 1000);
  EXPECT_THAT(numbers, ElementsAre(211, 791, 506, 496, 632));
  EXPECT_FLOAT_EQ(Random::value(), 0.94636202f);
  EXPECT_FLOAT_EQ(Random::Range(-5.0f, 5), 3.5190353f);
  EXPECT_EQ(Random::onUnitSphere(), Vector3(-0.1293656f, -0.8985643f, -0.4193408f));
  EXPECT_EQ(Random::insideUnitCircle(), Vector2(-0.5693741f, -0.8194311f));
  EXPECT_EQ(Random::rotation(), Quaternion(0.7079661f, -0.3027229f, 0.1577297f, 0.6182752f));
  EXPECT_EQ(Random::ColorHSV(), Color(0.1767478f, 0.3075189f, 0.4273749f));
}

TEST(Random, EveryOperationMakesItsOwnNumberOfDraws) {
  struct {
    int draws;
    void (*draw)();
  } const cases[] = {
      {1, [] { Random::value(); }},
      {1, [] { Random::Range(3, 3); }},
      {1, [] { Random::Range(3, -3); }},
      {1, [] { Random::Range(0.5f, 0.5f); }},
      {2, [] { Random::onUnitSphere(); }},
      {3, [] { Random::insideUnitSphere(); }},
      {2, [] { Random::insideUnitCircle(); }},
      {3, [] { Random::rotation(); }},
      {3, [] { Random::ColorHSV(); }},
  };
  for (const auto& [draws, draw] : cases) {
    // This is a copy: it advances by the stated number of draws while the operation moves the
    // shared stream, and both must end in the same state. Even Range(3, 3), whose result is fixed,
    // takes one draw.
    RandomStream expected = Random::Stream();
    for (int i = 0; i < draws; ++i) expected.value();
    draw();
    EXPECT_EQ(Random::Stream(), expected) << draws << " draws, case " << &draw - &cases[0].draw;
  }
}

TEST(Random, WholeNumbersCoverTheirRangeEvenly) {
  RandomStream random(7);
  struct {
    // The second bound is left out whichever way the range runs: 0 to 4 gives 0 to 3, and 3 down
    // to 0 gives 3 to 1.
    int low, high, smallest, largest;
  } const cases[] = {{0, 4, 0, 3}, {3, 3, 3, 3}, {3, 0, 1, 3}, {-2, 1, -2, 0}};
  for (const auto& [low, high, smallest, largest] : cases) {
    std::vector<int> counts(largest - smallest + 1);
    // at() throws for a number outside the expected range, also below it, where the index wraps to
    // a huge one.
    for (int i = 0; i < 4000; ++i) ++counts.at(random.Range(low, high) - smallest);
    for (int count : counts) EXPECT_NEAR(count, 4000 / counts.size(), 150);
  }
  // The width of this range, 2^32 - 1, does not fit an int.
  for (int i = 0; i < 100; ++i) EXPECT_LT(random.Range(INT32_MIN, INT32_MAX), INT32_MAX);
}

TEST(Sort, DrawsOneKeyForEachElementInTheOrderOfTheList) {
  std::vector<std::string> words = {"d", "a", "c", "b"};
  int drawn = 0;
  const int keys[] = {2, 1, 2, 0};
  // A key is drawn just once per element; a further call would read past the four keys. The equal
  // keys of d and c keep them in the order of the list.
  SortByKey(words, [&](const std::string&) { return keys[drawn++]; });
  EXPECT_THAT(words, ElementsAre("b", "a", "d", "c"));
}

}  // namespace
}  // namespace engine
