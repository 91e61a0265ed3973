#include "engine/scene/Transform.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/ui/RectTransform.h"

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

TEST(Transform, AnotherKindTakesItsChildrenAlong) {
  World world;
  const auto parent = world.Create("parent");
  const Ref<Transform> child = world.Create("child")->transform;
  child->SetParent(parent->transform);
  EXPECT_EQ(child->Position(), Vector3::Zero);
  const auto seen = parent->transform->ChangeCount();
  parent->AddComponent<RectTransform>();
  parent->transform->SetPosition({1, 2, 3});
  EXPECT_GT(parent->transform->ChangeCount(), seen);
  EXPECT_EQ(child->Position(), Vector3(1, 2, 3));
}

}  // namespace
}  // namespace engine
