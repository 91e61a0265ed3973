#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/enemies/great/walker/CubicTrajectory.h"

namespace halvorn {
namespace {

struct JointedLimb : testing::Test {
  World world;
  Ref<CubicTrajectory> limb = world.Create<CubicTrajectory>();

  JointedLimb() {
    for (const Vector3 place :
         {Vector3(0, 0, 0), Vector3(0, 2, 1), Vector3(1, 3, 3), Vector3(1, 1, 6)}) {
      limb->nodes.push_back(world.Create("Joint", place)->transform);
      limb->targetSetB.push_back(world.Create("Place", place + Vector3::Up * 4)->transform);
    }
    limb->following = false;
    world.Step();
  }
};

TEST_F(JointedLimb, LeadsThroughItsJointsWhereverTheyAre) {
  limb->nodes[1]->SetPosition({0, 5, 0});
  world.Step();
  const auto bead = world.Create("Bead");
  float along = 0;
  for (int i = 0; i < 4; ++i) {
    if (i > 0)
      along +=
          Vector3::Distance(limb->targetSetB[i]->Position(), limb->targetSetB[i - 1]->Position());
    limb->StepOnCurve(bead->transform, along);
    EXPECT_LT(Vector3::Distance(bead->transform->Position(), limb->nodes[i]->Position()), 0.01f)
        << i;
  }
}

TEST_F(JointedLimb, SlidesToOtherPlacesInTimeOrAtOnce) {
  limb->StartFromFourPoints(1);
  world.Run(0.5f);
  EXPECT_NEAR(limb->nodes[3]->Position().y, 3, 0.1f);
  limb->StartFromFourPoints(0);
  world.Run(0.05f);
  EXPECT_EQ(limb->nodes[3]->Position(), limb->targetSetB[3]->Position());
}

}  // namespace
}  // namespace halvorn
