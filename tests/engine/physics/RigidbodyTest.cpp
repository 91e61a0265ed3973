/*
 * Drives rigid bodies through a small physics world and checks where they end up, how fast they
 * move and what is logged. The fixture owns a World; its helpers make a box collider, put a
 * Rigidbody on its object and, where a test wants plain numbers, take away gravity and angular
 * drag. Tests then set speeds or forces and advance time, by Step in fixed steps of 0.02 seconds
 * or by World::Run in seconds. Many expected values are worked out from that step length, so
 * another fixedDeltaTime would break them.
 */
#include "engine/physics/Rigidbody.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

struct Bodies : testing::Test {
  World world;

  Ref<BoxCollider> Box(Vector3 at, Vector3 size = Vector3::One) {
    auto box = world.Create<BoxCollider>(at);
    box->SetSize(size);
    return box;
  }
  Ref<Rigidbody> Body(Vector3 at, Vector3 size = Vector3::One) {
    return Box(at, size)->gameObject->AddComponent<Rigidbody>();
  }
  // Without gravity and angular drag a speed changes only by what the test does, so results can be
  // compared with hand-made sums.
  Ref<Rigidbody> Floating(Vector3 at = {}) {
    auto body = Body(at);
    body->useGravity = false;
    body->angularDrag = 0;
    return body;
  }
  void Step(int steps = 1) {
    for (int i = 0; i < steps; ++i) world.Step(Time::fixedDeltaTime);
  }
};

TEST_F(Bodies, TakeForcesByTheirModes) {
  // With a mass of 4, a push of 10 and a step of 0.02 s, Force gives 10 / 4 * 0.02 = 0.05,
  // Acceleration 10 * 0.02 = 0.2, Impulse 10 / 4 = 2.5 and VelocityChange the full 10.
  const struct {
    ForceMode mode;
    float speed;
  } all[] = {{ForceMode::Force, 0.05f},
             {ForceMode::Acceleration, 0.2f},
             {ForceMode::Impulse, 2.5f},
             {ForceMode::VelocityChange, 10}};
  for (const auto& [mode, speed] : all) {
    auto body = Floating();
    body->SetMass(4);
    body->AddForce({10, 0, 0}, mode);
    Step();
    EXPECT_NEAR(body->Velocity().x, speed, 1e-4f);
    // The place has already moved by the new speed, so a step must change speed first and position
    // after it.
    EXPECT_NEAR(body->Position().x, speed * 0.02f, 1e-4f);
    Step();
    EXPECT_NEAR(body->Velocity().x, speed, 1e-4f) << "a force lasts one step";
    // The next round puts its body at the same spot, where the two would push each other.
    Object::DestroyImmediate(body->gameObject);
  }
}

TEST_F(Bodies, LoseSpeedByDragAndKeepFrozenAxes) {
  auto body = Floating();
  body->drag = 5;
  body->SetVelocity({1, 0, 0});
  Step(2);
  // A step of 0.02 s at drag 5 leaves 1 - 5 * 0.02 = 0.9 of the speed, and two steps leave 0.81.
  EXPECT_NEAR(body->Velocity().x, 0.81f, 1e-4f);

  auto frozen = Floating({0, 5, 0});
  frozen->SetConstraints(Rigidbody::kFreezePositionX | Rigidbody::kFreezeRotation);
  frozen->SetVelocity({1, 2, 0});
  // The impulse makes (1, 2, 0) into (6, 7, 5), of which the frozen x is dropped. It also acts
  // beside the centre at (0, 5, 0), so without kFreezeRotation the body would turn.
  frozen->AddForceAtPosition({5, 5, 5}, {1, 6, 0}, ForceMode::Impulse);
  Step();
  EXPECT_EQ(frozen->Velocity(), Vector3(0, 7, 5));
  EXPECT_EQ(frozen->AngularVelocity(), Vector3::Zero);
}

TEST_F(Bodies, PushedBesideTheirCentreTurn) {
  auto body = Floating();
  body->AddForceAtPosition({0, 0, 1}, {0.5f, 0, 0}, ForceMode::Impulse);
  Step();
  EXPECT_NEAR(body->Velocity().z, 1, 1e-4f);
  // The impulse turns by (0.5, 0, 0) x (0, 0, 1) = (0, -0.5, 0), and dividing by an inertia of 1/6
  // gives -3.
  EXPECT_NEAR(body->AngularVelocity().y, -3, 1e-3f);  // a cube's inertia is a sixth
  // Half a metre to the right, turning at -3 adds 1.5 to the centre's speed of 1. The tolerance is
  // wider as the body has turned a little by then.
  EXPECT_NEAR(body->GetPointVelocity(body->Position() + body->transform->Right() * 0.5f).z, 2.5f,
              0.01f);
}

