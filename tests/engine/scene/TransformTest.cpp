/*
 * Checks that a child's place in the world follows from its parents and holds when it changes
 * them. Each test builds its own World, links objects with SetParent, changes one and reads the
 * child. The tests share no state.
 */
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

  // Every turn adds a rounding error; over 200000 of them the rotation could drift from unit
  // length and stretch Forward.
  for (int i = 0; i < 200000; ++i) arm->Rotate({0.3f, 0.2f, 0.1f});
  EXPECT_NEAR(hand->Forward().Magnitude(), 1, 1e-5f);
}

TEST(Transform, StaysWhereItIsUnderStretchedAndMirroredParents) {
  World world;
  const Ref<Transform> wall = world.Create("wall")->transform,
                       door = world.Create("door")->transform;
  const auto expectSame = [&](const Matrix4x4& seen) {
    const Matrix4x4 told = Matrix4x4::TRS(door->Position(), door->Rotation(), door->LossyScale());
    for (int i = 0; i < 4; ++i) {
      EXPECT_EQ(door->LocalToWorld().columns[i], seen.columns[i]) << "column " << i;
      EXPECT_EQ(told.columns[i], seen.columns[i]) << "column " << i;
    }
  };
  const struct {
    Vector3 scale, turn;
  } cases[] = {{{1, 3, 1}, {0, 0, 90}}, {{-1, 1, 1}, {10, 30, 50}}, {{-2, 1, 0.5f}, {0, 90, 90}}};
  // Each case avoids shear, which no position, rotation and scale could express: the turn is by
  // right angles, or the scale has size 1 on each axis.
  for (const auto& [scale, turn] : cases) {
    wall->SetLocalScale(scale);
    wall->SetRotation(Quaternion::Euler(20, 40, 0));
    door->SetParent(wall, false);
    door->SetLocalPosition({1, 2, 3});
    door->SetLocalRotation(Quaternion::Euler(turn));
    door->SetLocalScale({1, 2, 1});

    const Matrix4x4 before = door->LocalToWorld();
    expectSame(before);
    door->SetParent(nullptr);
    expectSame(before);
    door->SetParent(wall);
    expectSame(before);
  }
}

TEST(Transform, AnotherKindTakesItsChildrenAlong) {
  World world;
  const auto parent = world.Create("parent");
  const Ref<Transform> child = world.Create("child")->transform;
  child->SetParent(parent->transform);
  EXPECT_EQ(child->Position(), Vector3::Zero);
  const auto seen = parent->transform->ChangeCount();
  // The new component takes the place of the parent's transform, and the child must hang on it.
  // The count has to pass the old one, or whoever kept that number would see no change.
  parent->AddComponent<RectTransform>();
  parent->transform->SetPosition({1, 2, 3});
  EXPECT_GT(parent->transform->ChangeCount(), seen);
  EXPECT_EQ(child->Position(), Vector3(1, 2, 3));
}

}  // namespace
}  // namespace engine
