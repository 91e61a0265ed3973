/*
 * Walks a character controller through built scenes by many small moves and compares where it ends
 * with places worked out from geometry. A table of courses, each with a start, a way per move and
 * an end, runs through one test that also checks that it stands still afterwards. Scenes that need
 * more, such as moving platforms, callbacks or bodies that push, have tests of their own. Gravity
 * is a steady push down within the moves themselves. Time::deltaTime is set by hand before the
 * first move, since velocity is the way divided by it.
 */
#include "engine/physics/CharacterController.h"

#include <gtest/gtest.h>

#include <functional>
#include <ostream>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

// kGap is what the controller keeps between itself and what it touches, so expected places contain
// it: on a floor at 0 the feet are at kGap.
constexpr float kRadius = 0.63f, kGap = CharacterController::kSkinWidth;

Ref<BoxCollider> Box(Vector3 at, Vector3 size) {
  auto object = GameObject::Create("Box");
  object->transform->SetPosition(at);
  auto box = object->AddComponent<BoxCollider>();
  box->SetSize(size);
  return box;
}

/// A sheet of triangles, `point` giving its corners.
void Sheet(int columns, int rows, const std::function<Vector3(int, int)>& point) {
  auto* mesh = new Mesh;
  std::vector<std::uint32_t> triangles;
  for (int y = 0; y <= rows; ++y)
    for (int x = 0; x <= columns; ++x) mesh->vertices.push_back(point(x, y));
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < columns; ++x) {
      // Corners are numbered row by row, columns + 1 in each. With 20 columns the square at x = 2,
      // y = 1 has a = 23, b = 24, c = 44 and d = 45, cut in two from a to d.
      const std::uint32_t a = y * (columns + 1) + x, b = a + 1, c = a + columns + 1, d = c + 1;
      triangles.insert(triangles.end(), {a, c, d, a, d, b});
    }
  mesh->SetTriangles(triangles);
  GameObject::Create("Sheet")->AddComponent<MeshCollider>()->SetSharedMesh(mesh);
}

/// A block 6 m wide and 4 m high, as triangles or as their hull.
void MeshBlock(bool isConvex, Vector3 middle = {}) {
  auto block = GameObject::Create("Block");
  block->transform->SetPosition(middle);
  // With the default middle the top lies at 2 and the sides at 3. That decides the shortest way
  // out: from x = 1.5 with feet at 0 it is 2 up, from x = 2.4 it is sideways.
  block->transform->SetLocalScale({6, 4, 6});
  auto collider = block->AddComponent<MeshCollider>();
  collider->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
  collider->SetConvex(isConvex);
}

/// A way through something, walked so many times under a steady push down.
struct Course {
  const char* name;
  std::function<void()> build;
  Vector3 start, way;
  int moves;
  Vector3 end;
  float stepOffset = 0.3f;

  friend std::ostream& operator<<(std::ostream& out, const Course& c) { return out << c.name; }
};

struct Courses : testing::TestWithParam<Course> {};

TEST_P(Courses, EndsWhereItShouldAndStandsStill) {
  const Course& course = GetParam();
  World world;
  // At 0.02 seconds a move, 2 m down in one move is 100 m/s, and twenty times the thickness of the
  // floor, whose top is at 0.
  Time::deltaTime = 0.02f;
  Box({0, -0.05f, 0}, {400, 0.1f, 400});
  if (course.build) course.build();
  auto body = world.Create<CharacterController>(course.start);
  body->radius = kRadius;
  body->height = 1.8f;
  body->center = {0, 0.9f, 0};
  body->stepOffset = course.stepOffset;

  for (int i = 0; i < course.moves; ++i) body->Move(course.way);
  const Vector3 end = body->transform->Position();
  EXPECT_NEAR(end.x, course.end.x, 0.015f);
  EXPECT_NEAR(end.y, course.end.y, 5e-4f);
  EXPECT_NEAR(end.z, course.end.z, 0.015f);

  // The first 200 pushes let it settle. After them the distance is taken from one fixed place, not
  // from the move before, so that slow creeping adds up and shows.
  for (int i = 0; i < 200; ++i) body->Move({0, -course.stepOffset, 0});
  const Vector3 rest = body->transform->Position();
  for (int i = 0; i < 100; ++i) {
    body->Move({0, -course.stepOffset, 0});
    ASSERT_LT(Vector3::Distance(rest, body->transform->Position()), 1e-5f);
  }
}

