/*
 * Checks the angle, distance, aiming and line-of-sight helpers against small scenes whose answers
 * can be worked out by hand. The first two tests are pure arithmetic, while the other two build a
 * World, because sight needs colliders and the marker needs a transform to hang on.
 */
#include "halvorn/util/maths/SpatialMath.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "halvorn/Layers.h"
#include "halvorn/util/objects/DebugMarker.h"

namespace halvorn {
namespace {

TEST(SpatialMath, MeasuresTurnsToTheRight) {
  const Vector3 ahead = Vector3::Forward, right = Vector3::Right, up = Vector3::Up;
  // Turns to the right count as positive. For 60, the target is 2 long and reaches 1 ahead, and
  // the cosine of 60 degrees is 1/2. On the plane, (0, 3, 1) and (1, -4, 1) lose their heights,
  // which leaves 45. The last point is 3 aside and 4 above the ray, hence 5, although it lies
  // behind the start.
  const struct {
    float result, expected;
  } cases[] = {
      {SpatialMath::SignedAngleTo({1, 0, 0}, ahead, {5, 0, 0}), 90},
      {SpatialMath::SignedAngleTo({1, 0, 0}, ahead, {-5, 0, 0}), -90},
      {SpatialMath::SignedAngleTo({}, ahead, {1, std::sqrt(2.0f), 1}), 60},
      {SpatialMath::SignedAngleOnPlane({0, 9, 0}, {0, 3, 1}, {1, -4, 1}), 45},
      {SpatialMath::SignedAngleAroundAxis(ahead + up, right - up * 3, up), 90},
      {SpatialMath::SignedAngleAroundAxis(ahead, right, -up), -90},
      {SpatialMath::DistanceToRay(Ray({1, 0, 0}, ahead * 5), {4, 4, -7}), 5},
  };
  // The number shown is counted in floats, two to a case, so the fourth case reports 6.
  for (const auto& [result, expected] : cases)
    EXPECT_NEAR(result, expected, 1e-4f) << "case " << &result - &cases[0].result;
  float distance;
  // The limit itself still counts as within, and the distance is written even when the answer is
  // no.
  EXPECT_TRUE(SpatialMath::WithinDistance({}, up * 2, 2, distance));
  EXPECT_FALSE(SpatialMath::WithinDistance({}, up * 3, 2, distance));
  EXPECT_EQ(distance, 3);
}

TEST(SpatialMath, AlignsABoneWithADirection) {
  const Quaternion body = Quaternion::Euler(0, 70, 0), bone = body * Quaternion::Euler(5, 0, 20);
  const Quaternion offset = Quaternion::Euler(0, 0, 15);
  auto align = [&](Quaternion current, Vector3 direction, float weight, Quaternion added) {
    return SpatialMath::AlignRotation(current, body, direction, weight, Vector3::Forward,
                                      Vector3::Up, added);
  };
  // Weight 0 ignores the direction, yet the added rotation is still applied.
  EXPECT_LT(Quaternion::Angle(align(bone, Vector3::One, 0, offset), bone * offset), 0.01f);
  for (Vector3 direction : {Vector3(1, 0, 0), Vector3(-1, 0.5f, 0.2f), Vector3(0.3f, -2, 1)}) {
    const Quaternion aimed = align(body, direction, 1, Quaternion::Identity);
    EXPECT_LT(Vector3::Angle(aimed * Vector3::Forward, direction), 0.05f);
    EXPECT_NEAR((aimed * Vector3::Right).y, 0, 1e-4f) << "it doesn't tilt";
  }
}

TEST(SpatialMath, SeesATargetOnlyIfNothingElseStandsBetween) {
  World world;
  auto block = [&](Vector3 place) {
    const auto box = world.Create<BoxCollider>(place);
    box->gameObject->layer = Layer::Solid;
    return Ref<Transform>(box->transform);
  };
  const Ref<Transform> target = block({0, 0, 10});
  auto sees = [&](Ref<Transform> whom) {
    return SpatialMath::HasLineOfSight({}, whom, Vector3::Zero, kSolidLayers);
  };
  EXPECT_TRUE(sees(target));
  // It stands behind the target's box, and only a hit on the very transform asked for is forgiven.
  const Ref<Transform> hand = world.Create("hand", {0, 0, 12})->transform;
  hand->SetParent(target);
  EXPECT_FALSE(sees(hand)) << "its own root is in the way";
  block({0, 0, 5});
  EXPECT_FALSE(sees(target));
}

TEST(DebugMarker, PointsAheadOfWhatItMarks) {
  World world;
  // Turned by 90 degrees, its forward is world +x, so one unit ahead of (1, 2, 3) is (2, 2, 3).
  const auto drone = world.Create("drone", {1, 2, 3});
  drone->transform->SetEulerAngles({0, 90, 0});
  const auto marker = DebugMarker::CreateThin(drone->transform);
  const auto needle = marker->GetComponentInChildren<MeshRenderer>();
  EXPECT_EQ(needle->transform->Position(), Vector3(2, 2, 3));
  EXPECT_EQ(needle->transform->Forward(), Vector3::Right);
  EXPECT_EQ(needle->sharedMaterial()->color(), Color(1, 1, 0, 0.75f));
}

}  // namespace
}  // namespace halvorn
