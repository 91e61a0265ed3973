// What a physics step costs beside plain Bullet, how little a still world costs, and the character
// controller in a crowded room.
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <memory>
#include <vector>

#include "engine/World.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/Mesh.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"

namespace engine {
namespace {

// Times physics steps and character moves. The piles and the shards get a fresh world in each
// pass, built with the clock paused, and then kSteps steps are timed, so that every pass covers
// the same stretch of the fall. The still world and the walk are built once and time single steps
// or moves. Block takes no world, so its callers make one first.
constexpr float kStep = 0.02f;
constexpr int kSteps = 100;  // a run, from the moment when the pile is let go

/// 1,000 boxes in 10 by 10 columns.
template <class Put>
void Pile(Put put) {
  // The last digit of i gives x, the tens z and the hundreds the layer: box 234 lies at x 6, y
  // 2.54, z 4.5. Layers 1.02 apart leave 2 cm between boxes 1 m high, so none overlap at the
  // start.
  for (int i = 0; i < 1000; ++i)
    put(Vector3((i % 10) * 1.5f, 0.5f + i / 100 * 1.02f, (i / 10 % 10) * 1.5f));
}

void PileInPlainBullet(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    // The world keeps plain pointers to these four, so they are declared before it and outlive it.
    auto configuration = std::make_unique<btDefaultCollisionConfiguration>();
    auto dispatcher = std::make_unique<btCollisionDispatcher>(configuration.get());
    auto broadphase = std::make_unique<btDbvtBroadphase>();
    auto solver = std::make_unique<btSequentialImpulseConstraintSolver>();
    auto world = std::make_unique<btDiscreteDynamicsWorld>(dispatcher.get(), broadphase.get(),
                                                           solver.get(), configuration.get());
    world->setGravity({0, -9.81f, 0});
    // Bullet takes half sizes: this is the same floor of 200 by 1 by 200 and the same box of 1 m
    // as in PileInTheEngine.
    btBoxShape floor({100, 0.5f, 100}), box({0.5f, 0.5f, 0.5f});
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    const auto add = [&](float mass, btCollisionShape& shape, Vector3 at) {
      btVector3 inertia(0, 0, 0);
      // Mass 0 makes a body static in Bullet, and its inertia stays zero.
      if (mass > 0) shape.calculateLocalInertia(mass, inertia);
      bodies.push_back(std::make_unique<btRigidBody>(mass, nullptr, &shape, inertia));
      bodies.back()->setWorldTransform(
          btTransform(btQuaternion::getIdentity(), btVector3(at.x, at.y, at.z)));
      bodies.back()->setFriction(0.6f);
      // Keeps settled boxes in the simulation, as WakeUp does in the engine's pile; otherwise the
      // two would not do comparable work.
      bodies.back()->setActivationState(DISABLE_DEACTIVATION);
      world->addRigidBody(bodies.back().get());
    };
    add(0, floor, {0, -0.5f, 0});
    Pile([&](Vector3 at) { add(1, box, at); });
    state.ResumeTiming();
    // With 0 substeps Bullet takes one step of exactly kStep; otherwise it would cut the time into
    // its own fixed steps of 1/60 s.
    for (int i = 0; i < kSteps; ++i) world->stepSimulation(kStep, 0);
    state.PauseTiming();
    // The bodies are declared after the world and would be destroyed before it, while it still
    // points to them. Ending the world by hand keeps the order right.
    world.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(PileInPlainBullet)->Unit(benchmark::kMillisecond);

Ref<BoxCollider> Block(Vector3 at, Vector3 size) {
  auto object = GameObject::Create("Block");
  object->transform->SetPosition(at);
  auto box = object->AddComponent<BoxCollider>();
  box->SetSize(size);
  return box;
}

void PileInTheEngine(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto world = std::make_unique<World>();
    Block({0, -0.5f, 0}, {200, 1, 200});
    std::vector<Ref<Rigidbody>> bodies;
    Pile([&](Vector3 at) {
      bodies.push_back(Block(at, Vector3::One)->gameObject->AddComponent<Rigidbody>());
    });
    Physics::Raycast({}, Vector3::Up);  // everything is in its place
    state.ResumeTiming();
    for (int i = 0; i < kSteps; ++i) {
      for (const auto& body : bodies) body->WakeUp();
      world->Step(kStep);
    }
    state.PauseTiming();
    world.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(PileInTheEngine)->Unit(benchmark::kMillisecond);

/// 300 shards, as crates leave them, that tumble on a floor which is one mesh.
void ShardsOnAMesh(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto world = std::make_unique<World>();
    const auto floor = world->Create<MeshCollider>({0, -0.5f, 0});
    floor->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
    floor->transform->SetLocalScale({100, 1, 100});
    for (int i = 0; i < 300; ++i) {
      // Rows of 20 at seven heights from 1 to 2.8: shard 45 starts at x 3.5, y 1.9, z 1.4.
      const auto shard = Block({i % 20 * 0.7f, 1 + i % 7 * 0.3f, i / 20 * 0.7f}, {0.5f, 0.1f, 0.3f})
                             ->gameObject->AddComponent<Rigidbody>();
      shard->SetVelocity({i % 5 - 2.f, 3, i % 3 - 1.f});
      shard->SetAngularVelocity({i % 7 * 2.f, 3, i % 4 * 3.f});
    }
    Physics::Raycast({}, Vector3::Up);
    state.ResumeTiming();
    for (int i = 0; i < kSteps; ++i) world->Step(kStep);
    state.PauseTiming();
    world.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(ShardsOnAMesh)->Unit(benchmark::kMillisecond);

/// 0: an empty world. 1: 1,000 sleeping bodies and 5,000 fixed colliders. 2: the same with one body
/// that never rests.
void StillWorld(benchmark::State& state) {
  World world;
  if (state.range(0) > 0) {
    // The slabs have their tops at 0, and the boxes below start with their undersides there, so
    // nothing has to fall. The run that follows gives them five seconds to go to sleep.
    for (int i = 0; i < 5000; ++i) Block({i % 100 * 2.f, -0.5f, i / 100 * 2.f}, {2, 1, 2});
    for (int i = 0; i < 1000; ++i)
      Block({i % 100 * 2.f, 0.5f, i / 100 * 2.f}, Vector3::One)
          ->gameObject->AddComponent<Rigidbody>();
    world.Run(5);
  }
  if (state.range(0) > 1) {
    // It hangs at x -50, clear of the slabs, which begin at -1. Without gravity, drag or contact
    // nothing slows its spin, so it stays the one body awake.
    auto spinner = Block({-50, 5, 0}, Vector3::One)->gameObject->AddComponent<Rigidbody>();
    spinner->useGravity = false;
    spinner->angularDrag = 0;
    spinner->SetAngularVelocity({0, 3, 0});
  }
  for (auto _ : state) world.Step(kStep);
}
BENCHMARK(StillWorld)->Arg(0)->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

void WalkInACrowdedRoom(benchmark::State& state) {
  World world;
  // No step runs in the loop, so the frame time is set by hand.
  Time::deltaTime = kStep;
  Block({0, -0.5f, 0}, {20, 1, 20});
  for (int i = 0; i < 200; ++i)
    Block({i % 15 * 1.2f - 9, 0.1f, i / 15 * 1.2f - 9}, {0.5f, 0.2f + i % 7 * 0.1f, 0.5f});
  auto body = world.Create<CharacterController>({0, 2, 0});
  int i = 0;
  for (auto _ : state) {
    // A circle takes about 126 moves of 0.1 m, a radius of 2 m when nothing is in the way. The
    // -0.3 presses the body down, so that it meets the floor and the boxes, whose tops are 0.2 to
    // 0.5 m high.
    const float angle = ++i * 0.05f;
    body->Move({std::cos(angle) * 0.1f, -0.3f, std::sin(angle) * 0.1f});
  }
}
BENCHMARK(WalkInACrowdedRoom)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();