Course Ramp(const char* name, float degrees, bool up) {
  const float a = degrees * Mathf::kDeg2Rad, rise = std::tan(a);
  // A round end touches a slope beside its lowest point: its middle is kRadius / cos(a) above the
  // slope, its bottom this much. At 40 degrees that is 0.822 - 0.63 = 0.192.
  const float lean = kRadius / std::cos(a) - kRadius;
  const Vector3 top(5, 5 * rise + lean + kGap, 0), left(-3, kGap, 0);
  // With its bottom level with the floor it touches the ramp before the foot at x = 0, where the
  // slope's line is `lean` lower: at 60 degrees 0.63 / 1.73 = 0.36 before it.
  const Vector3 foot(-lean / rise, kGap, 0);  // too steep to climb
  return {name,
          [rise] { Sheet(20, 9, [=](int x, int z) { return Vector3(x, x * rise, z - 5); }); },
          up ? left : top,
          {up ? 0.1f : -0.1f, -0.3f, 0},
          80,
          !up            ? left
          : degrees < 45 ? top
                         : foot};
}

Course Step(const char* name, float height, float offset) {
  // The step begins at x = 0. 60 moves of 0.1 lead from -3 to 3 if it is climbed, and one just as
  // high as the offset still is.
  return {name,
          [=] {
            Box({5, height / 2, 0}, {10, height, 9});
          },
          {-3, kGap, 0},
          {0.1f, -0.3f, 0},
          60,
          height > offset ? Vector3(-kRadius - kGap, kGap, 0) : Vector3(3, height + kGap, 0),
          offset};
}

Course Corner(const char* name, float degrees) {
  // Two walls meet at the origin, each half the angle off the x axis. A circle that touches both
  // has its middle radius / sin(half) from there: without the gap, 0.89 at 90 degrees and 2.43 at
  // 30.
  const float half = degrees / 2 * Mathf::kDeg2Rad;
  return {name,
          [=] {
            for (const float side : {std::tan(half), -std::tan(half)})
              Sheet(20, 4, [=](int x, int y) { return Vector3(-x, y - 1, side * x); });
          },
          {-6, kGap, 0.2f},
          {0.1f, -0.3f, 0},
          200,
          {-(kRadius + kGap) / std::sin(half), kGap, 0}};
}

const auto kFlatSheet = [] {
  Sheet(110, 10, [](int x, int z) { return Vector3(x - 5, 1, z - 5); });
};
// The tangent of 30 degrees; twice it is 1 / cos(30), or 1.155. So kHeadroom, the height of the
// ceiling over the character's middle where it gets stuck, is 1.8 - 0.63 + 0.727, about 1.9, and
// two gaps. Divided by kSlant that is about 3.3 from the low end.
const float kSlant = std::sqrt(1 / 3.f);
const float kHeadroom = 1.8f + 2 * kGap - kRadius + kRadius * 2 * kSlant;
const float kLean = kRadius * (2 * kSlant - 1);  // that a round end keeps off a slope of 30 degrees

