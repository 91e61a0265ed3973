#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"

namespace halvorn {

TEST(Assets, AllOfThemCanBeRead) {
  engine::World world;
  engine::LogCapture log;
  EXPECT_GT(engine::Resources::LoadEverything(), 0);
  for (const auto& line : log.Lines()) ADD_FAILURE() << line.text;
}

}  // namespace halvorn