/// A collider that nothing may touch is there for queries alone.
TEST_F(Bodies, WeighOnlyWhereTheyAreTouched) {
  constexpr int kUntouched = 9;
  for (int other = 0; other < 32; ++other) Physics::IgnoreLayerCollision(kUntouched, other);
  const auto plain = Floating(), other = Floating({0, 9, 0});
  const auto sign = Box({2, 9, 0}, {3, 1, 1});
  sign->gameObject->layer = kUntouched;
  // Keeping its place in the world, the sign reaches from x 0.5 to 3.5 beside its parent. If it
  // had weight, it would pull the centre of mass to the right and make the body harder to turn.
  sign->transform->SetParent(other->transform, true);
  EXPECT_EQ(other->WorldCenterOfMass(), Vector3(0, 9, 0));
  for (const auto& body : {plain, other}) body->AddTorque({0, 1, 0});
  Step();
  EXPECT_NEAR(plain->AngularVelocity().y, other->AngularVelocity().y, 1e-4f);
  // Keeps the comparison above from passing when neither body turns.
  EXPECT_GT(plain->AngularVelocity().y, 0.01f);
}

TEST_F(Bodies, FeelAPartAsSoonAsItMayBeTouched) {
  constexpr int kUntouched = 9;
  for (int other = 0; other < 32; ++other) Physics::IgnoreLayerCollision(kUntouched, other);
  const auto whole = Floating(), ball = Floating();
  const auto part = Box({3, 0, 0}, {3, 1, 1});
  part->transform->SetParent(whole->transform, true);
  // The untouched layer comes first, so that the body still rests when the same part becomes solid
  // in the second round. No collider is made anew in between; the change of layer alone must do.
  for (const int layer : {kUntouched, 0}) {
    part->gameObject->layer = layer;
    whole->SetPosition({0, 5, 0});
    // The ray has to find the part on both layers and name the body above it, since ignoring
    // collisions doesn't hide a collider from queries.
    EXPECT_EQ(Physics::Raycast({3, 5, -9}, Vector3::Forward, 20).rigidbody, whole);
    ball->SetPosition({3, 5, -3});
    ball->SetVelocity({0, 0, 5});
    // In one second the ball would go 5 m, while the part's face is 2 m away from its own. It
    // either strikes the part or flies through it.
    Step(50);
    EXPECT_EQ(whole->Velocity().z > 0.5f, layer == 0);
  }
}

/// It sank into the floor with that part, until something else that moves came by.
TEST_F(Bodies, LieOnAPartThatMayBeTouchedByNow) {
  constexpr int kUntouched = 9;
  for (int other = 0; other < 32; ++other) Physics::IgnoreLayerCollision(kUntouched, other);
  Box({0, -1, 0}, {50, 2, 50});
  const auto whole = Floating();
  whole->SetPosition({0, 5, 0});
  // The part hangs 2 m below its body and so meets the floor first. It should come to rest at 0.5;
  // if it were still passed through, the body itself would lie at 0.5 and the part at -1.5.
  const auto part = Box({0, 3, 0}, {1, 1, 1});
  part->transform->SetParent(whole->transform, true);
  part->gameObject->layer = kUntouched;
  // One step has to pass with the part untouched, so that the change of layer comes to a body
  // already simulated.
  Step(1);
  part->gameObject->layer = 0;
  whole->useGravity = true;
  Step(150);
  EXPECT_GT(part->transform->Position().y, 0.4f);
}

TEST_F(Bodies, AreBlownAwayLessWithDistance) {
  auto near = Floating({2, 0, 0}), far = Floating({5, 0, 0}), out = Floating({12, 0, 0});
  for (const auto& body : {near, far, out})
    body->AddExplosionForce(10, {0, 0, 0}, 10, 0, ForceMode::Impulse);
  Step();
  // Distance counts from the nearest point of the box, not its centre: 1.5 m of a radius of 10
  // leave 10 * (1 - 0.15) = 8.5, and 4.5 m leave 5.5. The nearest point of the third is 11.5 m
  // away, out of reach.
  EXPECT_NEAR(near->Velocity().x, 8.5f, 0.1f);
  EXPECT_NEAR(far->Velocity().x, 5.5f, 0.1f);
  EXPECT_EQ(out->Velocity(), Vector3::Zero);
}

