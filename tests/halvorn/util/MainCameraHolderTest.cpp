/*
 * Checks which blur a spawned player's view shows when its profile changes after a fade.
 */
#include "halvorn/util/MainCameraHolder.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {
namespace {

TEST(MainCameraHolder, ChangesTheViewAlsoAfterAFade) {
  World world;
  const auto eye = world.Spawn("player/player")->GetComponentInChildren<MainCameraHolder>();
  EXPECT_EQ(*MainCameraHolder::MainCamera, eye->GetComponent<Camera>());
  const auto volume = eye->GetComponentInChildren<PostProcessVolume>();
  const auto blur = [&] {
    return volume->ProfileInUse()->GetSetting<DepthOfField>()->focalLength.value;
  };
  TweenUtility::FadeBlur(volume, 0, 7);
  EXPECT_EQ(blur(), 7);
  eye->ApplySecond();
  EXPECT_GT(blur(), 20);
  eye->ApplyFirst();
  // The first view comes back with its faded 7, while firstProfile still holds 1: the fade writes
  // to the profile in use, not to firstProfile.
  EXPECT_EQ(blur(), 7);
  EXPECT_EQ(eye->firstProfile->GetSetting<DepthOfField>()->focalLength.value, 1);
}

}  // namespace
}  // namespace halvorn
