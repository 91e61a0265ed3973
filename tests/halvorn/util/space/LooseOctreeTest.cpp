/*
 * Checks an octree of integer ids against a linear walk over a map of boxes, and against cases
 * picked by hand. Ids go in with Add, are shifted through the entry it returns, and leave with
 * Remove. Between such changes the box and frustum searches must find what the plain walk finds.
 */
#include "halvorn/util/space/LooseOctree.h"

#include <gmock/gmock.h>

#include <map>

#include "engine/base/Log.h"
#include "engine/base/Random.h"

namespace halvorn {
namespace {

class Octree : public testing::Test {
 protected:
  using Tree = LooseOctree<int>;

  static Tree::Box RandomBox(RandomStream& random, float reach) {
    const Vector3 center = random.insideUnitSphere() * reach;
    const Vector3 half = Vector3(random.value(), random.value(), random.value()) * 3;
    return {center - half, center + half};
  }

  // Each plane is a normal pointing inwards and a point on it: four sides at 45 degrees through
  // the origin, a near plane at z 0.1 and a far one at z 40.
  std::vector<Plane> frustum = {
      {Vector3(1, 0, 1), Vector3()},           {Vector3(-1, 0, 1), Vector3()},
      {Vector3(0, 1, 1), Vector3()},           {Vector3(0, -1, 1), Vector3()},
      {Vector3(0, 0, 1), Vector3(0, 0, 0.1f)}, {Vector3(0, 0, -1), Vector3(0, 0, 40)},
  };
};

TEST_F(Octree, FindsWhatALinearWalkFinds) {
  for (float looseness : {0.0f, 0.5f}) {
    RandomStream random(3);
    Tree tree({}, 10, looseness, 1);
    std::map<int, Tree::Box> boxes;
    std::map<int, std::shared_ptr<Tree::Entry>> entries;
    // The matchers ignore order but not repeats, so an id reported twice fails too. A failed
    // ASSERT leaves only this lambda, not the test.
    auto compare = [&] {
      ASSERT_EQ(tree.Count(), static_cast<int>(boxes.size()));
      for (int i = 0; i < 20; ++i) {
        Tree::Box area = RandomBox(random, 60);
        area.min -= Vector3::One * random.Range(0, 30.0f);
        std::vector<int> inBox, seen, expectedInBox, expectedSeen;
        tree.GetColliding(area.min, area.max, inBox);
        tree.Query(frustum, area.min, area.max, seen);
        for (const auto& [id, box] : boxes) {
          if (!area.Intersects(box)) continue;
          expectedInBox.push_back(id);
          if (Tree::TestPlanes(box, frustum) != Tree::kOutside) expectedSeen.push_back(id);
        }
        ASSERT_THAT(inBox, testing::UnorderedElementsAreArray(expectedInBox));
        ASSERT_THAT(seen, testing::UnorderedElementsAreArray(expectedSeen));
      }
    };

    for (int id = 0; id < 600; ++id) {
      boxes[id] = RandomBox(random, 50);
      entries[id] = tree.Add(id, boxes[id].min, boxes[id].max);
    }
    compare();
    for (int id = 0; id < 600; id += 2) {
      // Multiples of four scatter up to 90 away, past the 50 of the first fill, while the other
      // even ids crowd within 5 of the origin.
      boxes[id] = RandomBox(random, id % 4 ? 5 : 90);
      tree.Move(entries[id], boxes[id].min, boxes[id].max);
    }
    compare();
    for (int id = 0; id < 590; ++id) {
      boxes.erase(id);
      EXPECT_TRUE(tree.Remove(id));
      EXPECT_FALSE(tree.Remove(id));
      if (id % 100 == 50) compare();
    }
    compare();
  }
}

TEST_F(Octree, RefusesWhatLiesTooFarAwayAndTakesItWhenItComesBack) {
  LogCapture log;
  Tree tree({}, 10, 0, 1);
  EXPECT_EQ(tree.Add(1, Vector3::One * 1e9f, Vector3::One * 1e9f), nullptr);
  EXPECT_EQ(tree.Add(1, Vector3::One * std::nanf(""), Vector3::One), nullptr);
  EXPECT_EQ(tree.Count(), 0);
  EXPECT_EQ(log.Count(LogLevel::Error), 2);

  const auto entry = tree.Add(2, {}, Vector3::One);
  // The entry stays usable while its box is out of reach, so moving it back makes it findable
  // again.
  tree.Move(entry, Vector3::One * 1e9f, Vector3::One * 1e9f);
  tree.Move(entry, {}, Vector3::One);
  std::vector<int> found;
  tree.GetColliding({}, {}, found);
  EXPECT_THAT(found, testing::ElementsAre(2));

  tree.Remove(2);
  // GetColliding adds to found, so this 2 is left from the search before; a second one would mean
  // that Move had brought the removed entry back.
  tree.Move(entry, {}, Vector3::One);
  tree.GetColliding({}, {}, found);
  EXPECT_THAT(found, testing::ElementsAre(2)) << "what was removed stays away";
}

TEST_F(Octree, HoldsAnyNumberOfThingsInOneSpot) {
  Tree tree({}, 10, 0, 0);
  // No split can part equal points, so the tree has to stop dividing by itself.
  for (int id = 0; id < 100; ++id) tree.Add(id, Vector3::One, Vector3::One);
  std::vector<int> found;
  tree.GetColliding(Vector3::One, Vector3::One, found);
  EXPECT_EQ(found.size(), 100u);
}

TEST_F(Octree, TellsOnWhichSideOfAFrustumABoxLies) {
  EXPECT_EQ(Tree::TestPlanes({{-1, -1, 10}, {1, 1, 12}}, frustum), Tree::kInside);
  EXPECT_EQ(Tree::TestPlanes({{-1, -1, 39}, {1, 1, 41}}, frustum), Tree::kCrossing);
  EXPECT_EQ(Tree::TestPlanes({{-1, -1, -4}, {1, 1, -2}}, frustum), Tree::kOutside);
}

}  // namespace
}  // namespace halvorn