TEST_F(Bodies, RideOnKinematicOnes) {
  auto platform = Body({0, -0.5f, 0}, {6, 1, 6});
  platform->SetKinematic(true);
  auto rider = Body({0, 0.5f, 0});
  auto atEdge = Body({-2, 0.5f, 2});
  Step(50);
  for (int i = 0; i < 100; ++i) {
    // A hundred steps of (0.02, 0.01, 0) add up to (2, 1, 0). The riders are moved by contact and
    // friction alone.
    platform->MovePosition(platform->Position() + Vector3(0.02f, 0.01f, 0));
    Step();
  }
  EXPECT_EQ(platform->Position(), Vector3(2, 0.5f, 0));
  EXPECT_NEAR(rider->Position().x, 2, 0.1f);
  EXPECT_NEAR(rider->Position().y, 1.5f, 0.02f);
  EXPECT_NEAR(atEdge->Position().y, 1.5f, 0.02f);
}

TEST_F(Bodies, LieOnLiftsThatMoveFast) {
  auto lift = Body({0, -0.5f, 0}, {6, 1, 6});
  lift->SetKinematic(true);
  auto crate = Body({0, 0.5f, 0});
  Step(50);
  for (const float speed : {8.f, -8.f}) {  // metres a second
    for (int i = 0; i < 200; ++i) {
      // Speed rises over 80 steps, holds, and falls again to nothing at i = 199; at i = 40 the
      // share is 0.5, so 4 m/s. That is 8 m/s in 1.6 s, or 5 m/s², less than gravity, so a crate
      // can follow the lift down without leaving it.
      const float share = std::min({i / 80.f, (199 - i) / 80.f, 1.f});
      lift->MovePosition(lift->Position() + Vector3::Up * (speed * share * Time::fixedDeltaTime));
      Step();
      EXPECT_NEAR(crate->Position().y - lift->Position().y, 1, 0.03f) << speed << " at " << i;
    }
  }
}

TEST_F(Bodies, SlideOnlyDownSteepSlopes) {
  const struct {
    float slope;  // degrees
    bool slides;
  } all[] = {{20, false}, {28, false}, {34, true}};
  for (const auto& [slope, slides] : all) {
    const Quaternion turn = Quaternion::Euler(slope, 0, 0);
    // Centre and body are turned along with the slope, so that the ground's upper face goes
    // through the origin and the body starts lying flat on it.
    auto ground = Box(turn * Vector3(0, -0.5f, 0), {9, 1, 90});
    ground->transform->SetRotation(turn);
    auto body = Body(turn * Vector3(0, 0.25f, 0), {1, 0.5f, 1});
    body->transform->SetRotation(turn);
    Step(100);
    const float way = Vector3::Distance(body->Position(), turn * Vector3(0, 0.25f, 0));
    // The numbers fit a friction of 0.6, which holds up to about 31 degrees. At 34 degrees some
    // 0.6 m/s² are left over, which makes 1.2 m in the 2 s of this test.
    EXPECT_NEAR(way, slides ? 1.2f : 0, slides ? 0.4f : 0.02f) << slope;
    Object::DestroyImmediate(ground->gameObject);
    Object::DestroyImmediate(body->gameObject);
  }
}

TEST_F(Bodies, BelowOthersGoTheirOwnWay) {
  auto parent = Floating(), child = Floating({0, 3, 0});
  auto held = Floating({0, -3, 0});
  held->SetKinematic(true);
  child->transform->SetParent(parent->transform);
  held->transform->SetParent(parent->transform);
  Step(200);  // all asleep
  // Only the parent is woken. Its dynamic child must stay where it is even though the transforms
  // are linked, while the kinematic one goes along.
  parent->SetVelocity({1, 0, 0});
  Step(50);
  EXPECT_NEAR(parent->Position().x, 1, 1e-3f);
  EXPECT_EQ(child->Position(), Vector3(0, 3, 0));
  EXPECT_NEAR(held->Position().x, 1, 1e-3f) << "what is kinematic follows its parent";
  parent->transform->SetPosition({0, 10, 0});
  // Setting the transform from outside the simulation carries the child by the same 10 m, from 3
  // to 13.
  EXPECT_NEAR(child->Position().y, 13, 1e-3f) << "a script moves all";
}