INSTANTIATE_TEST_SUITE_P(
    All, Courses,
    testing::Values(
        Course{"flat", nullptr, {0, kGap, 0}, {0.1f, -0.3f, 0}, 1000, {100, kGap, 0}},
        Course{"flat triangles",
               kFlatSheet,
               {0, 1 + kGap, 0},
               {0.1f, -0.3f, 0},
               1000,
               {100, 1 + kGap, 0}},
        Course{"fall at 100 m/s on 10 cm", nullptr, {0, 19, 0}, {0, -2, 0}, 20, {0, kGap, 0}},
        Course{"fall at 100 m/s on triangles",
               kFlatSheet,
               {0, 19, 0},
               {0, -2, 0},
               20,
               {0, 1 + kGap, 0}},
        Ramp("up 20 degrees", 20, true), Ramp("down 20 degrees", 20, false),
        Ramp("up 40 degrees", 40, true), Ramp("down 40 degrees", 40, false),
        Ramp("not up 60 degrees", 60, true), Ramp("down 60 degrees", 60, false),
        Step("step of 30 cm", 0.3f, 0.3f), Step("step of 80 cm", 0.8f, 0.8f),
        Step("no step of 85 cm", 0.85f, 0.8f), Corner("corner of 90 degrees", 90),
        Corner("corner of 30 degrees", 30),
        Course{"lowering ceiling",
               [] { Sheet(9, 9, [](int x, int z) { return Vector3(-x, x * kSlant, z - 5); }); },
               {-8, kGap, 0},
               {0.1f, -0.3f, 0},
               200,
               {-kHeadroom / kSlant, kGap, 0}},
        Course{"down a low tunnel",
               [] {
                 // The lower sheet is the ground, the upper the ceiling. Between them fit its
                 // height, what each round end keeps off, and 0.2 to spare.
                 for (const float y : {3.f, 3 + 1.8f + 2 * kLean + 0.2f})
                   Sheet(9, 9, [=](int x, int z) { return Vector3(x, y - x * kSlant, z - 5); });
               },
               {1, 3 - kSlant + kLean + kGap, 0},
               {0.1f, -0.3f, 0},
               20,
               {3, 3 - 3 * kSlant + kLean + kGap, 0}},
        Course{"doorway a little wider than it",
               [] {
                 // Half of the 4 m taken from the 2.005 leaves 5 mm to spare on each side.
                 for (const float side : {1.f, -1.f})
                   Box({0, 1, side * (kRadius + kGap + 2.005f)}, {0.3f, 3, 4});
               },
               {-3, kGap, 0},
               {0.1f, -0.3f, 0},
               60,
               {3, kGap, 0}},
        Course{"along a wall of many boxes",
               [] {
                 for (int i = 0; i < 140; ++i) Box({i * 0.5f - 5, 1, 1.5f}, {0.5f, 4, 1});
               },
               {0, kGap, 0},
               {0.1f, -0.3f, 0.05f},
               500,
               {50, kGap, 1 - kRadius - kGap}},
        Course{
            "along a wall of triangles",
            [] { Sheet(140, 4, [](int x, int y) { return Vector3(x * 0.5f - 5, y - 0.5f, 1); }); },
            {0, kGap, 0},
            {0.1f, -0.3f, 0.05f},
            500,
            {50, kGap, 1 - kRadius - kGap}},
        Course{"out of a pillar",
               [] {
                 Box({0, 1, 0}, {1, 2, 1});
               },
               {0.2f, -0.3f, 0},
               {0, -0.3f, 0},
               20,
               {0.5f + kRadius + kGap, kGap, 0}},
        Course{"out of a hull",
               [] { MeshBlock(true); },
               {1.5f, 0, 0},
               {0, -0.3f, 0},
               40,
               {1.5f, 2 + kGap, 0}},
        Course{"out from below a hull round its head",
               [] {
                 // The hull's underside is at 1.4, so a head at 1.8 starts 0.4 inside it. The box
                 // beyond stops the walk with its side at 6.5.
                 MeshBlock(true, {0.4f, 3.4f, 0.3f});
                 Box({7, 1, 0}, {1, 2, 10});
               },
               {0, 0, 0},
               {0.1f, -0.3f, 0},
               80,
               {6.5f - kRadius - kGap, kGap, 0}},
        Course{"out of a closed mesh",
               [] { MeshBlock(false); },
               {2.4f, 0, 0},
               {0, -0.3f, 0},
               40,
               {3 + kRadius + kGap, kGap, 0}}),
    [](const auto& course) {
      // GoogleTest takes only letters, digits and underscores here, and names must be unique, so
      // two courses may not differ in punctuation alone.
      std::string name;
      for (const char letter : std::string(course.param.name))
        name += isalnum(letter) ? letter : '_';
      return name;
    });

