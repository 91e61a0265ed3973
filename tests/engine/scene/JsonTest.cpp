/*
 * Puts described records through JSON text and back and checks that nothing is lost, then feeds
 * the reader incomplete, odd and damaged text. Profile, with Score nested in it, supplies one
 * value of each awkward kind, and comparing the text of the copy with the first text covers the
 * fields that have no check of their own.
 */
#include "engine/scene/Json.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cmath>
#include <future>
#include <limits>

#include "engine/scene/Describe.h"

namespace engine {
namespace {

struct Score {
  std::string name = "nobody";
  std::int64_t points = 0;
};
RECORD(Score, name, points)

enum class Mode { Easy, Hard };
ENUM(Mode, Easy, Hard)

struct Profile {
  float volume = 0.1f;
  double playTime = 1 / 3.0;
  double distance = 12345678901234567890.0;  ///< more than a whole number can hold
  bool isNew = true;
  std::uint64_t seed = 0;
  Mode mode = Mode::Easy;
  Vector3 place{1, 2.5f, 3};
  std::vector<Score> scores{{"ada", 3}};
  std::map<std::string, int> counters{{"kills", 1}};
  std::map<std::string, std::vector<float>> lists;
  float best = std::numeric_limits<float>::infinity();
};
RECORD(Profile, volume, playTime, distance, isNew, seed, mode, place, scores, counters, lists, best)

TEST(Json, WritesWhatItReads) {
  Profile profile;
  // All 64 bits are set, 18446744073709551615, which a reader going through double would round up
  // by one.
  profile.seed = ~std::uint64_t(0);
  profile.mode = Mode::Hard;
  profile.scores.push_back({"line\nbreak \"quoted\" \xF0\x9F\x94\x94", -5});
  profile.lists["a"] = {0.1f, -2e-20f, 100000, 0.0001f};

  const std::string text = ToJsonText(profile);
  EXPECT_THAT(text, testing::StartsWith("{\n  \"volume\": 0.1,\n"));
  EXPECT_THAT(text, testing::HasSubstr("\"place\": [1, 2.5, 3],\n"));
  EXPECT_THAT(text, testing::HasSubstr("\"mode\": \"Hard\""));
  EXPECT_THAT(text, testing::HasSubstr("100000, 0.0001]"));

  const auto copy = FromJsonText<Profile>(text);
  EXPECT_EQ(ToJsonText(copy), text);
  EXPECT_EQ(copy.seed, profile.seed);
  EXPECT_EQ(copy.playTime, profile.playTime);
  EXPECT_EQ(copy.distance, profile.distance);
  EXPECT_EQ(copy.scores[1].name, profile.scores[1].name);
  EXPECT_EQ(copy.lists.at("a"), profile.lists["a"]);
  // JSON has no number for infinity, so this default shows that the writer's substitute is
  // understood by the reader.
  EXPECT_TRUE(std::isinf(copy.best));
}

// Kept out of the other tests, so that its first writing in this program happens on the threads
// below.
struct Chapter {
  std::string title = "Of bells";
  std::vector<int> pages{1, 2, 3};
};
RECORD(Chapter, title, pages)

// Saves are written beside the game.
TEST(Json, ThreadsMayBeTheFirstToWriteARecord) {
  constexpr int kThreads = 8;
  std::atomic<int> ready = 0;
  std::vector<std::future<std::string>> texts;
  for (int i = 0; i < kThreads; ++i)
    texts.push_back(std::async(std::launch::async, [&] {
      // Each thread counts itself in and spins until all eight have, so that the first writes
      // overlap. This needs std::launch::async: a deferred task would spin for ever inside the
      // first get().
      for (++ready; ready < kThreads;) continue;
      return ToJsonText(Chapter(), false);
    }));
  for (auto& text : texts) EXPECT_EQ(text.get(), R"({"title":"Of bells","pages":[1,2,3]})");
}

TEST(Json, KeepsDefaultsOfWhatIsMissingAndIgnoresWhatIsUnknown) {
  // A null leaves volume at 0.1 and a missing name stays "nobody", but a list that is given
  // replaces the default one: one score, not two.
  const auto profile = FromJsonText<Profile>(
      R"({ "volume": null, "scores": [{ "points": 2 }], "counters": {}, "gone": [1] })");
  EXPECT_FLOAT_EQ(profile.volume, 0.1f);
  EXPECT_TRUE(profile.isNew);
  ASSERT_EQ(profile.scores.size(), 1u);
  EXPECT_EQ(profile.scores[0].name, "nobody");
  EXPECT_TRUE(profile.counters.empty());
}

TEST(Json, WritesNothingThatCannotBeReadAgain) {
  const std::string noUtf8 = "\xff\xfe";
  EXPECT_NO_THROW(FromJsonText<std::string>(ToJsonText(noUtf8)));
}

TEST(Json, RefusesDamagedText) {
  for (const char* text : {"", "{", "[1,]", "{\"volume\": 1", "nul", "{} {}", "\"\xff\""})
    EXPECT_THROW(Json::Parse(text), JsonError) << text;
  // Deep nesting has to end in a JsonError too, not in an exhausted stack.
  EXPECT_THROW(Json::Parse(std::string(100000, '[')), JsonError);
  try {
    FromJsonText<Profile>("{\n\"volume\": 1,\n\"scores\": [\n{ \"points\": true }\n]}");
    ADD_FAILURE();
  } catch (const JsonError& error) {
    EXPECT_STREQ(error.what(), "line 4: \"points\": true is not a whole number");
  }
}

}  // namespace
}  // namespace engine
