/*
 * Switches the free camera on and off with one and the same command and makes the same walk in
 * both states. While it flies, the walk moves the new main camera and the player stays; afterwards
 * his own camera is back and the walk moves him.
 */
#include "halvorn/developer/FreeFlyCamera.h"

#include "engine/graphics/Camera.h"
#include "engine/services/CommandLine.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class FreeFlight : public Arena {};

TEST_F(FreeFlight, LeavesThePlayerWhereHeIs) {
  const Vector3 before = Position();
  const auto own = Camera::main();
  RunCommand("FlyFreely");
  world.Step();
  const auto eye = Camera::main();
  ASSERT_NE(eye, own);
  const Vector3 start = eye->transform->Position();
  Walk(1);
  EXPECT_NEAR(Vector3::Distance(eye->transform->Position(), start), 8, 0.5f);
  EXPECT_LT(Vector3::Distance(Position(), before), 0.01f);

  RunCommand("FlyFreely");
  world.Step();
  EXPECT_EQ(Camera::main(), own);
  Walk(1);
  EXPECT_GT(Vector3::Distance(Position(), before), 3);
}

}  // namespace
}  // namespace halvorn