struct Walker : testing::Test {
  World world;
  Ref<CharacterController> body;

  Walker() {
    Time::deltaTime = 0.02f;
    // Unlike in the courses, the transform is in the middle of the body, which is 2 high, so it
    // stands on 0 at 1 + kGap.
    body = world.Create<CharacterController>({0, 1 + kGap, 0});
  }
  Vector3 Feet() const { return body->transform->Position() - Vector3::Up * (body->height / 2); }
};

TEST_F(Walker, RidesAPlatformThatMovesAndTurns) {
  auto platform = Box({0, -0.5f, 0}, {6, 1, 6})->transform;
  body->transform->SetPosition({1, 1 + kGap, 1});
  Vector3 held = platform->InverseTransformPoint(body->transform->Position());
  for (int i = 0; i < 1000; ++i) {
    platform->SetPositionAndRotation({3 * std::sin(i * 0.02f), 2 * std::sin(i * 0.03f) - 0.5f, 0},
                                     Quaternion::Euler(0, i * 0.5f, 0));
    // The platform is placed first, then the body follows the point of it that it stood on. The
    // world is not stepped in between, so Move must find the platform where its transform now is.
    body->Move(platform->TransformPoint(held) - body->transform->Position());
    body->Move({0, -0.3f, 0});
  }
  EXPECT_LT(Vector3::Distance(platform->TransformPoint(held), body->transform->Position()), 0.01f);
}

TEST_F(Walker, LandsWhenItsWayHardlyLeansSideways) {
  Box({0, -0.5f, 0}, {6, 1, 6});
  body->transform->SetPosition({0, 1.2f, 0});
  // 1e-26 is not zero, but its square is in float, so a sideways length worked out from squares is
  // 0 though there is a way.
  body->Move({1e-27f, -0.5f, -1e-26f});
  EXPECT_NEAR(Feet().y, kGap, 1e-3f);
}

/// A step higher it would come nearer to it. Rounding tells whether it feels the ground then, so
/// that lies here and there.
TEST_F(Walker, RunsSteadilyAlongAParapet) {
  body->stepOffset = 0.8f;
  for (float floor = 0; floor < 40; floor += 3.97f) {
    Box({0, floor - 0.5f, 0}, {50, 1, 6});
    Box({0, floor + 0.6f, 1.5f}, {50, 1.2f, 1});
    body->transform->SetPosition({-20, floor + 1 + kGap, 1 - body->radius - kGap});
    for (int i = 0; i < 100; ++i) {
      body->Move({0.1f, -0.4f, 0.07f});
      ASSERT_NEAR(body->transform->Position().z, 1 - body->radius - kGap, 1e-3f) << floor;
    }
  }
}

TEST_F(Walker, StandsStillInACornerThatItRunsAgainst) {
  Box({0, -0.5f, 0}, {50, 1, 50});
  Box({0, 1, 1.5f}, {10, 2, 1});
  Box({3.35f, 1, 0.35f}, {10, 2, 1})->transform->SetEulerAngles({0, 45, 0});
  for (float turn = 5; turn < 45; turn += 2.5f) {
    // The two walls meet at a blunt 135 degrees. Turned by 5 degrees, only about 0.01 m of each
    // move goes along the first wall, so it takes many of the 200 moves to reach the corner.
    const Vector3 way = Quaternion::Euler(0, turn, 0) * Vector3(0, -0.3f, 0.12f);
    body->transform->SetPosition({0, 1 + kGap, 0});
    for (int i = 0; i < 200; ++i) body->Move(way);
    const Vector3 corner = Feet();
    for (int i = 0; i < 50; ++i) {
      body->Move(way);
      ASSERT_LT(Vector3::Distance(Feet(), corner), 1e-3f) << turn;
    }
  }
}

