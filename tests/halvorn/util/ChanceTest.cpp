/*
 * Pins down the random helpers: which results follow from a seed, how many numbers each call
 * draws, and how weights and seed lists work. They share one global stream, so a call that drew
 * one number more or less would shift the results of those after it. That makes the count of draws
 * as binding as the results.
 */
#include <gmock/gmock.h>

#include <functional>
#include <set>

#include "engine/World.h"
#include "engine/base/Random.h"
#include "halvorn/util/FloatRange.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/SeededRandom.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/MathHelpers.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

struct Prize {
  // A pick that finds nothing returns a default Prize, so -1 tells it from a real one.
  int id = -1;
  float weight = 0;
  float Weight() const { return weight; }
};

// Levels are rebuilt from their seeds, so these must come out the same for ever.
TEST(Chance, PicksTheSameFromTheSameSeed) {
  // All picks below go on from this one state, so neither their order nor their number may change
  // without changing the expected values.
  Random::InitState(42);
  std::vector<int> cards = {1, 2, 3, 4, 5, 6, 7, 8};
  ListUtility::Shuffle(cards);
  EXPECT_THAT(cards, ElementsAre(7, 4, 8, 2, 1, 6, 3, 5));
  EXPECT_EQ(SharedHelpers::RandomElement(cards), 5);
  // Unlike RandomElement, this removes what it returns, so seven cards are left for the next pick.
  EXPECT_EQ(SharedHelpers::TakeRandomElement(cards), 4);
  EXPECT_EQ(cards.size(), 7u);
  EXPECT_EQ(ListUtility::ShuffledPick(cards), 7);
  const std::vector<Prize> prizes = {{0, 1}, {1, 5}, {2, 2}};
  EXPECT_EQ(SharedHelpers::WeightedRandomElement(prizes).id, 1);
  EXPECT_EQ(MathHelpers::RandomVector01(), Vector3(0.962362f, 0.055432f, 0.300767f));
  EXPECT_EQ(SeededRandom::RandomBetweenPoints({5, 0, 1}, {2, 0, 3}),
            Vector3(4.707523f, 0, 2.844991f));
}

TEST(Chance, DrawsAsOftenAsPromised) {
  std::vector<int> none, one = {1}, three = {1, 2, 3};
  const std::vector<Prize> prizes = {{0, 1}, {1, 5}};
  // Empty lists draw nothing. Shuffling draws one number for each element, even for a single one,
  // and Chance(0) draws although its result is certain.
  const struct {
    int draws;
    std::function<void()> draw;
  } cases[] = {
      {0, [&] { ListUtility::Shuffle(none); }},
      {1, [&] { ListUtility::Shuffle(one); }},
      {3, [&] { ListUtility::ShuffledPick(three); }},
      {0, [&] { SharedHelpers::TakeRandomElement(none); }},
      {1, [&] { SharedHelpers::RandomElement(one); }},
      {1, [&] { SharedHelpers::WeightedRandomElement(prizes); }},
      {0, [&] { SharedHelpers::WeightedRandomElement(std::vector<Prize>()); }},
      {1, [&] { SeededRandom::Chance(0); }},
      {3, [&] { SeededRandom::RandomBetweenPoints({}, {}); }},
      {1,
       [&] {
         (FloatRange{1, 2}).RandomInt();
       }},
      {3, [&] { MathHelpers::RandomVector01(); }},
      {1, [&] { MathHelpers::RandomMinusOneOrZero(); }},
      {5, [&] { SeededRandom::GenerateSeeds(5); }},
  };
  for (const auto& [draws, draw] : cases) {
    // A copy of the stream is moved on by the expected count and must then equal the real one. The
    // helper's result doesn't matter here.
    RandomStream expected = Random::Stream();
    for (int i = 0; i < draws; ++i) expected.value();
    draw();
    EXPECT_EQ(Random::Stream(), expected) << "case " << &draw - &cases[0].draw;
  }
}

TEST(Chance, WeightDecides) {
  std::set<int> seen;
  // Only 1 and 3 have weight, 5 of 10 each, so 200 picks practically always meet both. The zeros
  // stand at the start and in between, where a careless comparison would pick them.
  for (int i = 0; i < 200; ++i)
    seen.insert(SharedHelpers::WeightedRandomElement<Prize>({{0, 0}, {1, 5}, {2, 0}, {3, 5}}).id);
  EXPECT_THAT(seen, ElementsAre(1, 3));
  // Without any weight there is no winner, and the default comes back.
  EXPECT_EQ(SharedHelpers::WeightedRandomElement<Prize>({{0, 0}, {1, 0}}).id, -1);
}

TEST(Chance, SeedsGoRoundAndASingleOneIsUsedOnce) {
  World world;
  const RandomStream before = Random::Stream();
  SeededRandom::NextSeed();
  EXPECT_EQ(Random::Stream(), before) << "without seeds";

  // The number drawn right after NextSeed shows which seed was set.
  auto next = [] {
    SeededRandom::NextSeed();
    return Random::value();
  };
  SeededRandom::GenerateSeeds(3);
  const float first = next(), second = next(), third = next();
  EXPECT_NE(first, second);
  EXPECT_NE(second, third);
  // Three seeds were made, so the fourth call starts again with the first.
  EXPECT_EQ(next(), first);

  SeededRandom::GenerateSeeds(1);
  SeededRandom::NextSeed();
  const RandomStream after = Random::Stream();
  // A single seed isn't set again, or the same numbers would repeat from here: the stream must
  // stay as it was.
  SeededRandom::NextSeed();
  EXPECT_EQ(Random::Stream(), after);
}

}  // namespace
}  // namespace halvorn
