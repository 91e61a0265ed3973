#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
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

/// Or it trembles whenever frames and steps don't coincide.
TEST(Assets, WhatForcesMoveIsSeenBetweenItsSteps) {
  engine::World world;
  engine::Resources::LoadEverything();
  int count = 0;
  for (const auto& object : engine::Resources::Loaded()) {
    const auto* top = dynamic_cast<const engine::Transform*>(object.Get());
    if (!top || top->Parent()) continue;
    for (const auto& body : top->GetComponentsInChildren<engine::Rigidbody>(true)) {
      if (body->IsKinematic() || !body->GetComponentInChildren<engine::Renderer>(true)) continue;
      EXPECT_TRUE(body->GetComponentInParent<engine::SmoothMotion>(true))
          << top->Name() << ", " << body->Name();
      ++count;
    }
  }
  EXPECT_GT(count, 20);
}

}  // namespace halvorn