/// Held still like in a corner, it stuck at the edges of single things.
TEST_F(Walker, GetsPastWhatStandsInItsWay) {
  Box({0, -0.5f, 0}, {50, 1, 50});
  const auto post = Box({0, 1, 3}, {1, 2, 1});
  for (float turn = 0; turn < 90; turn += 7.5f) {
    post->transform->SetEulerAngles({0, turn, 0});
    for (float aside = -1; aside <= 1; aside += 0.13f) {
      body->transform->SetPosition({aside, 1 + kGap, 0});
      // The 0.02 sideways gives it a way round even where it meets a face squarely. Past z = 5 it
      // is behind the post, whose corners reach 3.71 at most.
      for (int i = 0; i < 300; ++i) body->Move({0.02f, -0.3f, 0.1f});
      EXPECT_GT(Feet().z, 5) << turn << " degrees, " << aside;
    }
  }
}

TEST_F(Walker, RisesPastAnEdgeThatOnlyItsShoulderTouches) {
  Box({0, 3, 5}, {10, 0.3f, 10});
  for (const float push : {0.f, 0.05f}) {
    // Its head is at 2.95, already beside the ledge, which fills 2.85 to 3.15 from z = 0 on.
    // Thirty free moves bring the feet to 3.95. Started at z = 0 instead, the top of its round end
    // meets the underside.
    body->transform->SetPosition({0, 1.95f, -0.4f});
    for (int i = 0; i < 30; ++i) body->Move({0, 0.1f, push});
    EXPECT_GT(Feet().y, 3.5f) << push;
  }
  body->transform->SetPosition({0, 1.5f, 0});
  for (int i = 0; i < 30; ++i) body->Move({0, 0.1f, 0});
  EXPECT_NEAR(Feet().y, 2.85f - 2 - kGap, 0.01f) << "it is above his head";
}

/// Whatever had rammed it kept it on the ground.
TEST_F(Walker, RisesBesideALightThingThatPressesAgainstIt) {
  for (const float lean : {0.5f, 5.f}) {
    const auto thing = Box({-2.2f, 1, 0}, {1, 2, 1})->gameObject->AddComponent<Rigidbody>();
    // The upper end leans over towards the body, so that rising goes against a face that hangs
    // over it a little.
    thing->transform->SetRotation(Quaternion::Euler(0, 0, -lean));
    thing->SetConstraints(Rigidbody::kFreezeRotation);
    thing->useGravity = false;
    thing->SetMass(2);
    body->transform->SetPosition({0, 1, 0});
    for (int i = 0; i < 60; ++i) {
      thing->SetVelocity({2, 0, 0});
      body->Move(Vector3::Zero);
      world.Step(0.02f);
    }
    for (int i = 0; i < 10; ++i) body->Move({0, 0.1f, 0});
    EXPECT_NEAR(Feet().y, 1, 0.01f) << lean;
    Object::DestroyImmediate(Ref<Object>(thing->gameObject));
  }
}

TEST_F(Walker, PassesThroughItsOwnPartsTriggersAndWhatItIgnores) {
  Box({0, -0.5f, 0}, {50, 1, 50});
  Box({0, 1, 0}, Vector3::One)->transform->SetParent(body->transform);
  Box({2, 1, 0}, Vector3::One)->SetTrigger(true);
  Physics::IgnoreCollision(Box({4, 1, 0}, Vector3::One), body);
  Box({6, 1, 0}, Vector3::One)->gameObject->layer = 9;
  Physics::IgnoreLayerCollision(0, 9);
  // Of all the boxes in its way only this one may stop it, at its side at 8.5; 150 free moves
  // would lead to 15. The last move gets nowhere, hence no velocity.
  Box({9, 1, 0}, Vector3::One);
  for (int i = 0; i < 150; ++i) body->Move({0.1f, -0.3f, 0});
  EXPECT_NEAR(body->transform->Position().x, 8.5f - body->radius - kGap, 1e-3f);
  EXPECT_TRUE(body->isGrounded);
  EXPECT_EQ(body->velocity, Vector3::Zero);
}

