#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "engine/scene/TextAsset.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/profiles/TextDataSet.h"

namespace halvorn {

TEST(Assets, AllOfThemCanBeRead) {
  engine::World world;
  engine::LogCapture log;
  EXPECT_GT(engine::Resources::LoadEverything(), 0);
  for (const auto& text : engine::Resources::LoadAll<engine::TextAsset>())
    if (text->text.starts_with(ParameterWords::kType)) TextDataSet().ReadFromAsset(*text);
  for (const auto& line : log.Lines()) ADD_FAILURE() << line.text;
}

}  // namespace halvorn
