#include "engine/scene/Transform.h"

#include <gtest/gtest.h>

#include "engine/World.h"

namespace engine {
namespace {

TEST(Transform, KeepsItsRotationSoundHoweverItIsTurned) {
  World world;
  const Ref<Transform> arm = world.Create("arm")->transform, hand = world.Create("hand")->transform;
  hand->SetParent(arm);

  arm->SetRotation(Quaternion());
  hand->SetRotation(Quaternion::Euler(0, 90, 0));
  EXPECT_EQ(hand->Forward(), Vector3::Right) << "below a rotation of all zero";

  for (int i = 0; i < 200000; ++i) arm->Rotate({0.3f, 0.2f, 0.1f});
  EXPECT_NEAR(hand->Forward().Magnitude(), 1, 1e-5f);
}

}  // namespace
}  // namespace engine