/// Pushes what it is told of, and writes down the ways.
class Pusher : public Behaviour {
 public:
  std::vector<Vector3> ways;

 protected:
  void OnControllerColliderHit(const ControllerColliderHit& hit) override {
    ways.push_back(hit.moveDirection);
    if (hit.rigidbody && hit.moveDirection.y > -0.3f)
      hit.rigidbody->SetVelocity(hit.moveDirection * 5);
  }

  TYPE(Pusher, Behaviour)
};
DESCRIBE(Pusher)

TEST_F(Walker, IsToldOfWhatItTouchesWhileItMoves) {
  auto pusher = body->gameObject->AddComponent<Pusher>();
  Box({0, -0.5f, 0}, {50, 1, 50});
  auto crate = Box({1.2f, 0.5f, 0}, Vector3::One)->gameObject->AddComponent<Rigidbody>();
  body->Move({0.2f, -0.3f, 0});
  // One Move goes sideways first and then down, and tells of a touch in each part: the crate, then
  // the floor.
  ASSERT_EQ(pusher->ways.size(), 2u);
  EXPECT_EQ(pusher->ways[0], Vector3::Right);
  EXPECT_EQ(pusher->ways[1], Vector3::Down);
  EXPECT_EQ(crate->Velocity(), Vector3(5, 0, 0));
  EXPECT_NEAR(body->velocity.x, body->transform->Position().x / 0.02f, 1e-3f);

  LogCapture log;
  body->Move({std::nanf(""), 0, 0});
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST_F(Walker, StopsWhatIsLightAndGivesWayToWhatIsHeavy) {
  Box({0, -0.5f, 0}, {50, 1, 50});
  for (const float mass : {2.f, 200.f}) {
    const auto thing = Box({-3, 1, 0}, Vector3::One)->gameObject->AddComponent<Rigidbody>();
    thing->useGravity = false;
    thing->SetMass(mass);
    thing->SetVelocity({4, 0, 0});
    for (int i = 0; i < 60; ++i) {
      // It is told to go only down, so a shift in x comes from the thing, which would cover 4.8 m
      // in these 1.2 seconds if nothing held it.
      body->Move({0, -0.3f, 0});
      world.Step(0.02f);
    }
    if (mass < 100) {
      EXPECT_LT(thing->Velocity().x, 1);
      EXPECT_NEAR(body->transform->Position().x, 0, 1e-3f);
    } else {
      EXPECT_GT(body->transform->Position().x, 0.5f);
    }
    Object::DestroyImmediate(Ref<Object>(thing->gameObject));
  }
}

TEST_F(Walker, IsHitByWhatCatchesUpWithIt) {
  Box({0, -0.5f, 0}, {50, 1, 50});
  const auto thing = Box({-5, 1, 0}, Vector3::One)->gameObject->AddComponent<Rigidbody>();
  thing->useGravity = false;
  // At 30 m/s it covers 0.6 m a step, while the body runs ahead at 6 m/s. It floats above the
  // floor, so a speed below 15 tells that it hit the body.
  thing->continuous = true;
  thing->SetVelocity({30, 0, 0});
  for (int i = 0; i < 50; ++i) {
    body->Move({0.12f, -0.3f, 0});
    world.Step(0.02f);
  }
  EXPECT_LT(thing->Velocity().x, 15);
}

}  // namespace
}  // namespace engine