TEST_F(Bodies, SleepUntilTheirGroundIsTakenAway) {
  auto floor = Box({0, -0.5f, 0}, {9, 1, 9});
  auto body = Body({0, 0.5f, 0}), above = Body({0, 1.5f, 0});
  world.Run(4);
  EXPECT_TRUE(body->IsSleeping());
  // Nothing touches the sleeping bodies here, so losing their support has to wake them, the upper
  // one through the lower.
  floor->gameObject->SetActive(false);
  world.Run(0.5f);
  EXPECT_LT(body->Position().y, -0.2f);
  EXPECT_LT(above->Position().y, 0.8f);
}

TEST_F(Bodies, FallWhenTheBodyBelowThemGoes) {
  Box({0, -0.5f, 0}, {9, 1, 9});
  auto lowest = Body({0, 0.5f, 0}), middle = Body({0, 1.5f, 0}), top = Body({0, 2.5f, 0});
  world.Run(4);
  EXPECT_TRUE(top->IsSleeping());
  Object::Destroy(Ref<Object>(lowest->gameObject));
  world.Run(4);
  EXPECT_NEAR(middle->Position().y, 0.5f, 0.02f);
  EXPECT_NEAR(top->Position().y, 1.5f, 0.02f);
  // The cube is set aside, still on the floor, so this time the support goes by a move and not by
  // being destroyed.
  middle->SetPosition({3, 0.5f, 0});
  world.Run(1);
  EXPECT_NEAR(top->Position().y, 0.5f, 0.02f);
}

/// By the next step it is out of reach of what lies on it.
TEST_F(Bodies, FallWhenTheBodyBelowThemIsShotAway) {
  Box({0, -0.5f, 0}, {9, 1, 9});
  auto below = Body({0, 0.5f, 0}), above = Body({0, 1.5f, 0});
  world.Run(4);
  // At 150 m/s it goes 3 m in a step, three times its own width.
  below->SetVelocity({150, 0, 0});
  world.Run(1);
  EXPECT_NEAR(above->Position().y, 0.5f, 0.02f);
}

TEST_F(Bodies, FallAfterGroundThatSinks) {
  // From 0.01 m a step up to 1.2 m, which is more than the ground's thickness. The slower ones
  // keep the body close to the ground, the faster ones leave it to fall behind.
  for (const float speed : {0.5f, 4.5f, 12.f, 60.f}) {
    const auto ground = Box({0, -0.5f, 0}, {9, 1, 9});
    const auto body = Body({0, 0.5f, 0});
    world.Run(4);
    EXPECT_TRUE(body->IsSleeping());
    while (ground->transform->Position().y > -3.5f) {
      ground->transform->Translate({0, -speed * Time::fixedDeltaTime, 0});
      Step();
    }
    world.Run(2);
    EXPECT_NEAR(body->Position().y - ground->transform->Position().y, 1, 0.02f) << speed << " m/s";
    Object::DestroyImmediate(ground->gameObject);
    Object::DestroyImmediate(body->gameObject);
  }
}

TEST_F(Bodies, ContinuousOnesDontFlyThroughWalls) {
  Box({10, 0, 0}, {0.05f, 9, 9});
  auto slow = Floating({0, 3, 0}), fast = Floating({0, -3, 0});
  auto part = world.Create<SphereCollider>({0, -2, 0});  // makes a compound of it
  part->transform->SetParent(fast->transform);
  fast->continuous = true;
  // Both have the same speed, 4 m a step; only the continuous flag differs. The first goes from 8
  // to 12 without ever overlapping the thin wall at 10.
  for (const auto& body : {slow, fast}) body->SetVelocity({200, 0, 0});
  Step(20);
  EXPECT_GT(slow->Position().x, 20);
  EXPECT_LT(fast->Position().x, 9.6f);
}

