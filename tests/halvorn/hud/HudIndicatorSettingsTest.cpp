/*
 * Checks how the indicator settings and the player's options together decide which bodies and
 * finds are marked, in what colour, with which box and at what scale. The settings are filled in
 * by the test itself, while the options belong to the SaveManager of the test's world, so the same
 * question gets another answer once an option has changed.
 */
#include "halvorn/hud/indicators/HudIndicatorSettings.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {
namespace {

TEST(HudIndicatorSettings, TellWhatIsMarkedAndHow) {
  World world;
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto body = world.Create<StunnableBody>();
  HudIndicatorSettings settings;
  settings.markedKinds = {{BodyKind::Machine, Color::White}, {BodyKind::GreatMachine, Color::Red}};
  /// Marked or not, with a thick box or a thin one.
  const auto tell = [&] {
    std::string kinds;
    for (const BodyKind kind : {BodyKind::None, BodyKind::Machine, BodyKind::GreatMachine}) {
      body->kind = kind;
      kinds += settings.ShowBodyKind(*body) ? "+" : "-";
      kinds += settings.DrawFullBox(body.Get()) ? "# " : ". ";
    }
    return kinds;
  };
  EXPECT_EQ(tell(), "-# +. +. ");
  // tell() has left the body's kind at GreatMachine, the last one in its list, hence red.
  EXPECT_EQ(settings.ColourForBody(body.Get()), Color::Red);
  EXPECT_EQ(settings.ColourForBody(nullptr), settings.defaultCategoryColour);
  options.optionToggleE = false;
  options.markerOverride = 1;
  // With both options changed a Machine loses its mark, and a GreatMachine keeps its own but now
  // gets the thick box.
  EXPECT_EQ(tell(), "-# -# +# ");

  EXPECT_EQ(settings.BaseScale(), 0) << "a new one shows nothing";
  settings.edgeBaseScale = 2;
  EXPECT_EQ(settings.BaseScale(), 2);
  options.optionValueC = 0;
  EXPECT_EQ(settings.BaseScale(), 0) << "the player wants none";
}

TEST(HudIndicatorSettings, MarkNoFindsForWhoWantsNone) {
  World world;
  const auto saves = world.Create<SaveManager>();
  for (const char* find : {"props/key", "props/health", "devices/stand"}) {
    const auto mark = world.Spawn(find)->GetComponent<IndicatorTarget>();
    for (const bool wanted : {false, true}) {
      saves->options.optionToggleD = wanted;
      EXPECT_EQ(HudIndicatorSettings::ShowStaticTarget(*mark), wanted) << find;
    }
  }
  saves->options.optionToggleD = false;
  // A target made bare is none of the finds above, so the option that hides those leaves it alone.
  EXPECT_TRUE(HudIndicatorSettings::ShowStaticTarget(*world.Create<IndicatorTarget>()));
}

}  // namespace
}  // namespace halvorn
