#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Resources.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/effects/tints/RendererTint.h"

namespace halvorn {
namespace {

TEST(Movers, APartSwingsPastItsTargetAndEndsOnIt) {
  World world;
  const auto part = world.Create<LocalRotationSlerp>();
  const auto target = world.Create()->transform;
  target->SetLocalEulerAngles({0, 90, 0});
  part->damping = 0.3f;
  part->SetTarget(target, 1);
  float furthest = 0;
  for (int frame = 0; frame < 70; ++frame) {
    world.Step();
    furthest = std::max(furthest, part->transform->LocalEulerAngles().y);
  }
  EXPECT_GT(furthest, 95);
  EXPECT_NEAR(part->transform->LocalEulerAngles().y, 90, 0.01f);
  part->ReturnToRest(0);
  world.Step(2);
  EXPECT_NEAR(part->transform->LocalEulerAngles().y, 0, 0.01f);
}

TEST(Movers, ASlideGoesThereWaitsAndComesBack) {
  World world;
  const auto slide = world.Create<LocalSlideMover>();
  slide->heightB = 3;
  slide->moveDuration = 1;
  slide->delayAtB = 1;
  slide->BeginCycle();
  const auto height = [&] { return slide->transform->LocalPosition().y; };
  world.Run(0.5f);
  EXPECT_NEAR(height(), 1.5f, 0.1f);
  world.Run(1);
  EXPECT_EQ(height(), 3);
  world.Run(1.48f);
  EXPECT_NEAR(height(), 0, 0.3f);
}

TEST(Movers, ATintComesAndGoes) {
  World world;
  const auto renderer = world.Create<MeshRenderer>();
  renderer->SetMaterial(Resources::Load<Material>("paint"));
  const auto tint = world.Create<RendererTint>();
  tint->renderers = {renderer};
  tint->propertyNames = {"color", "no such colour"};
  tint->targetColours = {Color::Black, Color::White};
  world.Step();
  const Color own = renderer->material()->color();
  tint->FadeIn();
  world.Run(1.1f);
  EXPECT_EQ(renderer->material()->color(), Color::Black);
  tint->FadeOut();
  world.Run(1.1f);
  EXPECT_EQ(renderer->material()->color(), own);
}

TEST(Movers, AWreckTakesOverThePoseOfWhatItWas) {
  World world;
  const auto alive = world.Create<TransformPoseSet>(), wreck = world.Create<TransformPoseSet>();
  alive->transforms = {world.Create("Part", {1, 2, 3})->transform, nullptr};
  wreck->transforms = {world.Create()->transform};
  wreck->CopyPoseFrom(alive);  // another machine's: it stays as it is
  EXPECT_EQ(wreck->transforms[0]->Position(), Vector3::Zero);
  wreck->transforms.push_back(world.Create()->transform);
  wreck->CopyPoseFrom(alive);
  EXPECT_EQ(wreck->transforms[0]->Position(), Vector3(1, 2, 3));
}

}  // namespace
}  // namespace halvorn
