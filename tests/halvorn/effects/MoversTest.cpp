/*
 * Runs the movers, wobbles and tints of effects in small worlds and checks where things are after
 * a given time. Many cases interrupt a motion half-way and ask that it goes on from where it is,
 * without a leap, and still ends exactly on its goal. Where a motion should have ended the
 * comparison is often exact; on the way it has a tolerance. Time's settings outlast a World, so
 * they are put back after use.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Resources.h"
#include "halvorn/effects/movers/LocalRotationSlerp.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/effects/movers/Wobbles.h"
#include "halvorn/effects/tints/FirstMaterialOverride.h"
#include "halvorn/effects/tints/RendererTint.h"
#include "halvorn/effects/tints/TintGroup.h"

namespace halvorn {
namespace {

/// Its clock went on in leaps, and with it the pendulum on which he stood.
TEST(Movers, SwingAsEvenlyAfterALongEvening) {
  constexpr float kHours = 20 * 3600;  // in one frame
  World world;
  // Each of the two steps brings 0.25 * 144000 = 36000 s, together 20 hours. With the usual fixed
  // step of 0.02 s that would mean 3.6 million fixed steps; with this one it is a single step.
  Time::fixedDeltaTime = kHours;
  Time::timeScale = 2 * kHours;
  world.Step(0.5f / 2);
  world.Step(0.5f / 2);
  Time::fixedDeltaTime = 0.02f;
  Time::timeScale = 1;
  const auto floating = world.Create<RandomPositionWobble>();
  floating->amplitude = {0, 1, 0};
  floating->frequency = {0, 1, 0};
  world.Step();
  float place = floating->transform->Position().y, last = 0, jolt = 0;
  for (int frame = 0; frame < 120; ++frame) {
    // A float near 72000 can only change by about 0.008 s at a time, so a swing computed from such
    // a clock would go on unevenly from frame to frame.
    world.Step();
    const float way = floating->transform->Position().y - place;
    place += way;
    // The jolt is the change in way from one frame to the next. Frame 0 is left out because there
    // is no earlier way to compare it with.
    if (frame > 0) jolt = std::max(jolt, std::abs(way - last));
    last = way;
  }
  EXPECT_LT(jolt, 0.001f);
}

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
    // With little damping the part swings beyond 90 degrees, and the greatest angle on the way
    // keeps the proof of it after the part has come to rest.
    furthest = std::max(furthest, part->transform->LocalEulerAngles().y);
  }
  EXPECT_GT(furthest, 95);
  EXPECT_NEAR(part->transform->LocalEulerAngles().y, 90, 0.01f);
  part->ReturnToRest(0);
  world.Step(2);
  EXPECT_NEAR(part->transform->LocalEulerAngles().y, 0, 0.01f);

  part->damping = 1;
  part->SetTarget(target, 0.2f);  // less than its spring takes
  float fastest = 0;
  for (int frame = 0; frame < 15; ++frame) {
    const Quaternion before = part->transform->LocalRotation();
    world.Step();
    // When the time is up before the spring has settled, the part must not snap over what is left
    // of its 90 degrees: a single frame may turn it by less than 20.
    fastest = std::max(fastest, Quaternion::Angle(before, part->transform->LocalRotation()));
  }
  EXPECT_LT(fastest, 20);
}

TEST(Movers, ASlideGoesThereWaitsAndComesBack) {
  World world;
  const auto slide = world.Create<LocalSlideMover>();
  slide->heightB = 3;
  slide->moveDuration = 1;
  slide->delayAtB = 1;
  slide->BeginCycle();
  const auto height = [&] { return slide->transform->LocalPosition().y; };
  // After 0.5 s the slide is half-way up, at 1.5 s it is waiting at 3, and at 2.98 s it is almost
  // down again: one second up, one of waiting, one down.
  world.Run(0.5f);
  EXPECT_NEAR(height(), 1.5f, 0.1f);
  world.Run(1);
  EXPECT_EQ(height(), 3);
  world.Run(1.48f);
  EXPECT_NEAR(height(), 0, 0.3f);
}

TEST(Movers, ASlideThatIsCalledBackHalfWayTurnsRound) {
  World world;
  const auto slide = world.Create<LocalSlideMover>();
  slide->heightB = 3;
  slide->moveDuration = 1;
  slide->Reverse();
  world.Run(1.1f);
  slide->BeginMove();
  world.Run(0.5f);
  // Comes half a second into a move of one second that leads away from 3. The second that follows
  // must be enough to stand exactly at 3 again.
  slide->Reverse();
  world.Run(1);
  EXPECT_EQ(slide->transform->LocalPosition().y, 3);
}

TEST(Movers, NothingLeapsWhenItIsCalledAgain) {
  World world;
  const auto slide = world.Create<LocalSlideMover>();
  slide->heightB = 3;
  slide->moveDuration = 1;
  const auto doors = world.Create<YawSwingTween>();
  doors->targets = {world.Create()->transform};
  doors->Close();  // they are shut
  const auto step = [&] {
    const float height = slide->transform->LocalPosition().y;
    const float angle = doors->targets[0]->LocalEulerAngles().y;
    world.Step(0.02f);
    // An even slide makes 3 * 0.02 = 0.06 a step and an even swing over a second 90 * 0.02 = 1.8
    // degrees. The limits leave room for easing but not for a jump to either end.
    EXPECT_NEAR(slide->transform->LocalPosition().y, height, 0.1f);
    EXPECT_NEAR(doors->targets[0]->LocalEulerAngles().y, angle, 8);
  };
  for (int i = 0; i < 100; ++i) {
    // The calls cut into motions still under way. The last Open comes at step 40 and leaves 60
    // steps, 1.2 s, for the doors to reach exactly 90.
    if (i == 10) slide->BeginCycle(), doors->Open();
    if (i == 30) slide->Reverse(), doors->Close();
    if (i == 40) slide->BeginMove(), doors->Open();
    if (i == 45) slide->BeginCycle();
    step();
  }
  EXPECT_EQ(doors->targets[0]->LocalEulerAngles().y, 90);
}

TEST(Movers, ATintComesAndGoes) {
  World world;
  const auto renderer = world.Create<MeshRenderer>();
  renderer->SetMaterial(Resources::Load<Material>("paint"));
  const auto group = renderer->gameObject->AddComponent<TintGroup>();
  const auto flash = [&] {
    group->SetMaterialOnAll(Resources::Load<Material>("props/flash"));
    group->RestoreAll();
    group->FadeToCaptured(1);
  };
  const auto tint = world.Create<RendererTint>();
  tint->renderers = {renderer};
  // Names and target colours belong together by index. The second name tests that an unknown
  // property does not keep the first from being tinted.
  tint->propertyNames = {"color", "no such colour"};
  tint->targetColours = {Color::Black, Color::White};
  world.Step();
  const Color own = renderer->material()->color();
  flash();
  tint->FadeIn();
  world.Run(1.1f);
  EXPECT_EQ(renderer->sharedMaterial()->color(), Color::Black);
  // The group now has to bring back the black of the finished tint, not the colour it had at the
  // first flash.
  flash();
  EXPECT_EQ(renderer->sharedMaterial()->color(), Color::Black);
  tint->FadeOut();
  world.Run(1.1f);
  EXPECT_EQ(renderer->material()->color(), own);

  // What 0.3 s of fading in has done must be undone by 0.3 s and one frame of fading out; a full
  // second would be too slow.
  tint->FadeIn();
  world.Run(0.3f);
  const Color before = renderer->material()->color();
  tint->FadeOut();
  world.Step();
  EXPECT_NEAR(renderer->material()->color().r, before.r, 0.05f) << "it turns round half-way";
  world.Run(0.3f);
  EXPECT_EQ(renderer->material()->color(), own);
}

TEST(Movers, WhatSwaysStaysAboutItsPlace) {
  World world;
  const auto floating = world.Create<RandomPositionWobble>({5, 2, 0});
  const auto turning = world.Create<RandomRotationWobble>();
  turning->amplitude = {0, 20, 0};
  const auto doors = world.Create<YawSwingTween>();
  doors->targets = {world.Create()->transform};
  // The first two start outside the range from 1.9 to 2.1, so the first frame replaces them both.
  float lowest = 9, highest = 0, widest = 0;
  for (int frame = 0; frame < 120; ++frame) {
    world.Step();
    const float height = floating->transform->Position().y;
    lowest = std::min(lowest, height);
    highest = std::max(highest, height);
    widest =
        std::max(widest, Quaternion::Angle(turning->transform->Rotation(), Quaternion::Identity));
  }
  EXPECT_NEAR(lowest, 1.9f, 0.01f);
  EXPECT_NEAR(highest, 2.1f, 0.01f);
  EXPECT_NEAR(widest, 20, 0.2f);

  const auto angle = [&] { return doors->targets[0]->LocalEulerAngles().y; };
  doors->Open();
  world.Run(0.5f);
  EXPECT_NEAR(angle(), 45, 5);
  world.Run(0.7f);
  EXPECT_EQ(angle(), 90);
  doors->Close();
  world.Run(1.1f);
  EXPECT_EQ(angle(), 0);
}

/// Also after the next flash.
TEST(Movers, AVariantKeepsItsMaterial) {
  World world;
  const auto crate = world.Spawn("props/crate");
  const auto renderer = crate->GetComponentInChildren<MeshRenderer>();
  // The group is there before the material is exchanged, so it must not go back to the one it met
  // first.
  const auto tint = renderer->gameObject->AddComponent<TintGroup>();
  const auto variant = world.Create<FirstMaterialOverride>();
  variant->host = renderer->transform;
  variant->material = Resources::Load<Material>("enemies/bearer/plate-off");
  variant->removeObject = true;
  world.Step(2);
  EXPECT_FALSE(variant);
  tint->SetMaterialOnAll(Resources::Load<Material>("props/flash"));
  tint->RestoreAll();
  EXPECT_EQ(renderer->sharedMaterial(), Resources::Load<Material>("enemies/bearer/plate-off"));
}

TEST(Movers, AWreckTakesOverThePoseOfWhatItWas) {
  World world;
  const auto alive = world.Create<TransformPoseSet>(), wreck = world.Create<TransformPoseSet>();
  // The empty place counts towards the length. One transform against two differ, so nothing is
  // copied; once the wreck has two as well, the first pose is taken over and the null one is
  // passed over.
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
