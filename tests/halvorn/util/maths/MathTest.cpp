/*
 * Checks functions on numbers, vectors and rotations at their limits: swapped bounds, full turns,
 * lengths near zero and NaN. The first three tests run a table of results and expected values
 * through a loop with a small tolerance. Calls that throw or change their arguments are checked
 * after it.
 */
#include <gtest/gtest.h>

#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/ComponentMath.h"
#include "halvorn/util/maths/MathHelpers.h"
#include "halvorn/util/maths/VectorMath.h"
#include "halvorn/util/motion/VectorOps.h"

namespace halvorn {
namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kPi = ComponentMath::Pi;

TEST(Math, NumbersAtTheirEdges) {
  using namespace ComponentMath;
  // With swapped limits, as in Clamp(2, 3, 1), the lower one wins. Remap(2, 0, 1, 10, 0) runs past
  // the end, 10 + 2 * (0 - 10) = -10, where RemapClamped stops at 0. LerpAngle is compared by its
  // sine, so a result a full turn off still passes. Halves go to the even neighbour: 2.5 to 2, 3.5
  // to 4.
  const struct {
    float result, expected;
  } cases[] = {
      {Clamp(5, 1, 3), 3},
      {Clamp(2, 3, 1), 3},
      {Remap(2, 0, 1, 10, 0), -10},
      {RemapClamped(2, 0, 1, 10, 0), 0},
      {WrapAngle(-0.5f), 2 * kPi - 0.5f},
      {WrapAngleSigned(1.5f * kPi), -0.5f * kPi},
      {std::sin(LerpAngle(0.1f, 2 * kPi - 0.1f, 0.5f)), 0},
      {std::sin(LerpAngle(2 * kPi - 0.1f, 0.3f, 0.5f)), std::sin(0.1f)},
      {AngleDistance(0.1f, 2 * kPi - 0.1f), 0.2f},
      {FloorMod(-1, 3), 2},
      {PositiveMod(-1, 3), 2},
      {PositiveMod(-1.5f, 3.0f), 1.5f},
      {1.0f * FloorToMultiple(7, 3), 6},
      {1.0f * FloorToMultiple(-7, 3), -9},
      {1.0f * FloorToMultiple(-0.5f, 2.0f), -2},
      {Step(1, 1), 1},
      {Step(1, 0.999f), 0},
      {SmoothStep(0, 1, 0.5f), 0.5f},
      {SmoothStep(0, 1, 1.2f), 1},
      {ArcProfile(0.5f), 1},
      {ArcProfile(-3), 0},
      {ArcProfile(kNaN), 0},
      {Max(kNaN, 1.0f), 1},
      {Max(1, 9, 2, 4), 9},
      {MathHelpers::ClampAngle(370, -30, 30), 10},
      {MathHelpers::ClampAngle(350, -30, 30), -10},
      {MathHelpers::ClampAngle(190, -180, 180), -170},
      {MathHelpers::ClampAngle(180, -180, 180), 180},
      {MathHelpers::ClampAngle(10, 350, 20, true), 10},
      {MathHelpers::ClampAngle(10, 350, 20, false), 350},
      {MathHelpers::Wrap360(-30), 330},
      {MathHelpers::Wrap360(360), 360},
      {MathHelpers::Wrap360(720), 360},
      {MathHelpers::Wrap360(-720), 0},
      {MathHelpers::RoundToStep(2.5f, 1), 2},
      {MathHelpers::RoundToStep(3.5f, 1), 4},
      {MathHelpers::CeilToStep(2.1f, 1), 3},
      {VectorMath::DeadZone(-0.1f, 0.1f), -0.1f},
      {VectorMath::DeadZone(0.09f, 0.1f), 0},
      {VectorMath::RoundTo(0.125f, 100), 0.12f},
  };
  // result must be a reference for its address to tell the row. The number printed counts values,
  // two to a row, so case 6 is the fourth row.
  for (const auto& [result, expected] : cases)
    EXPECT_NEAR(result, expected, 1e-6f) << "case " << &result - &cases[0].result;
  // The order matters: NaN in first place gives way to the 1 in the table above, but in second
  // place it is returned.
  EXPECT_TRUE(std::isnan(Max(1.0f, kNaN)));
  EXPECT_THROW(ComponentMath::Sign(kNaN), std::domain_error);
  // Layers repeat every 32, so 35 means bit 3, the one set in 0b1000.
  EXPECT_TRUE(LayerMaskUtility::ContainsLayer(0b1000, 35));
  EXPECT_TRUE(LayerMaskUtility::ContainsLayer(-1, 31));
}

TEST(Math, VectorsAtTheirEdges) {
  using V = VectorOps;
  const Vector3 x = Vector3::Right, y = Vector3::Up;
  // Lengths near zero have no usable direction: Normalize and WithLength return zero, while
  // ClampLengthRange and ClampLengthMin leave such a vector alone. ClampDistance measures from its
  // second argument: y * 5 is 4 away from y and is brought to 2, which is y * 3.
  const struct {
    Vector3 result, expected;
  } cases[] = {
      {ComponentMath::Clamp(Vector3(-1, 0.5f, 7), 0, 1), {0, 0.5f, 1}},
      {ComponentMath::Subtract(1, Vector3(1, 2, 3)), {0, -1, -2}},
      {V::Normalize({0.000005f, 0, 0}), {}},
      {V::WithLength({0.000005f, 0, 0}, 3), {}},
      {V::ClampLength(x * 3, 2), x * 2},
      {V::ClampLengthRange(x * 0.0005f, 1, 2), x * 0.0005f},
      {V::ClampLengthRange(x * 0.5f, 1, 2), x},
      {V::ClampLengthRange(x * 3, 1, 2), x * 2},
      {V::ClampLengthMin(x * 0.005f, 1), x * 0.005f},
      {V::ClampLengthMin(x * 0.02f, 1), x},
      {V::ClampDistance(y * 5, y, 1, 2), y * 3},
      {V::PerpendicularUnit({3, 4, 0}, y), x},
      {V::LerpUnclamped3(x, y, 2), y * 2 - x},
      {VectorMath::ReplaceNaN3({kNaN, 1, 8}, {5, 6, 7}), {5, 1, 8}},
  };
  for (const auto& [result, expected] : cases)
    EXPECT_LT(Vector3::Distance(result, expected), 1e-6f) << "case " << &result - &cases[0].result;
  // Without its part along y nothing is left of y, so there is no direction to return.
  EXPECT_THROW(V::PerpendicularUnit(y, y), MathAssertException);
  EXPECT_THROW(V::Unsupported({}, {}), MathAssertException);
}

TEST(Math, RotationsAtTheirEdges) {
  using V = VectorOps;
  const Quaternion one = Quaternion::Identity, turn = Quaternion::Euler(10, 20, 30);
  const Quaternion other = Quaternion::Euler(-50, 80, 5);
  const Vector3 x = Vector3::Right, y = Vector3::Up, z = Vector3::Forward;
  // The axes -x, y, -z are a half turn about y, where w is 0 and a formula that divides by w
  // fails. QuaternionFromAxisAndW scales the axis to the length that w leaves, sqrt(1 - 0) = 1 for
  // (0, 2, 0); without an axis only w remains.
  const struct {
    Quaternion result, expected;
  } cases[] = {
      {V::QuaternionMultiplyConjugate(turn, turn), one},
      {V::QuaternionConjugateMultiply(turn, other), Quaternion::Inverse(other) * turn},
      {V::QuaternionFromAxisAndW({0, 2, 0}, 0), {0, 1, 0, 0}},
      {V::QuaternionFromAxisAndW({}, 0.5f), {0, 0, 0, 0.5f}},
      {V::QuaternionLog(one), {0, 0, 0, 0}},
      {V::QuaternionExp({0, 0, 0, 0}), one},
      {V::QuaternionPow(turn, 1), turn},
      {V::QuaternionPow(turn, 0.5f) * V::QuaternionPow(turn, 0.5f), turn},
      {V::AngleAxisRadians(kPi / 2, y), Quaternion::Euler(0, 90, 0)},
      {V::RotationFromAxes(x, y, z * 0.00005f), one},
      {V::RotationFromMatrixAxes(x, y, z), one},
      {V::RotationFromMatrixAxes(-x, y, -z), {0, 1, 0, 0}},
      {V::RotationFromMatrixAxes(turn * x, turn * y, turn * z), turn},
      {V::LookRotationX(x, y + x), one},
      {V::LookRotation(x, z + x), one},
      {V::ProjectHelper({}, y), one},
      {V::ProjectHelper(y, y), one},
  };
  for (const auto& [result, expected] : cases) {
    // Compared by component, so q and -q count as different although they are the same rotation.
    const Quaternion apart = result + expected * -1;
    EXPECT_LT(V::QuaternionLength(apart), 1e-6f) << "case " << &result - &cases[0].result;
  }
  EXPECT_THROW(V::QuaternionFromAxisAndW(x, 1.0001f), MathAssertException);

  // Both are changed in place: ahead gets length 1, and up loses its part along ahead.
  Vector3 ahead(0, 0, 2), up(0, 1, 1);
  EXPECT_EQ(V::OrthoRotationZY(ahead, up), one);
  EXPECT_EQ(ahead, z);
  EXPECT_EQ(up, y);

  // Fed back into the velocity, the error turns one into the other, the short way.
  const Vector3 drive = V::RotationErrorFeedback(turn, other * -1, {}, 1, 1);
  // other * -1 is the same rotation as other, so its sign must not send the drive the long way
  // round.
  EXPECT_GT(Vector3::Dot(drive, V::Copy(other * Quaternion::Inverse(turn))), 0);
}

TEST(Math, LinesCutCircles) {
  LineCircleIntersection cut;
  cut.Compute(1, -2, 0, 2, 0);
  // Radius squared times length squared, less the squared cross product of the ends: 1 * 16 - 0.
  // The second line gives 16 - 64 = -48.
  EXPECT_EQ(cut.discriminant, 16);
  EXPECT_EQ(Vector2(cut.x1, cut.y1), Vector2(1, 0));
  EXPECT_EQ(Vector2(cut.x2, cut.y2), Vector2(-1, 0));
  cut.Compute(1, -2, 2, 2, 2);
  EXPECT_LT(cut.discriminant, 0);
  EXPECT_EQ(cut.x1, 1) << "a miss leaves the points alone";
}

}  // namespace
}  // namespace halvorn
