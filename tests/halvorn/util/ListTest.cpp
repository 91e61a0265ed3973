/*
 * Checks list resizing, equality and hashing of pairs, searches through a hierarchy, and enum
 * parsing. The hierarchy test builds a small tree in a World of its own and then switches its root
 * off, so both searches run over an inactive tree. The other tests work on plain values.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/Pair.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {
namespace {

enum class Mood { Calm, Angry };
ENUM(Mood, Calm, Angry)

class Badge : public Behaviour {
  TYPE(Badge, Behaviour)
};
DESCRIBE(Badge)

TEST(List, ResizesAndJoins) {
  std::vector<int> list = {1, 2, 3, 4, 5};
  ListUtility::Resize(list, 2);
  ListUtility::ResizeWith(list, 3, 9);
  ListUtility::Resize(list, 4);
  EXPECT_THAT(list, testing::ElementsAre(1, 2, 9, 0));
  EXPECT_EQ(ListUtility::JoinToString(list, "Rooms"), "Rooms: 1, 2, 9, 0");
}

TEST(Pair, EqualsAndHashesByItsMembers) {
  const Pair a{1, 2};
  EXPECT_EQ(a, (Pair{1, 2}));
  EXPECT_NE(a, (Pair{1, 3}));
  EXPECT_EQ((Pair{0, 0}).GetHashCode(), 8993);
  EXPECT_EQ((Pair<Ref<Badge>, Ref<Badge>>()).GetHashCode(), 8993);
  // 206839 is 23 * 8993: a third member whose hash is 0 multiplies the result by 23 and adds
  // nothing.
  EXPECT_EQ((Triple{0, 0, 0}).GetHashCode(), 206839);
  EXPECT_EQ(a.ToString(), "(1, 2)");
}

TEST(Hierarchy, ListsParentsBeforeChildren) {
  World world;
  auto child = [&](Ref<GameObject> parent) {
    const auto object = world.Create();
    object->transform->SetParent(parent->transform);
    return object;
  };
  const auto root = world.Create(), first = child(root), grandchild = child(first);
  const auto second = child(root);
  // Badges are added in another order than the tree's, so the result expected below shows a walk
  // from the root, with a child's whole branch before its next sibling.
  const auto onSecond = second->AddComponent<Badge>(), onRoot = root->AddComponent<Badge>();
  const auto onGrandchild = grandchild->AddComponent<Badge>();
  root->SetActive(false);
  EXPECT_THAT(HierarchyUtility::GetComponentsInHierarchy<Badge>(root->transform),
              testing::ElementsAre(onRoot, onGrandchild, onSecond));
  // first has no badge itself, so the search climbs to root, although that is inactive.
  EXPECT_EQ(HierarchyUtility::FindInSelfOrParents<Badge>(first->transform), onRoot);
}

TEST(Hierarchy, ReadsEnumerations) {
  EXPECT_EQ(HierarchyUtility::ParseEnum("Angry", Mood::Calm), Mood::Angry);
  EXPECT_EQ(HierarchyUtility::ParseEnum("", Mood::Angry), Mood::Angry);
  EXPECT_THROW(HierarchyUtility::ParseEnum("Hungry", Mood::Calm), std::invalid_argument);
}

}  // namespace
}  // namespace halvorn
