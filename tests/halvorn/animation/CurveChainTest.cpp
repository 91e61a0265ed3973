/*
 * Tries curves that run from their own transform to a target, and what hangs on them: children
 * that are carried along, a tube drawn around them, and objects laid at their points. A test sets
 * the target and fields, lets the world step so that the curve is built, and then reads points,
 * rotations, children or mesh. After the first build, most tests that change a field call
 * MarkDirty before they step again.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "halvorn/animation/curves/CurveShapes.h"

namespace halvorn {
namespace {

TEST(CurveChain, LeavesAndArrivesAlongItsEnds) {
  World world;
  const auto curve = world.Create<CurveChain>();
  const auto target = world.Create("Target", {4, 2, 0});
  // Ends point along their Right axis, which this turn makes Up.
  target->transform->SetEulerAngles({0, 0, 90});  // it arrives upwards
  curve->target = target->transform;
  curve->segmentCount = 30;
  world.Step();
  // There are two more points than segmentCount says: 30 gives 32, so the last index is 31.
  ASSERT_EQ(curve->points.size(), 32u);
  EXPECT_EQ(curve->points.back(), Vector3(4, 2, 0));
  EXPECT_LT(Vector3::Angle(curve->points[1] - curve->points[0], Vector3::Right), 10);
  EXPECT_LT(Vector3::Angle(curve->points[31] - curve->points[30], Vector3::Up), 10);
  EXPECT_LT(
      Vector3::Angle(curve->rotations[15] * Vector3::Right, curve->points[15] - curve->points[14]),
      15);

  // Without tangents the curve is the line from the origin to (4, 2), on which y is half of x.
  curve->startTangentLength = curve->endTangentLength = 0;  // straight
  curve->MarkDirty();
  world.Step();
  for (const Vector3 point : curve->points) EXPECT_NEAR(point.y, point.x / 2, 0.001f);
}

TEST(CurveChain, CarriesWhatLiesBesideIt) {
  World world;
  const auto curve = world.Create<CurveChildBinder>();
  curve->SetTarget({4, 0, 0}, Quaternion::Identity);
  const auto rider = GameObject::Create("Rider", curve->transform)->transform;
  rider->SetPosition({4, 0.5f, 0});
  // This step ties the rider to the place where it lies, half a metre above the end. It has to
  // come before the target moves, or there would be nothing to carry it from.
  world.Step();
  EXPECT_EQ(rider->Position(), Vector3(4, 0.5f, 0));
  // A turn by -90 degrees about Up makes Right point along z, the way to the new end.
  curve->SetTarget({0, 0, 4}, Quaternion::Euler({0, -90, 0}));
  world.Step();
  EXPECT_NEAR(Vector3::Distance(rider->Position(), {0, 0.5f, 4}), 0, 0.001f);
}

TEST(CurveChain, KeepsWhatRidesOnItWhereThePrefabShowsIt) {
  World world;
  const auto prefab = GameObject::CreatePrefab("Curve");
  const auto curve = prefab->AddComponent<CurveChildBinder>();
  curve->localOffset = {4, 0, 0};
  GameObject::Create("Rider", prefab->transform)->transform->SetLocalPosition({2, -0.5f, 0});
  // Fields change here as when a prefab is loaded outside of play. It must be true again before
  // the copy is made, as that belongs to the running game.
  Application::isPlaying = false;  // as it is read
  static_cast<Component&>(*curve).OnFieldsChanged();
  Application::isPlaying = true;
  const auto made = Object::Instantiate(prefab, {9, 2, 0}, Quaternion::Identity);
  world.Step();
  // Local to the copy, so its place at (9, 2, 0) doesn't show.
  EXPECT_EQ(made->transform->GetChild(0)->LocalPosition(), Vector3(2, -0.5f, 0));
}

TEST(CurveChain, LeavesTheOthersWhereTheyHangWhenOneIsShotOff) {
  World world;
  const auto curve = world.Create<CurveChildBinder>();
  curve->SetTarget({4, 0, 0}, Quaternion::Identity);
  std::vector<Ref<Transform>> lamps;
  for (const float x : {1.f, 2.f, 3.f}) {
    lamps.push_back(GameObject::Create("Lamp", curve->transform)->transform);
    lamps.back()->SetPosition({x, -0.5f, 0});
  }
  world.Step();
  // One lamp is destroyed and one is taken off, so the third becomes the first child. Were lamps
  // told apart by their index among the children, it would leap to the place of another.
  Object::Destroy(lamps[0]->gameObject);
  lamps[1]->SetParent({});
  world.Step();
  const auto first = GameObject::Create("Lamp", curve->transform)->transform;
  first->SetPosition({0.5f, -0.5f, 0});
  // Puts the new lamp before the one that is left and shifts the indices once more.
  first->SetSiblingIndex(0);
  curve->MarkDirty();
  world.Step();
  EXPECT_NEAR(lamps[1]->Position().x, 2, 0.001f);
  EXPECT_NEAR(lamps[2]->Position().x, 3, 0.001f);
  EXPECT_NEAR(first->Position().x, 0.5f, 0.001f);
}

TEST(TubeMeshChain, HasItsSkinOutside) {
  World world;
  const auto tube = world.Create<TubeMeshChain>({1, 0, 0});
  tube->gameObject->AddComponent<MeshRenderer>();
  tube->SetTarget({5, 0, 0}, Quaternion::Identity);
  tube->capStart = tube->capEnd = tube->taper = true;
  tube->endRadius = 0.1f;
  world.Step();
  const Mesh& mesh = *tube->GetComponent<MeshRenderer>()->sharedMesh();
  // Everything below reads the mesh through its indices, so a faulty one ends the test here.
  ASSERT_EQ(mesh.Fault(), "");
  EXPECT_EQ(mesh.vertices.size(), 72u);
  const std::vector<std::uint32_t>& corners = mesh.Triangles();
  ASSERT_EQ(corners.size(), 360u);
  for (std::size_t i = 0; i < corners.size(); i += 3) {  // front faces turn clockwise
    const Vector3 a = mesh.vertices[corners[i]], b = mesh.vertices[corners[i + 1]],
                  c = mesh.vertices[corners[i + 2]];
    // Triangle and stored normal must agree on which side is out; a triangle turned over gives a
    // negative value, and one without area gives 0.
    EXPECT_GT(Vector3::Dot(Vector3::Cross(b - a, c - a), mesh.normals[corners[i]]), 0) << i;
  }
}

/// Nor where it climbs a little on its way.
TEST(CurveChain, TurnsNothingOverWhereItBendsLevel) {
  World world;
  const auto curve = world.Create<CurveChain>();
  curve->startTangentLength = curve->endTangentLength = 2;
  // Level, almost level and clearly climbing, as a slight slope must not choose another way up
  // than none.
  for (const float height : {0.f, 0.01f, 0.5f})
    for (const float bend : {90, 135, 180}) {
      curve->SetTarget({3, height, 4}, Quaternion::Euler({0, -bend, 0}));
      world.Step();
      for (std::size_t i = 1; i < curve->points.size(); ++i) {
        const Vector3 ahead = curve->points[i] - curve->points[i - 1];
        EXPECT_LT(Vector3::Angle(curve->rotations[i] * Vector3::Right, ahead), 20)
            << bend << ' ' << height;
        // Up may lean by about 18 degrees, whose cosine is 0.95.
        EXPECT_GT((curve->rotations[i] * Vector3::Up).y, 0.95f) << bend << ' ' << height;
      }
    }
}

TEST(CurveChain, LeapsNowhereAsItHangsAndSwings) {
  World world;
  const auto curve = world.Create<CurveChain>();
  std::vector<Quaternion> before;
  // One degree at a time. At 0 the curve arrives straight down, in line with Up, where Up alone
  // can't tell how it should be rolled.
  for (int angle = -60; angle <= 60; ++angle) {
    const Vector3 way = Quaternion::AngleAxis(angle, Vector3::Right) * Vector3::Down;
    curve->SetTarget(way * 3, Quaternion::FromToRotation(Vector3::Right, way));
    world.Step();
    // Compares nothing in the first round, while `before` is still empty.
    for (std::size_t i = 0; i < before.size(); ++i)
      EXPECT_LT(Quaternion::Angle(before[i], curve->rotations[i]), 5) << angle;
    before = curve->rotations;
  }
}

TEST(TubeMeshChain, IsAsThickWhereverItLeads) {
  World world;
  const auto tube = world.Create<TubeMeshChain>();
  tube->gameObject->AddComponent<MeshRenderer>();
  tube->radius = 0.1f;
  const auto check = [&](Vector3 end) {
    tube->SetTarget(end, Quaternion::Identity);
    tube->MarkDirty();
    world.Step();
    const auto& skin = tube->GetComponent<MeshRenderer>()->sharedMesh()->vertices;
    // Each point has a ring of five vertices, so i / 5 is the point and i - 5 the same corner one
    // ring earlier. Vertex 12 belongs to point 2 and is compared with vertex 7.
    for (std::size_t i = 5; i < tube->points.size() * 5; ++i) {
      const Vector3 way = tube->points[i / 5] - tube->points[i / 5 - 1];
      const Vector3 middle = Vector3::Lerp(tube->points[i / 5], tube->points[i / 5 - 1], 0.5f);
      const Vector3 out = Vector3::Lerp(skin[i], skin[i - 5], 0.5f) - middle;
      // Measures how far the edge between two rings stays from the axis halfway along. Rings
      // twisted against each other pull it inwards: on a straight tube a quarter turn leaves 0.71
      // of the radius, just enough, and half a turn leaves nothing.
      EXPECT_GT(Vector3::ProjectOnPlane(out, way).Magnitude(), 0.7f * tube->radius)
          << end.z << ' ' << i;
    }
  };
  for (const Vector3 end : {Vector3(4, 0, 0), Vector3(0, 0, 4), Vector3(2, -3, 1)}) check(end);
  tube->startTangentLength = tube->endTangentLength = 0;  // straight
  // Straight ends also lead down and backwards, directly against the curve's own Right.
  for (const Vector3 end : {Vector3(0, 0, 4), Vector3(0, -4, 0), Vector3(-4, 0, 0)}) check(end);
}

TEST(SegmentObjectChain, LaysOneThingAtEachPoint) {
  World world;
  const auto chain = world.Create<SegmentObjectChain>();
  chain->segmentPrefab = GameObject::CreatePrefab("Link");
  chain->SetTarget({3, 0, 0}, Quaternion::Identity);
  chain->segmentCount = 2;
  chain->positionOffset = {0, 0.2f, 0};
  chain->segmentScale = {2, 2, 2};
  world.Step();
  // Two segments make four points, and so four children.
  ASSERT_EQ(chain->transform->ChildCount(), 4);
  EXPECT_EQ(chain->transform->GetChild(3)->Position(), Vector3(3, 0.2f, 0));
  chain->segmentCount = 1;
  chain->MarkDirty();
  world.Step();
  // The surplus child has to go when the chain gets shorter.
  EXPECT_EQ(chain->transform->ChildCount(), 3);
}

}  // namespace
}  // namespace halvorn
