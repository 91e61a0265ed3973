/*
 * Checks Bezier curves from the bare formulas up to what uses them: splines of joined curves,
 * walkers that move along one, and decorators that spread copies on one. A new spline has its four
 * points at x 1, 2, 3 and 4, so expected places can be worked out by hand.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/util/splines/Bezier.h"
#include "halvorn/util/splines/BezierSpline.h"
#include "halvorn/util/splines/SplineDecorator.h"
#include "halvorn/util/splines/SplineWalker.h"

namespace halvorn {
namespace {

TEST(Bezier, StopsAtItsEnds) {
  const Vector3 a(0, 0, 0), b(1, 2, 0), c(3, 2, 0), d(4, 0, 0);
  EXPECT_EQ(Bezier::GetCubicPoint(a, b, c, d, -0.5f), a);
  EXPECT_EQ(Bezier::GetCubicPoint(a, b, c, d, 1.5f), d);
  EXPECT_EQ(Bezier::GetCubicPoint(a, b, c, d, 0.5f), Vector3(2, 1.5f, 0));
  EXPECT_EQ(Bezier::GetCubicDerivative(a, b, c, d, 2), 3 * (d - c));
  EXPECT_EQ(Bezier::GetQuadraticPoint(a, b, c, 2), c);
  // Unlike the cubic one, this derivative is not held at t = 1: at t = 2 its weights are 2 * (1 -
  // 2) = -2 and 2 * 2 = 4.
  EXPECT_EQ(Bezier::GetQuadraticDerivative(a, b, c, 2), 4 * (c - b) - 2 * (b - a));
}

TEST(BezierSpline, KeepsItsTangentsAsTheirModesWant) {
  World world;
  const auto spline = world.Create<BezierSpline>({0, 10, 0});
  spline->AddCurve();
  ASSERT_EQ(spline->CurveCount(), 2);
  // Two curves share the range, so 0.5 is their joint at x 4 and 0.75 the middle of the second,
  // 5.5. The object's height of 10 is included here, while control points are local.
  EXPECT_EQ(spline->GetPoint(0.5f), Vector3(4, 10, 0));
  EXPECT_EQ(spline->GetPoint(1), Vector3(7, 10, 0));
  EXPECT_EQ(spline->GetPoint(0.75f), Vector3(5.5f, 10, 0));
  EXPECT_EQ(spline->GetDirection(0.3f), Vector3::Right);

  spline->SetControlPoint(3, {4, 1, 0});
  EXPECT_EQ(spline->GetControlPoint(2), Vector3(3, 1, 0));
  EXPECT_EQ(spline->GetControlPoint(4), Vector3(5, 1, 0));

  spline->SetControlPointMode(3, ControlPointMode::Mirrored);
  spline->SetControlPoint(2, {4, 3, 0});
  // Mirrored through the joint at (4, 1): 2 * 4 - 4 = 4 and 2 * 1 - 3 = -1.
  EXPECT_EQ(spline->GetControlPoint(4), Vector3(4, -1, 0));
  spline->SetControlPointMode(3, ControlPointMode::Aligned);
  spline->SetControlPoint(4, {9, 1, 0});
  // Aligned turns the other tangent to the opposite side but keeps its length of 2, so x is 4 - 2
  // = 2.
  EXPECT_EQ(spline->GetControlPoint(2), Vector3(2, 1, 0));

  spline->SetControlPointMode(0, ControlPointMode::Mirrored);  // an open end stays free
  spline->SetControlPoint(1, {0, 5, 0});
  EXPECT_EQ(spline->GetControlPoint(5), Vector3(6, 0, 0));
  spline->SetLoop(true);
  EXPECT_EQ(spline->GetControlPoint(6), spline->GetControlPoint(0));
  // Closing the loop puts point 6 on point 0 and lets point 5 decide the tangent, so point 1
  // becomes 2 * 1 - 6 = -4.
  EXPECT_EQ(spline->GetControlPoint(1), Vector3(-4, 0, 0));
  spline->AddCurve();
  EXPECT_EQ(spline->GetControlPoint(9), spline->GetControlPoint(0));
  EXPECT_ANY_THROW(spline->GetControlPoint(10));
}

/// As a designer may write them: who followed one of five points leapt at its end.
TEST(CubicBezierCurve, HasWholeCurvesHoweverManyPointsAreWritten) {
  World world;
  // A chain of n curves has 3n + 1 points and at least one curve; surplus points are cut, so 6
  // becomes 4.
  for (const auto& [written, kept] : {std::pair{0, 4}, {3, 4}, {4, 4}, {5, 4}, {6, 4}, {7, 7}}) {
    const auto object = world.Create();
    object->SetActive(false);
    const auto curve = object->AddComponent<CubicBezierCurve>();
    curve->points.assign(written, Vector3::One);
    LogCapture log;
    object->SetActive(true);
    EXPECT_EQ(curve->points.size(), kept) << written;
    // Compared with a bool, this wants exactly one error if the count was changed and none
    // otherwise.
    EXPECT_EQ(log.Count(LogLevel::Error), written != kept) << written;
  }
}

TEST(SplineWalker, TurnsBackOrGoesRound) {
  World world;
  const auto spline = world.Create<BezierSpline>();
  struct Row {
    WalkMode mode;
    float progress;
    bool goingForward;
  };
  // One frame of 1.25 rounds from the middle.
  for (const Row& row : {Row{WalkMode::Once, 1, true}, Row{WalkMode::Loop, 0.75f, true},
                         Row{WalkMode::PingPong, 0.25f, false}}) {
    const auto walker = world.Create<SplineWalker>();
    walker->spline = spline;
    walker->mode = row.mode;
    walker->duration = 0.2f;
    walker->progress = 0.5f;
    // 0.5 + 0.25 / 0.2 = 1.75: Once stops at 1, Loop keeps 0.75, PingPong comes back to 2 - 1.75 =
    // 0.25.
    world.Step(0.25f);
    EXPECT_NEAR(walker->progress, row.progress, 1e-5f);
    EXPECT_EQ(walker->goingForward, row.goingForward);
    EXPECT_EQ(walker->transform->Position(), spline->GetPoint(walker->progress));
    Object::DestroyImmediate(walker->gameObject);
  }
}

TEST(SplineWalker, WalksTheGalleryWithoutAJump) {
  World world;
  SceneManager::LoadSceneNow("gallery");
  const auto walker = Object::FindObjectOfType<SplineWalker>();
  ASSERT_TRUE(walker);
  // Measured only after this step, so a leap from its place in the scene onto the path does not
  // count.
  world.Step();
  Vector3 position = walker->transform->Position();
  Quaternion rotation = walker->transform->Rotation();
  float length = 0, shortest = 1e9f, longest = 0;
  const int frames = static_cast<int>(walker->duration * 60);
  for (int frame = 0; frame < frames; ++frame) {
    world.Step();
    const float step = Vector3::Distance(walker->transform->Position(), position);
    EXPECT_LT(Quaternion::Angle(walker->transform->Rotation(), rotation), 4) << frame;
    position = walker->transform->Position();
    rotation = walker->transform->Rotation();
    length += step;
    shortest = std::min(shortest, step);
    longest = std::max(longest, step);
  }
  EXPECT_GT(shortest, 0);
  EXPECT_LT(longest, 2 * shortest);
  EXPECT_GT(length, 10);
}

TEST(SplineDecorator, SpreadsCopiesFromEndToEndOrAllAround) {
  World world;
  const auto item = GameObject::CreatePrefab("Lamp");
  const auto xs = [&](bool loop, int frequency) {
    const auto object = world.Create();
    object->SetActive(false);
    const auto spline = object->AddComponent<BezierSpline>();
    spline->SetLoop(loop);
    const auto decorator = object->AddComponent<SplineDecorator>();
    decorator->spline = spline;
    decorator->frequency = frequency;
    decorator->items = {item->transform};
    object->SetActive(true);
    std::vector<float> places;
    for (Transform* copy : object->transform->Children()) places.push_back(copy->Position().x);
    return places;
  };
  using testing::ElementsAre;
  // An open spline spaces copies by 1 / (frequency - 1), so both ends get one; a single copy sits
  // at the start.
  EXPECT_THAT(xs(false, 4), ElementsAre(1, testing::FloatEq(2), testing::FloatEq(3), 4));
  EXPECT_THAT(xs(false, 1), ElementsAre(1));
  EXPECT_THAT(xs(false, 0), ElementsAre());
  const auto round = xs(true, 2);
  ASSERT_EQ(round.size(), 2u);
  // A loop ends where it starts, so copies are spaced by 1 / frequency and the second stands
  // halfway, not on the first.
  EXPECT_GT(round[1], round[0] + 0.5f);
}

}  // namespace
}  // namespace halvorn
