/*
 * Checks how numbers and names are turned into text and how two colour gradients are mixed.
 */
#include "halvorn/util/TextFormat.h"

#include <gmock/gmock.h>

#include "engine/World.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {
namespace {

TEST(TextFormat, WritesNumbersAndNames) {
  EXPECT_EQ(TextFormat::FormatMinutesSeconds(65), "1:05");
  EXPECT_EQ(TextFormat::FormatMinutesSeconds(600), "10:00");
  EXPECT_EQ(TextFormat::FormatMinutesSeconds(59.9f), "0:59");
  // Time left is rounded up, so a remainder of 0.2 still shows a second, whereas the clock above
  // cuts fractions off.
  EXPECT_EQ(TextFormat::FormatSecondsLeft(0.2f), "1 s");
  EXPECT_EQ(TextFormat::FormatSecondsLeft(-0.2f), "0 s");
  EXPECT_EQ(TextFormat::PercentDone(0.001f), 1);
  // 0.995 stops at 99 instead of rounding to 100, just as 0.001 already shows 1 and not 0.
  EXPECT_EQ(TextFormat::PercentDone(0.995f), 99);
  EXPECT_EQ(TextFormat::PercentDone(1), 100);
  // 0.6f isn't exact in binary, so the result may miss 3 slightly; that must not show as 29 or 31.
  EXPECT_EQ(TextFormat::ShownHealth(6 - 0.6f - 0.6f - 0.6f - 0.6f - 0.6f), 30);
  EXPECT_EQ(TextFormat::FormatNonZero(0), "0");
  EXPECT_EQ(TextFormat::FormatNonZero(-3), "<b>-3</b>");
  EXPECT_EQ(TextFormat::Colorize("hot", "#FF0000"), "<color=#FF0000>hot</color>");
  EXPECT_TRUE(TextFormat::ContainsIgnoreCase({"Hall", "CellaR"}, "cellar"));
  EXPECT_FALSE(TextFormat::ContainsIgnoreCase({"Hall", "Cellar"}, "cell"));

  World world;
  const auto bell = world.Create("Bell(Clone)(Clone)"), bow = world.Create("Bow");
  EXPECT_THAT(TextFormat::CollectNames(std::vector{bell, bow}),
              testing::ElementsAre("Bell", "Bow"));
}

TEST(SharedHelpers, BlendsGradientsAtTheKeysOfBoth) {
  const Gradient night({{Color::Black, 0}, {Color::Blue, 1}}, {{0, 0}, {1, 1}});
  const Gradient dawn({{Color::Red, 0}, {Color::White, 0.5f}, {Color::White, 1}}, {{1, 0}, {1, 1}});
  const Gradient blend = SharedHelpers::BlendGradients(night, dawn, 0.5f);
  EXPECT_EQ(blend.colorKeys.size(), 3u);
  EXPECT_EQ(blend.alphaKeys.size(), 3u);
  EXPECT_EQ(blend.Evaluate(0), Color(0.5f, 0, 0, 0.5f));
  // Halfway, night is (0, 0, 0.5) with alpha 0.5 and dawn is white with alpha 1, so the mean is
  // (0.5, 0.5, 0.75) with alpha 0.75.
  EXPECT_EQ(blend.Evaluate(0.5f), Color(0.5f, 0.5f, 0.75f, 0.75f));
  const Gradient all = SharedHelpers::BlendGradients(night, dawn, 2);
  for (const float time : {0.0f, 0.5f, 1.0f}) EXPECT_EQ(all.Evaluate(time), dawn.Evaluate(time));
  // Keys are set only at the times of the alpha keys, 0 and 1, so dawn's colour key at 0.5 is
  // dropped.
  EXPECT_EQ(SharedHelpers::BlendGradientsByAlphaKeys(night, dawn, 0).colorKeys.size(), 2u);
}

}  // namespace
}  // namespace halvorn