/// However near it they were a step before. Of two faces in one mesh the lower may hold them, too.
TEST_F(Bodies, ContinuousBallsLandOnTheUpperOfTwoFloors) {
  auto* mesh = new Mesh;
  for (const float y : {0.f, -0.35f})
    for (const float x : {-30.f, 30.f})
      mesh->vertices.insert(mesh->vertices.end(), {Vector3(x, y, -5), Vector3(x, y, 5)});
  // Vertices 0 to 3 are the upper floor and 4 to 7 the lower, with two triangles each.
  mesh->subMeshes = {{.indices = {0, 1, 2, 1, 3, 2, 4, 5, 6, 5, 7, 6}}};
  mesh->Changed();
  world.Create<MeshCollider>()->SetSharedMesh(mesh);
  std::vector<Ref<SphereCollider>> balls;
  for (int i = 0; i < 20; ++i) {
    // The balls start with their lowest points 0.4 to 0.419 m above the floor and fall 0.4 m in
    // the first step, so they end it just at the surface or a hair above it. On the lower floor
    // they would rest at 0.45 instead of 0.8.
    balls.push_back(world.Create<SphereCollider>({i * 2.f - 20, 1.2f + i * 0.001f, 0}));
    balls.back()->SetRadius(0.8f);
    const auto body = balls.back()->gameObject->AddComponent<Rigidbody>();
    body->continuous = true;
    body->SetVelocity({0, -20, 0});
  }
  Step(50);
  for (const auto& ball : balls) EXPECT_NEAR(ball->transform->Position().y, 0.8f, 0.02f);
}

/// Thrown down by somebody who rides up.
TEST_F(Bodies, ContinuousOnesStayOnLifts) {
  const auto plate = world.Create<MeshCollider>();
  plate->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  plate->transform->SetLocalScale({6, 0.3f, 6});
  const auto lift = plate->gameObject->AddComponent<Rigidbody>();
  lift->SetKinematic(true);
  std::vector<Ref<Rigidbody>> thrown;
  for (const float x : {-2.f, 0.f, 2.f}) {
    // Plate and boxes close in by 0.2 + 0.24 = 0.44 m a step, more than the plate's thickness of
    // 0.3. Different heights make them meet at different moments within a step.
    thrown.push_back(Body({x, 1.5f + x / 10, 0}, {0.6f, 0.34f, 0.6f}));
    thrown.back()->continuous = true;
    thrown.back()->SetVelocity({0, -12, 0});
  }
  for (int i = 0; i < 100; ++i) {
    lift->MovePosition(lift->Position() + Vector3::Up * (10 * Time::fixedDeltaTime));
    Step();
  }
  for (const auto& body : thrown)
    EXPECT_NEAR(body->Position().y - lift->Position().y, 0.32f, 0.03f);
}

/// Something pressed to the floor, as heavy machines are.
TEST_F(Bodies, ContinuousOnesRollOverLowRims) {
  Box({0, -0.5f, 0}, {60, 1, 10});
  const auto rim = world.Create<MeshCollider>({3, 0, 0});
  rim->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  // The rim's middle lies on the floor, so 0.02 m of it stand out.
  rim->transform->SetLocalScale({1, 0.04f, 10});
  const auto ball = world.Create<SphereCollider>({0, 2, 0});
  ball->SetRadius(2);
  const auto body = ball->gameObject->AddComponent<Rigidbody>();
  body->continuous = true;
  for (int i = 0; i < 50; ++i) {
    body->SetVelocity({20, -5, 0});
    Step();
  }
  EXPECT_GT(body->Position().x, 15);
}

TEST_F(Bodies, DontStumbleOverTheSeamsOfAMesh) {
  auto* mesh = new Mesh;
  for (int i = 0; i < 40; ++i) {
    const std::uint32_t a = 2 * i;
    mesh->vertices.insert(mesh->vertices.end(), {Vector3(i, 0, -3), Vector3(i, 0, 3)});
    // The first pair of vertices has none before it to join, so it just makes room for the
    // indices. Later pairs add two triangles: for i = 1 these are 0, 1, 2 and 1, 3, 2.
    if (i == 0)
      mesh->subMeshes.resize(1);
    else
      mesh->subMeshes[0].indices.insert(mesh->subMeshes[0].indices.end(),
                                        {a - 2, a - 1, a, a - 1, a + 1, a});
  }
  mesh->Changed();
  world.Create<MeshCollider>()->SetSharedMesh(mesh);
  auto body = Body({2, 0.5f, 0.3f});
  body->SetVelocity({8, 0, 0});
  std::vector<Ref<Rigidbody>> thrown;
  for (const float z : {-2.5f, -2.f, -1.5f, 1.5f, 2.f, 2.5f}) {
    const auto ball = world.Create<SphereCollider>({2, 1 + z / 10, z});
    ball->SetRadius(0.12f);
    thrown.push_back(ball->gameObject->AddComponent<Rigidbody>());
    thrown.back()->SetVelocity({20, 0, 0});
  }
  for (int i = 0; i < 50; ++i) {
    Step();
    // On a flat strip nothing should push upwards; a bump here means that an inner edge was taken
    // for an obstacle.
    ASSERT_LT(std::fabs(body->Velocity().y), 0.3f);
    for (const auto& ball : thrown) ASSERT_LT(ball->Velocity().y, 1);
  }
  EXPECT_GT(body->Position().x, 6.5f);
}

