/*
 * Checks the value types for numbers, vectors, rotations, matrices, shapes, colours and curves,
 * mostly through tables of inputs and expected results. The weight lies on edges: zero lengths,
 * opposite directions, angles across the full turn, empty curves and input that is not valid.
 * Rounded results are compared by ExpectNear and ExpectSame, which print both sides on failure.
 */
#include <gtest/gtest.h>

#include "engine/base/Color.h"
#include "engine/base/Curve.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Json.h"

namespace engine {

// GoogleTest finds these printers through the namespace of their argument, so they must stay
// outside the unnamed one.
void PrintTo(Vector3 v, std::ostream* out) { *out << v.x << ' ' << v.y << ' ' << v.z; }
void PrintTo(Quaternion q, std::ostream* out) {
  *out << q.x << ' ' << q.y << ' ' << q.z << ' ' << q.w;
}

namespace {

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

void ExpectNear(Vector3 a, Vector3 b, float tolerance) {
  EXPECT_LE(Vector3::Distance(a, b), tolerance)
      << testing::PrintToString(a) << "  against  " << testing::PrintToString(b);
}

/// The same rotation, whichever of its two signs.
void ExpectSame(Quaternion a, Quaternion b, float degrees = 0.001f) {
  // A quaternion and its negative turn alike, so the sign is chosen that brings the two closest.
  // For small differences the remaining length is half the angle in radians, hence the factor 2
  // below.
  const Quaternion apart = a + b * (Quaternion::Dot(a, b) < 0 ? 1 : -1);
  EXPECT_LE(2 * Mathf::kRad2Deg * std::sqrt(Quaternion::Dot(apart, apart)), degrees)
      << testing::PrintToString(a) << "  against  " << testing::PrintToString(b);
}

TEST(Mathf, HoldsAtItsEdges) {
  // Halves go to the even neighbour: 0.5 to 0, 1.5 to 2 and -2.5 to -2.
  EXPECT_EQ(Mathf::Round(0.5f), 0);
  EXPECT_EQ(Mathf::Round(1.5f), 2);
  EXPECT_EQ(Mathf::RoundToInt(-2.5f), -2);
  // Neither NaN nor 3e9 fits an int, and a plain cast would be undefined; both give the smallest
  // int.
  EXPECT_EQ(Mathf::FloorToInt(kNaN), INT32_MIN);
  EXPECT_EQ(Mathf::CeilToInt(3e9f), INT32_MIN);
  // Equal ends would mean a division by zero.
  EXPECT_EQ(Mathf::InverseLerp(2, 2, 5), 0);
  EXPECT_EQ(Mathf::Repeat(-30, 360), 330);
  // 5 runs up to 3 and the remaining 2 back down, which gives 1.
  EXPECT_EQ(Mathf::PingPong(5, 3), 1);
  EXPECT_EQ(Mathf::DeltaAngle(350, 20), 30);
  // Half a turn counts as positive, whichever way it is asked for.
  EXPECT_EQ(Mathf::DeltaAngle(0, -180), 180);
  // Results are not wrapped: from 350 it is 40 on to 30, half of that is 20, and 350 + 20 stays
  // 370.
  EXPECT_EQ(Mathf::LerpAngle(350, 30, 0.5f), 370);
  EXPECT_EQ(Mathf::MoveTowards(1, -5, 2), -1);
  EXPECT_EQ(Mathf::MoveTowardsAngle(350, 20, 10), 360);
}

TEST(Mathf, SmoothDampArrivesWithoutOvershooting) {
  // The speed is passed by reference and carries the movement from one step to the next.
  float position = 0, speed = 0;
  for (int i = 0; i < 100; ++i) {
    const float before = position;
    position = Mathf::SmoothDamp(position, 10, speed, 0.3f, 20, 0.02f);
    EXPECT_GE(position, before);
    EXPECT_LE(position, 10);
    // The top speed is 20; the 0.1 above it allows for rounding in the difference.
    EXPECT_LE((position - before) / 0.02f, 20.1f);
  }
  EXPECT_NEAR(position, 10, 0.01f);
  // No smoothing time and no time passed must not end in a division by zero; the position just
  // stays.
  EXPECT_EQ(Mathf::SmoothDamp(3, 10, speed, 0, 20, 0), 3);
}

TEST(Mathf, PerlinNoiseIsSmoothAndFillsItsRange) {
  // Both start at the opposite end of the range, so that samples pull them apart.
  float low = 1, high = 0;
  for (float x = -20; x < 20; x += 0.05f) {
    const float here = Mathf::PerlinNoise(x, 0.4f * x);
    EXPECT_NEAR(here, Mathf::PerlinNoise(x + 0.001f, 0.4f * x), 0.005f);
    low = Mathf::Min(low, here);
    high = Mathf::Max(high, here);
  }
  EXPECT_TRUE(low >= 0 && low < 0.25f && high > 0.75f && high <= 1) << low << " to " << high;
  // The pattern repeats every 256 units on both axes: 3.25 + 256 = 259.25 and 7.5 - 256 = -248.5.
  EXPECT_NEAR(Mathf::PerlinNoise(3.25f, 7.5f), Mathf::PerlinNoise(259.25f, -248.5f), 1e-5f);
}

TEST(Vector, HoldsAtItsEdges) {
  const Vector3 x = Vector3::Right, tiny(1e-5f, 0, 0);
  // A length of 1e-5 counts as zero, twice that does not. Slerp blends direction and length apart,
  // so lengths 1 and 3 meet at 2. RotateTowards takes radians and a change of length: an eighth of
  // a turn and 1 lead from x to a length of 2 halfway to Up, and a limit of 10 stops at the
  // target.
  const struct {
    Vector3 result, expected;
  } cases[] = {
      {tiny.Normalized(), {}},
      {Vector3(2e-5f, 0, 0).Normalized(), x},
      {Vector3::ClampMagnitude({3, 4, 0}, 1), {0.6f, 0.8f, 0}},
      {Vector3::ClampMagnitude(x, 2), x},
      {Vector3::MoveTowards(x, x, 0), x},
      {Vector3::MoveTowards({}, x * 10, 4), x * 4},
      {Vector3::Project(x, {}), {}},
      {Vector3::ProjectOnPlane(x, {}), x},
      {Vector3::Reflect({1, -1, 0}, Vector3::Up), {1, 1, 0}},
      {Vector3::Lerp({}, x, 3), x},
      {Vector3::LerpUnclamped({}, x, 3), x * 3},
      {Vector3::Slerp(x, Vector3::Forward * 3, 0.5f), Vector3(1, 0, 1).Normalized() * 2},
      {Vector3::Slerp({}, x, 0.5f), x * 0.5f},
      {Vector3::RotateTowards(x, Vector3::Up, 10, 0), Vector3::Up},
      {Vector3::RotateTowards(x, Vector3::Up * 5, Mathf::kPi / 4, 1),
       Vector3(1, 1, 0).Normalized() * 2},
  };
  for (const auto& [result, expected] : cases) ExpectNear(result, expected, 1e-6f);

  // A vector without length has no direction, yet the result is 0 and not NaN.
  EXPECT_EQ(Vector3::Angle({}, x), 0);
  EXPECT_EQ(Vector3::Angle(x, -x), 180);
  EXPECT_FLOAT_EQ(Vector3::SignedAngle(Vector3::Forward, x, Vector3::Up), 90);
  EXPECT_FLOAT_EQ(Vector2::SignedAngle(Vector2::Right, Vector2::Up), 90);
  // Opposite ways have no shortest turn between them, but any is one.
  const Vector3 halfway = Vector3::Slerp(x, -x, 0.5f);
  // Any direction at right angles to x will do, so only the length and the missing x part are
  // checked.
  EXPECT_NEAR(halfway.Magnitude(), 1, 1e-6f);
  EXPECT_NEAR(halfway.x, 0, 1e-6f);
}

TEST(Vector, EqualsButForRoundingAndExactlyInMaps) {
  const Vector3 a(1, 2, 3), b(1, 2, 3.000005f);
  // A difference of 0.000005 passes as equal, one of 0.00001 does not. Maps need the exact
  // comparison, as nearly equal vectors may have different hashes.
  EXPECT_EQ(a, b);
  EXPECT_NE(a, Vector3(1, 2, 3.00001f));
  EXPECT_FALSE(ExactlyEqual()(a, b));
  // 0 and -0 are equal even exactly, so a map would miss its entry if their hashes differed.
  EXPECT_EQ(VectorHash()(Vector3(0, 0, 1)), VectorHash()(Vector3(-0.0f, 0, 1)));
}

TEST(Quaternion, EulerAnglesReadBack) {
  // Angles read back lie from 0 up to 360. With x at 90, y and z turn about the same axis, so 30
  // and 10 merge into y = 20 and z = 0. An x of 100 is past the pole and reads as 80 with the
  // other two turned by 180.
  const struct {
    Vector3 written, read;
  } cases[] = {
      {{0, 0, 0}, {0, 0, 0}},        {{10, 20, 30}, {10, 20, 30}}, {{-30, 370, -1}, {330, 10, 359}},
      {{90, 30, 0}, {90, 30, 0}},    {{-90, 30, 0}, {270, 30, 0}}, {{90, 30, 10}, {90, 20, 0}},
      {{100, 0, 0}, {80, 180, 180}}, {{0, 180, 0}, {0, 180, 0}},
  };
  for (const auto& [written, read] : cases)
    ExpectNear(Quaternion::Euler(written).EulerAngles(), read, 1e-4f);
  // The rightmost turn comes first: z, then x, then y.
  ExpectSame(Quaternion::Euler(10, 20, 30), Quaternion::AngleAxis(20, Vector3::Up) *
                                                Quaternion::AngleAxis(10, Vector3::Right) *
                                                Quaternion::AngleAxis(30, Vector3::Forward));
}

TEST(Quaternion, EulerAnglesStayPutWhenWrittenBackEveryStep) {
  // Most of these lie at or near the poles, where reading angles is least exact. Over 1000 rounds
  // even a tiny error in one direction would add up to more than the tolerance.
  for (Vector3 start : {Vector3(89.9f, 40, 70), Vector3(90, 10, 0), Vector3(-89.999f, 200, 5),
                        Vector3(33, 271, 180)}) {
    const Quaternion first = Quaternion::Euler(start);
    Quaternion now = first;
    for (int i = 0; i < 1000; ++i) now = Quaternion::Euler(now.EulerAngles());
    ExpectSame(now, first, 0.05f);
  }
}

TEST(Quaternion, TurnsWhereItShould) {
  EXPECT_EQ(Quaternion::AngleAxis(90, Vector3::Up * 5) * Vector3::Forward, Vector3::Right);
  EXPECT_EQ(Quaternion() * Vector3::One, Vector3::One);

  // Straight up and down are included, as is a direction very close to down, where the sideways
  // axis is hard to find.
  const Vector3 directions[] = {{0, 0, 1}, {0, 0, -1}, {0, 1, 0},     {0, -1, 0},        {1, 0, 0},
                                {1, 2, 3}, {-3, 1, 0}, {0, 1e-3f, 1}, {1e-4f, -1, 1e-4f}};
  for (Vector3 a : directions) {
    const Quaternion look = Quaternion::LookRotation(a);
    ExpectNear(look * Vector3::Forward, a.Normalized(), 1e-5f);
    // The view must not tilt sideways. Straight up or down no such rule applies, so those are left
    // out.
    if (a.x != 0 || a.z != 0) {
      EXPECT_NEAR((look * Vector3::Right).y, 0, 1e-5f);
      EXPECT_GT((look * Vector3::Up).y, 0);
    }
    // The pairs include each direction with itself and exact opposites, where the axis to turn
    // about is not determined.
    for (Vector3 b : directions)
      ExpectNear(Quaternion::FromToRotation(a, b) * a.Normalized(), b.Normalized(), 1e-5f);
  }
  ExpectSame(Quaternion::LookRotation({}), Quaternion::Identity);
  ExpectSame(Quaternion::FromToRotation({}, Vector3::Up), Quaternion::Identity);
}

TEST(Quaternion, BlendsTheShortWay) {
  const Quaternion a = Quaternion::Euler(0, 350, 0), b = Quaternion::Euler(0, 30, 0);
  // From 350 to 30 the short way is 40 degrees, so a quarter of it ends at 360, which is no turn
  // at all.
  ExpectSame(Quaternion::Slerp(a, b, 0.25f), Quaternion::Identity);
  // The negated quaternion is the same rotation, and blending without regard to the sign would go
  // the long way round.
  ExpectSame(Quaternion::Slerp(a, b * -1, 0.25f), Quaternion::Identity);
  ExpectSame(Quaternion::Lerp(a, b, 0.5f), Quaternion::Euler(0, 10, 0));
  ExpectSame(Quaternion::RotateTowards(a, b, 10), Quaternion::Identity);
  // A step larger than the 40 degrees between them stops at the target.
  ExpectSame(Quaternion::RotateTowards(a, b, 90), b);
  EXPECT_NEAR(Quaternion::Angle(a, b), 40, 1e-4f);
  // Quaternion() is not Identity, which would be only 10 degrees from a; 180 is what a dot product
  // of 0 gives.
  EXPECT_FLOAT_EQ(Quaternion::Angle(Quaternion(), a), 180);
  EXPECT_EQ(Quaternion::Angle(a, Quaternion::Euler(0, 350.1f, 0)), 0)
      << "within a sixth of a degree";
}

TEST(Matrix4x4, InverseUndoes) {
  const Matrix4x4 pose =
      Matrix4x4::TRS({5000, -3, 12}, Quaternion::Euler(10, 200, 40), {2, 3, 0.5f});
  const Vector3 point(1, 2, 3);
  // Near 5000 neighbouring floats are about 0.0005 apart, so the tolerance has to be this wide.
  ExpectNear(pose.Inverse().MultiplyPoint3x4(pose.MultiplyPoint3x4(point)), point, 0.002f);
  ExpectSame(pose.Rotation(), Quaternion::Euler(10, 200, 40));
  ExpectNear(pose.LossyScale(), {2, 3, 0.5f}, 1e-5f);

  const Matrix4x4 lens = Matrix4x4::Perspective(60, 1.5f, 0.1f, 100);
  // The camera looks along -z: the near plane comes out at depth -1 and the far one at 1.
  ExpectNear(lens.MultiplyPoint({0, 0, -0.1f}), {0, 0, -1}, 1e-5f);
  ExpectNear(lens.MultiplyPoint({0, 0, -100}), {0, 0, 1}, 1e-4f);
  ExpectNear(lens.Inverse().MultiplyPoint(lens.MultiplyPoint({1, 2, -3})), {1, 2, -3}, 1e-4f);
  // A scale of 0 cannot be undone; the answer is the zero matrix instead of infinite numbers.
  EXPECT_EQ(Matrix4x4::Scale({1, 0, 1}).Inverse(), Matrix4x4::Zero);
}

TEST(Shapes, RaysMeetBoxesAndPlanes) {
  // The box reaches from 4 to 6 in z and from -1 to 1 in x and y. A ray from its centre hits with
  // -1, as the entry lies behind it, and one running along a side still hits. The slanted ray
  // enters at (-1, 0, 4), and its distance is the true length, √18, although its direction was not
  // given with length 1.
  const Bounds box({0, 0, 5}, {2, 2, 2});
  const struct {
    Vector3 origin, direction;
    bool hits;
    float distance;
  } cases[] = {
      {{0, 0, 0}, {0, 0, 1}, true, 4},  {{0, 0, 0}, {0, 0, -1}, false, 0},
      {{0, 0, 5}, {1, 0, 0}, true, -1}, {{1, 0, 0}, {0, 0, 1}, true, 4},
      {{2, 0, 0}, {0, 0, 1}, false, 0}, {{-4, 0, 1}, {1, 0, 1}, true, std::sqrt(18.0f)},
  };
  for (const auto& [origin, direction, hits, expected] : cases) {
    // Left unset on purpose of the check below: a miss has to write 0 as well.
    float distance;
    EXPECT_EQ(box.IntersectRay(Ray(origin, direction), distance), hits);
    EXPECT_FLOAT_EQ(distance, expected);
  }

  float enter;
  const Plane floor(Vector3::Up, Vector3(0, 2, 0));
  // The plane lies at height 2, so 3 below the start. Facing away, the ray misses but still
  // reports -3; running alongside, it misses too.
  EXPECT_TRUE(floor.Raycast(Ray({0, 5, 0}, Vector3::Down), enter));
  EXPECT_EQ(enter, 3);
  EXPECT_FALSE(floor.Raycast(Ray({0, 5, 0}, Vector3::Up), enter));
  EXPECT_EQ(enter, -3);
  EXPECT_FALSE(floor.Raycast(Ray({0, 5, 0}, Vector3::Right), enter));
}

TEST(Color, ConvertsThereAndBack) {
  // Gray and black have no hue of their own, yet must come back unchanged.
  for (Color color : {Color::Red, Color::Yellow, Color::Gray, Color::Black, Color(0.2f, 0.7f, 0.5f),
                      Color(0.9f, 0.1f, 0.3f), Color(0.1f, 0.2f, 0.9f)}) {
    float hue, saturation, value;
    Color::RGBToHSV(color, hue, saturation, value);
    EXPECT_EQ(Color::HSVToRGB(hue, saturation, value), color);
    // Rounding to 255 steps moves a channel by at most 0.002, or about 0.0035 over three channels;
    // plain cutting off could exceed the limit.
    EXPECT_LT(Vector4::Distance(Vector4(Color(Color32(color))), Vector4(color)), 0.005f);
  }
  Color color;
  // In the short form each digit counts twice: F80 is FF8800, and 88 is 136. A fourth pair gives
  // the opacity.
  EXPECT_TRUE(Color::TryParse("#F80", color));
  EXPECT_EQ(color, Color(1, 136 / 255.0f, 0));
  EXPECT_TRUE(Color::TryParse("#00ff0080", color));
  EXPECT_EQ(color, Color(0, 1, 0, 128 / 255.0f));
  for (const char* wrong : {"", "#", "red", "#12345", "#12345g", "#1234567890"})
    EXPECT_FALSE(Color::TryParse(wrong, color)) << wrong;
}

TEST(Curve, RunsSmoothlyThroughItsKeys) {
  const AnimationCurve ease = AnimationCurve::EaseInOut(0, 0, 2, 1);
  const AnimationCurve line = AnimationCurve::Linear(0, 0, 1, 1);
  // The keys are given out of order on purpose of the lookup: the curve has to sort them by time.
  const AnimationCurve hill = {{1, 0}, {0, 0}, {0.5f, 1}};
  const struct {
    // The curves made within the table live as long as it does, since its braces bind them
    // directly to these references.
    const AnimationCurve& curve;
    float time, value;
  } cases[] = {
      {ease, -1, 0},
      {ease, 0.5f, 0.15625f},
      {ease, 1, 0.5f},
      {ease, 2, 1},
      {ease, 9, 1},
      {line, 0.3f, 0.3f},
      {line, 0.9f, 0.9f},
      {hill, 0.5f, 1},
      {hill, 0.25f, 0.5f},
      {AnimationCurve(), 1, 0},
      {AnimationCurve::Constant(4), 1, 4},
  };
  // The ease follows 3t² - 2t³: time 0.5 of 2 is t = 0.25, so 0.1875 - 0.03125 = 0.15625. Outside
  // the keys the nearest end holds, and a curve without keys gives 0.
  for (const auto& [curve, time, value] : cases) EXPECT_FLOAT_EQ(curve.Evaluate(time), value);
}

TEST(Curve, IsWrittenAsItsKeys) {
  const auto curve = FromJsonText<AnimationCurve>("[[1, 5], [0, 0, 2, 2]]");
  // Keys come out sorted by time, and one given as two numbers is written as two again.
  EXPECT_EQ(ToJsonText(curve, false), "[[0,0,2,2],[1,5]]");
  // A colour may be a text or a list of four numbers; the second one is green with opacity 0, so
  // halfway all but blue are 0.5.
  const auto gradient = FromJsonText<Gradient>(R"([[0, "#F00"], [1, [0, 1, 0, 0]]])");
  EXPECT_EQ(gradient.Evaluate(0.5f), Color(0.5f, 0.5f, 0, 0.5f));
  EXPECT_EQ(FromJsonText<Gradient>(ToJsonText(gradient)).Evaluate(0.25f), gradient.Evaluate(0.25f));
  // In code a key has its value first and its time second, the reverse of the JSON form. Here
  // opacity has a key at 1 where colour has none, and it must survive being written.
  const Gradient fades({{Color::Red, 0}}, {{1, 0}, {0, 1}});
  EXPECT_EQ(FromJsonText<Gradient>(ToJsonText(fades)).Evaluate(1), fades.Evaluate(1));
  EXPECT_THROW(FromJsonText<AnimationCurve>("[[1]]"), JsonError);
  EXPECT_THROW(FromJsonText<Gradient>("[1]"), JsonError);
}

TEST(Curve, GradientsBlendColourAndOpacityApart) {
  // At 0.25 the colour is a quarter of the way from red to blue, while the opacity, which is full
  // from 0.5 on, is already at half.
  const Gradient gradient({{Color::Blue, 1}, {Color::Red, 0}}, {{0, 0}, {1, 0.5f}});
  EXPECT_EQ(gradient.Evaluate(0.25f), Color(0.75f, 0, 0.25f, 0.5f));
  EXPECT_EQ(gradient.Evaluate(2), Color::Blue);
  EXPECT_EQ(Gradient().Evaluate(0.5f), Color::White);
}

}  // namespace
}  // namespace engine
