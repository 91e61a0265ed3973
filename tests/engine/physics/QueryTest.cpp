/*
 * Asks the physics world what rays, swept shapes and overlap volumes meet, and compares the
 * answers with distances worked out by hand. The Queries fixture builds one row of differently
 * shaped colliders, and the tests rely on its exact places and sizes. Most queries run without
 * stepping the world, so things hang where they were put and changes to transforms or colliders
 * must show in the next query. The last test builds its own world to search the seams of a scaled
 * mesh for gaps.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"

namespace engine {
namespace {

// A layer number, not a mask; it has to be shifted, as in 1 << kProps, to select the layer in a
// query.
constexpr int kProps = 25;

/// Floor with its top at 0, and things on it in a row along x, 4 m apart.
struct Queries : testing::Test {
  World world;
  Ref<Transform> cart;

  template <class T>
  Ref<T> Add(const char* name, Vector3 at, int layer = 0) {
    auto object = world.Create(name, at);
    object->layer = layer;
    return object->AddComponent<T>();
  }

  Queries() {
    // The floor has a layer of its own and is 20 m deep, so a ray at z = 5 misses the row and
    // still finds it.
    Add<BoxCollider>("floor", {0, -0.5f, 0}, 12)->SetSize({100, 1, 20});
    Add<BoxCollider>("box", {0, 0.5f, 0});
    Add<SphereCollider>("ball", {4, 0.5f, 0});
    auto log = Add<CapsuleCollider>("log", {8, 0.5f, 0}, kProps);  // lies along z
    log->SetDirection(CapsuleCollider::Axis::Z);
    auto sheet = Add<MeshCollider>("sheet", {12, 1, 0});  // faces up
    sheet->SetSharedMesh(Mesh::Primitive(PrimitiveType::Quad));
    sheet->transform->SetEulerAngles({90, 0, 0});
    auto wedge = Add<MeshCollider>("wedge", {16, 0, 0});  // half a box, sloping towards -x
    auto* mesh = new Mesh;
    // Vertices 0 to 2 form the triangle at z = -1 and 3 to 5 the same one at z = 1, so the index
    // of a corner's partner is 3 higher.
    for (const float z : {-1.f, 1.f})
      for (const Vector3 corner : {Vector3(-1, 0), Vector3(1, 0), Vector3(1, 2)})
        mesh->vertices.push_back(corner + Vector3(0, 0, z));
    // Eight triangles: one for each end, then two each for the bottom, the upright wall at +x and
    // the slope.
    mesh->SetTriangles({0, 1, 2, 3, 5, 4, 0, 3, 4, 0, 4, 1, 1, 4, 5, 1, 5, 2, 2, 5, 3, 2, 3, 0});
    wedge->SetSharedMesh(mesh);
    // Convex makes the wedge solid, so that overlap queries find it from inside.
    wedge->SetConvex(true);
    auto hill = Add<TerrainCollider>("hill", {19, 0, -1});  // rises by 1 over 2 m along x
    // Three rows of three heights over 2 by 2 m: the ground is at 0 where x is 19, at 0.5 where it
    // is 20 and at 1 where it is 21.
    hill->SetHeights({0, 0.5f, 1, 0, 0.5f, 1, 0, 0.5f, 1}, 3, {2, 1, 2});
    // The zone spans 1.5 to 2.5 above the box, so rays that start at 3 pass through it unless they
    // ask for triggers.
    auto zone = Add<BoxCollider>("zone", {0, 2, 0});
    zone->SetTrigger(true);
    cart = Add<Rigidbody>("cart", {24, 5, 0}, kProps)->transform;
    // The collider sits on a child 1 m below the body, so its underside is at 3.5; hits on it have
    // to lead back to the cart.
    auto wheel = GameObject::Create("wheel", cart);
    wheel->transform->SetLocalPosition({0, -1, 0});
    wheel->AddComponent<SphereCollider>();
  }
};

struct Expected {
  const char* what;
  RaycastHit hit;
  const char* name;  ///< empty: nothing
  float distance = 0;
  Vector3 normal = {};
};

TEST_F(Queries, MeetTheNearestThingInTheirWay) {
  const Vector3 down = Vector3::Down, right = Vector3::Right;
  const float slope = std::sqrt(0.5f);
  const auto ray = [](Vector3 from, Vector3 way, LayerMask mask = Physics::kDefaultRaycastLayers) {
    return Physics::Raycast(from, way, 100, mask);
  };
  // Single casts skip a collider they start inside. The sums follow from the shapes: the ray onto
  // the log is 0.4 past the centre of its round end, so the surface there is 0.3 above that
  // centre, not 0.5. A sphere of radius 0.5 that passes an edge 0.3 off its centre touches it 0.4
  // before its centre arrives. The box turned by 45 degrees leads with a corner, sqrt(0.5) ahead
  // of its middle.
  const Expected all[] = {
      {"box from above", ray({0, 3, 0}, down), "box", 2, Vector3::Up},
      {"box from a side", ray({-3, 0.5f, 0}, right), "box", 2.5f, Vector3::Left},
      {"inside the box: on to the floor", ray({0, 0.5f, 0}, down), "floor", 0.5f, Vector3::Up},
      {"ball", ray({4, 3, 0}, down), "ball", 2, Vector3::Up},
      {"past the ball", ray({4.51f, 3, 0}, down), "floor", 3, Vector3::Up},
      {"log", ray({8, 3, 0.9f}, down), "log", 2 + 0.5f - 0.3f, {0, 0.6f, 0.8f}},
      {"front of a sheet", ray({12, 3, 0}, down), "sheet", 2, Vector3::Up},
      {"back of a sheet", ray({12.1f, 0.5f, 0}, Vector3::Up), ""},
      {"wedge", ray({16, 3, 0}, down), "wedge", 2, {-slope, slope, 0}},
      {"inside the wedge", ray({16.5f, 0.5f, 0}, right), "hill", 3.5f, Vector3(-1, 2).Normalized()},
      {"hill", ray({20, 3, 0}, down), "hill", 2.5f, Vector3(-1, 2).Normalized()},
      {"part of a body", ray({24, 3, 0}, Vector3::Up), "wheel", 0.5f, down},
      {"other layers only", ray({8, 3, 0}, down, ~(1 << kProps)), "floor", 3, Vector3::Up},
      {"no layer", ray({0, 3, 0}, down, 0), ""},
      {"too short", Physics::Raycast({0, 3, 0}, down, 1.9f), ""},
      {"line", Physics::Linecast({0, 3, 0}, {0, 0, 0}), "box", 2, Vector3::Up},
      {"with triggers", Physics::Raycast({0, 5, 0}, down, 9, ~0, Triggers::Include), "zone", 2.5f,
       Vector3::Up},
      {"sphere", Physics::SphereCast({0, 3, 0}, 0.5f, down), "box", 1.5f, Vector3::Up},
      {"sphere on an edge: the face behind it", Physics::SphereCast({0.8f, 3, 0}, 0.5f, down),
       "box", 2 - 0.4f, Vector3::Up},
      {"sphere against an edge", Physics::SphereCast({-3, 1.3f, 0}, 0.5f, right), "box",
       2.5f - 0.4f, Vector3::Left},
      {"sphere that starts in the box", Physics::SphereCast({0, 1.2f, 0}, 0.5f, down), "floor",
       0.7f, Vector3::Up},
      {"lying capsule", Physics::CapsuleCast({-1, 3, 0}, {1, 3, 0}, 0.5f, down), "box", 1.5f,
       Vector3::Up},
      {"box", Physics::BoxCast({0.9f, 3, 0}, {0.5f, 0.5f, 0.5f}, down), "box", 1.5f, Vector3::Up},
      {"box on a ball", Physics::BoxCast({4, 3, 0}, {1, 0.5f, 1}, down), "ball", 1.5f, Vector3::Up},
      {"turned box",
       Physics::BoxCast({-3, 0.5f, 0}, {0.5f, 0.1f, 0.5f}, right, Quaternion::Euler(0, 45, 0)),
       "box", 2.5f - slope, Vector3::Left},
      {"box on the wedge",
       Physics::BoxCast({16, 4, 0}, {0.5f, 0.5f, 0.5f}, down),
       "wedge",
       2,
       {-slope, slope, 0}}};

  for (const auto& [what, hit, name, distance, normal] : all) {
    SCOPED_TRACE(what);
    ASSERT_EQ(hit ? hit.collider->Name() : "", name);
    // Where nothing is expected there is no distance or normal to compare.
    if (!hit) continue;
    EXPECT_NEAR(hit.distance, distance, 1e-3f);
    EXPECT_LT(Vector3::Distance(hit.normal, normal), 5e-3f);
  }
  const RaycastHit wheel = ray({24, 3, 0}, Vector3::Up);
  // The hit's collider belongs to the wheel, but its transform is that of the body which carries
  // it.
  EXPECT_EQ(wheel.transform, cart);
  EXPECT_EQ(wheel.rigidbody->transform, cart.Get());
}

TEST_F(Queries, MeetAHullAsItIsStretched) {
  const auto slope = [] { return Physics::Raycast({16, 3, 0}, Vector3::Down); };
  const auto wedge = slope().transform;
  const Vector3 up = Vector3(1, 2).Normalized();
  // Mirrors the wedge and halves its height: it now rises from x = 17 to 1 m at x = 15. Below the
  // ray the surface is at 0.5, hence a distance of 2.5.
  wedge->SetLocalScale({-1, 0.5f, 1});
  EXPECT_NEAR(slope().distance, 2.5f, 1e-3f);
  EXPECT_NEAR(Vector3::Distance(slope().normal, up), 0, 1e-3f);

  const auto crate = Add<BoxCollider>("crate", {16, 1.2f, 0});
  crate->SetSize({0.5f, 0.5f, 0.5f});
  crate->gameObject->AddComponent<Rigidbody>();
  world.Run(0.5f);  // it slides down
  // Measures the height of the crate's centre above the sloping plane, which passes through (17,
  // 0, 0). Half its edge, 0.25, means that it lies flat on the slope, wherever it has slid to.
  EXPECT_NEAR(Vector3::Dot(crate->transform->Position() - Vector3(17, 0, 0), up), 0.25f, 0.05f);
}

std::string Names(const std::vector<Ref<Collider>>& colliders) {
  std::string names;
  for (const auto& collider : colliders) names += collider->Name() + " ";
  return names;
}

TEST_F(Queries, FindAllThingsInOrder) {
  std::string names;
  // The ray ends at x = 9, beyond the log and short of the sheet.
  for (const RaycastHit& hit : Physics::RaycastAll({-5, 0.5f, 0}, Vector3::Right, 14))
    names += hit.collider->Name() + " ";
  EXPECT_EQ(names, "box ball log ");

  names.clear();
  // Unlike the single cast, this one also reports what the sphere touches at the start, with
  // distance 0.
  for (const RaycastHit& hit : Physics::SphereCastAll({4, 0.6f, 0}, 0.3f, Vector3::Left, 10))
    names += hit.collider->Name() + (hit.distance == 0 ? "(inside) " : " ");
  EXPECT_EQ(names, "ball(inside) box ");

  // The box and the ball both begin 1.5 m from this centre, so radius 1.6 reaches them and 1.4
  // leaves just the floor.
  EXPECT_EQ(Names(Physics::OverlapSphere({2, 0.5f, 0}, 1.6f)), "floor box ball ");
  EXPECT_EQ(Names(Physics::OverlapSphere({2, 0.5f, 0}, 1.4f)), "floor ");
  EXPECT_EQ(Names(Physics::OverlapSphere({16.5f, 0.5f, 0}, 0.1f)), "wedge ");
  // The second vector holds half sizes: the volume spans 0.7 to 1.3 in height, which takes in the
  // tops of the ball and the log but not the floor.
  EXPECT_EQ(Names(Physics::OverlapBox({6, 1, 0}, {2, 0.3f, 1})), "ball log ");
  EXPECT_EQ(Names(Physics::OverlapCapsule({0, 2, 0}, {0, 9, 0}, 0.1f, ~0, Triggers::Include)),
            "zone ");
  EXPECT_TRUE(Physics::CheckSphere({0, 1.4f, 0}, 0.5f));
  // The sphere ends at 1.1, above the box. It does reach into the zone, but triggers do not count
  // by default.
  EXPECT_FALSE(Physics::CheckSphere({0, 1.6f, 0}, 0.5f));
  EXPECT_FALSE(Physics::CheckSphere({0, 1, 0}, 0.5f, 1 << 3));
}

TEST_F(Queries, SeeAtOnceWhatWasMovedMadeOrSwitched) {
  // Names the first thing under (0, 9, 5) and its distance in tenths of a metre, rounded, so that
  // "box 80" means 8.0 m. Something must lie below, since a miss has no collider to name.
  const auto below = [] {
    const RaycastHit hit = Physics::Raycast({0, 9, 5}, Vector3::Down);
    return hit.collider->Name() + " " + std::to_string(int(hit.distance * 10 + 0.5f));
  };
  EXPECT_EQ(below(), "floor 90");
  GameObject::Find("box")->transform->SetPosition({0, 0.5f, 5});
  EXPECT_EQ(below(), "box 80");
  // The wheel's centre comes to 3 and its top to 3.5, which is 5.5 m below the start of the ray.
  cart->SetPosition({0, 4, 5});  // its wheel comes along
  EXPECT_EQ(below(), "wheel 55");
  GameObject::Find("wheel")->transform->SetLocalPosition({0, 2, 0});
  EXPECT_EQ(below(), "wheel 25");
  GameObject::Find("wheel")->transform->SetLocalPosition({0, 3, 0});
  EXPECT_EQ(below(), "wheel 15");
  GameObject::Find("wheel")->transform->SetLocalPosition({0, 2, 0});
  // Doubling the scale doubles the radius to 1: the centre stays at 6, the top is at 7 and the
  // distance 2.
  GameObject::Find("wheel")->transform->SetLocalScale({2, 2, 2});
  EXPECT_EQ(below(), "wheel 20");
  GameObject::Find("wheel")->GetComponent<Collider>()->SetEnabled(false);
  EXPECT_EQ(below(), "box 80");
  GameObject::Find("box")->GetComponent<BoxCollider>()->SetSize({1, 3, 1});
  EXPECT_EQ(below(), "box 70");
  GameObject::Find("box")->SetActive(false);
  EXPECT_EQ(below(), "floor 90");
}

TEST_F(Queries, MeasureSingleColliders) {
  const auto collider = [](const char* name) {
    return GameObject::Find(name)->GetComponent<Collider>();
  };
  EXPECT_EQ(collider("box")->ClosestPoint({2, 0.2f, 0}), Vector3(0.5f, 0.2f, 0));
  // A point inside the collider is its own closest point.
  EXPECT_EQ(collider("box")->ClosestPoint({0.1f, 0.2f, 0}), Vector3(0.1f, 0.2f, 0));
  EXPECT_EQ(collider("ball")->ClosestPoint({6, 0.5f, 0}), Vector3(4.5f, 0.5f, 0));
  // The bounds must be right even for a disabled collider.
  collider("log")->SetEnabled(false);
  EXPECT_EQ(collider("log")->WorldBounds(), Bounds({8, 0.5f, 0}, {1, 1, 2}));

  // Gives the shift that frees a, placed at the given point, from b at the origin. Poses are
  // passed in, so the places in the fixture do not matter. Boxes 0.9 apart along x overlap by 0.1
  // there and by 0.8 in height, and the shortest way out wins.
  const auto out = [&](const char* a, Vector3 at, const char* b) {
    const Penetration way = Physics::ComputePenetration(*collider(a), at, Quaternion::Identity,
                                                        *collider(b), {}, Quaternion::Identity);
    return way.direction * way.distance;
  };
  EXPECT_LT(Vector3::Distance(out("box", {0.9f, 0.2f, 0}, "box"), {0.1f, 0, 0}), 1e-4f);
  EXPECT_LT(Vector3::Distance(out("ball", {0, 0.9f, 0}, "box"), {0, 0.1f, 0}), 1e-4f);
  EXPECT_LT(Vector3::Distance(out("box", {0, 0.9f, 0}, "ball"), {0, 0.1f, 0}), 1e-4f);
  EXPECT_EQ(out("box", {1.1f, 0, 0}, "box"), Vector3::Zero);
}

TEST(Rays, NeverSlipBetweenTheTrianglesOfAFloor) {
  World world;
  const auto floor = world.Create<MeshCollider>();
  floor->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  floor->transform->SetLocalScale({127.8f, 11.9f, 127.8f});
  for (float yaw = 0; yaw < 360; yaw += 15)
    for (const Vector3 place : {Vector3(64, 6.05f, 224), Vector3(96, 38.05f, 160)}) {
      floor->transform->SetPositionAndRotation(place, Quaternion::Euler(0, yaw, 0));
      for (float along = -60; along <= 60; ++along)
        for (const float side : {-1.f, 1.f}) {  // its top is cut along one of its diagonals
          // The point lies at half the height of the scaled cube. Starting 7 m higher leaves about
          // 1 m to its top at 5.95, within the ray's length of 2.
          const Vector3 above =
              floor->transform->TransformPoint(Vector3(along, 0, along * side) / 127.8f);
          EXPECT_TRUE(Physics::Raycast(above + Vector3::Up * 7, Vector3::Down, 2))
              << yaw << " degrees, " << along << " " << side;
        }
    }
}

}  // namespace
}  // namespace engine