TEST_F(Bodies, RestOnLargeFloorsHoweverSmallTheyAre) {
  const auto floor = world.Create<MeshCollider>({0, -0.5f, 0});
  floor->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  floor->transform->SetLocalScale({100, 1, 100});
  std::vector<Ref<Rigidbody>> boxes;
  for (const float x : {-7.f, 5.f, 10.f, 14.f, 14.3f, 20.f})
    for (const float thrown : {0.f, -5.f, -8.f}) {
      // The speed also shifts z, to 28, 23 and 20, so that the three boxes of one x don't start
      // inside each other.
      boxes.push_back(Body({x, 1.15f, 28 + thrown}, Vector3::One * 0.3f));
      boxes.back()->SetVelocity({0, thrown, 0});
    }
  world.Run(1.5f);
  for (const auto& box : boxes) EXPECT_NEAR(box->Position().y, 0.15f, 0.01f);
}

TEST_F(Bodies, RefuseWhatIsNoNumber) {
  auto body = Floating({1, 2, 3});
  Step();
  const float nan = std::nanf(""), infinite = Mathf::kInfinity;
  LogCapture log;
  body->AddForce({nan, 0, 0});
  body->AddForceAtPosition({0, infinite, 0}, {});
  body->SetVelocity({0, 0, infinite});
  body->MovePosition({nan, nan, nan});
  body->transform->SetPosition({nan, 0, 0});
  Step();
  // One error for each of the five calls, and none may leave a trace in the position.
  EXPECT_EQ(log.Count(LogLevel::Error), 5);
  EXPECT_EQ(body->Position(), Vector3(1, 2, 3));

  log.Clear();
  Box({}, {1, 0, 1});
  Box({})->transform->SetLocalScale({0, 1, 1});
  // Both boxes lie within this sphere, so finding nothing shows that boxes without volume never
  // take part in queries.
  EXPECT_FALSE(Physics::CheckSphere({}, 1));
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
}

TEST_F(Bodies, GoOnAfterASpeedBeyondAllNumbers) {
  Box({0, -0.5f, 0}, {9, 1, 9});
  auto body = Body({0, 0.5f, 0});
  Step(10);
  LogCapture log;
  // Still a finite float, whose limit is about 3.4e38, but its square overflows. The body must be
  // brought back with one message, not one a step.
  body->SetVelocity({0, -3e38f, 0});
  Step(10);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_NEAR(body->Position().y, 0.5f, 0.01f);
  body->SetVelocity({0, 5, 0});
  Step(10);
  EXPECT_GT(body->Position().y, 1);
}

/// Where a tumbling heap ends, bit for bit.
std::vector<Vector3> Heap() {
  World world;
  std::vector<Ref<Transform>> parts;
  auto floor = world.Create<BoxCollider>({0, -0.5f, 0});
  floor->SetSize({50, 1, 50});
  for (int i = 0; i < 60; ++i) {
    auto object = world.Create("part", {i % 3 * 0.4f, 1 + i * 0.7f, i % 5 * 0.3f});
    if (i % 2)
      object->AddComponent<BoxCollider>();
    else
      object->AddComponent<SphereCollider>();
    object->AddComponent<Rigidbody>();
    parts.push_back(object->transform);
  }
  world.Run(4);
  std::vector<Vector3> ends;
  // Copied by value, as the world and its objects are gone when this returns.
  for (const auto& part : parts) ends.push_back(part->Position());
  return ends;
}

TEST(Physics, RepeatsExactly) {
  const std::vector<Vector3> first = Heap();
  std::vector<std::unique_ptr<char[]>> elsewhere;  // other addresses
  // Blocks of 16 to 915 bytes stay allocated during the second run, so its objects get other
  // addresses. An order that hangs on pointers would then show as a different end.
  for (int i = 0; i < 1000; ++i) elsewhere.emplace_back(new char[i * 7 % 900 + 16]);
  const std::vector<Vector3> second = Heap();
  EXPECT_TRUE(std::equal(first.begin(), first.end(), second.begin(), ExactlyEqual()));
}

}  // namespace
}  // namespace engine
