#include "halvorn/hud/indicators/HudIndicatorSettings.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {
namespace {

TEST(HudIndicatorSettings, TellWhatIsMarkedAndHow) {
  World world;
  GameOptions& options = world.Create<SaveManager>()->options;
  const auto body = world.Create<StunnableBody>();
  HudIndicatorSettings settings;
  const auto tell = [&] {
    std::string kinds;
    for (int kind = 0; kind < 15; ++kind) {
      body->kind = BodyKind(kind);
      kinds += settings.ShowBodyKind(*body) ? settings.DrawFullBox(body.Get()) ? '#' : '+' : '-';
    }
    return kinds;
  };
  EXPECT_EQ(tell(), "-+++++##+---++-");
  options.optionToggleE = false;
  options.markerOverride = 1;
  EXPECT_EQ(tell(), "-#--#####---##-");

  EXPECT_EQ(settings.BaseScale(), 0) << "a new one shows nothing";
  settings.edgeBaseScale = 2;
  EXPECT_EQ(settings.BaseScale(), 2);
  options.optionValueC = 0;
  EXPECT_EQ(settings.BaseScale(), 0) << "the player wants none";
}

}  // namespace
}  // namespace halvorn
