/*
 * Runs particle systems in a small world and checks how many particles there are, where they are
 * and what is drawn of them. The fixture makes systems that emit nothing by themselves, with a
 * life of one second and no speed, so that a test turns on just what it measures. Time goes on
 * through the world's Run and Step, or through Simulate for a system by hand, and counts and
 * places are read afterwards.
 */
#include "engine/particles/ParticleSystem.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

/// Counts what particles do to it, or what its own do to others.
class Feeler : public Behaviour {
 public:
  int touched = 0;
  ParticleCollisionEvent last;

 protected:
  // Only a side that has a system itself can look up the events, so on a floor this merely counts.
  // at(0) throws if there is no event for the other.
  void OnParticleCollision(GameObject& other) override {
    ++touched;
    if (const auto own = GetComponent<ParticleSystem>())
      last = own->GetCollisionEvents(other).at(0);
  }

  TYPE(Feeler, Behaviour)
};
DESCRIBE(Feeler)

class Particles : public testing::Test {
 protected:
  Ref<ParticleSystem> Make(Ref<Transform> parent = {}) {
    const auto system = GameObject::Create("Sparks", parent)->AddComponent<ParticleSystem>();
    system->main.startLifetime = 1;
    system->main.startSpeed = 0;
    system->emission.rateOverTime = 0;
    return system;
  }
  World world;
};

TEST_F(Particles, ComeAtTheirRateAndLiveTheirTime) {
  const auto system = Make();
  system->emission.rateOverTime = 60;
  world.Run(0.5f);
  // 60 a second for half a second give 30; later, births and deaths balance at 60, as each lives
  // for one second.
  EXPECT_NEAR(system->particleCount(), 30, 1);
  world.Run(2);
  EXPECT_NEAR(system->particleCount(), 60, 2);

  system->Stop();
  EXPECT_TRUE(system->IsAlive());
  EXPECT_FALSE(system->isPlaying());
  world.Run(1.1f);
  EXPECT_EQ(system->particleCount(), 0);
  EXPECT_FALSE(system->IsAlive());
}

struct Carrier : Behaviour {
  void FixedUpdate() override { transform->Translate({0.2f, 0, 0}); }
  TYPE(Carrier, Behaviour)
};
DESCRIBE(Carrier)

/// They came in clouds before it, one in each fixed step.
TEST_F(Particles, AreLeftBehindWhereTheirThingIsSeen) {
  const auto carrier = world.Create<Carrier>();
  carrier->gameObject->AddComponent<SmoothMotion>();
  const auto system = Make(carrier->transform);
  system->main.simulationSpace = ParticleSystemSimulationSpace::World;
  system->shape.type = ParticleSystemShapeType::Point;
  system->emission.rateOverTime = 4000;
  world.Run(0.1f);
  for (int frame = 0; frame < 20; ++frame) {
    // Clearing first leaves only those born in this frame, about 20 of them. They must lie between
    // the carrier's last seen place and its present one: 0.05 back, with 0.001 for rounding.
    system->Clear();
    world.Step(0.005f);
    const float seen = SmoothMotion::SeenPlace(*carrier->transform).x;
    ASSERT_GT(system->particleCount(), 10);
    for (const Particle& particle : system->Particles()) {
      EXPECT_LT(particle.position.x, seen + 0.001f);
      EXPECT_GT(particle.position.x, seen - 0.051f);  // what it went in this frame
    }
  }
}

TEST_F(Particles, BurstsComeOnceARoundAndCanBeSilenced) {
  const auto system = Make();
  system->main.duration = 0.5f;
  // Due at 0.2 and 0.3 of a round: five by 0.25, ten by 0.45. Silenced, the next round's bursts at
  // 0.7 and 0.8 add none, and the first ones, living until 1.2, still count at 0.95.
  system->emission.bursts = {
      {.time = 0.2f, .minCount = 5, .maxCount = 5, .cycles = 2, .interval = 0.1f}};
  world.Run(0.25f);
  EXPECT_EQ(system->particleCount(), 5);
  world.Run(0.2f);
  EXPECT_EQ(system->particleCount(), 10);
  system->emission.bursts[0].minCount = system->emission.bursts[0].maxCount = 0;
  world.Run(0.5f);
  EXPECT_EQ(system->particleCount(), 10);
}

TEST_F(Particles, ASecondRoundNeedNotWaitForTheLastOfTheFirst) {
  const auto system = Make();
  system->main.loop = false;
  system->main.duration = 0.2f;
  system->emission.bursts = {{.minCount = 5, .maxCount = 5}};
  world.Run(0.1f);
  system->Play();
  EXPECT_EQ(system->particleCount(), 5) << "it plays already";
  // By 0.4 the round of 0.2 is over, but its five live until about 1, so playing again adds five
  // to them.
  world.Run(0.3f);
  system->Play();
  world.Run(0.1f);
  EXPECT_EQ(system->particleCount(), 10);
}

TEST_F(Particles, NoBurstFallsBetweenTwoSteps) {
  const auto system = Make();
  // The bursts fall due from 0.3 to 0.48, 0.02 apart, which is also the length of a step. Each
  // lies on the seam of two steps, where rounding could lose it or count it twice.
  system->emission.bursts = {
      {.time = 0.3f, .minCount = 1, .maxCount = 1, .cycles = 10, .interval = 0.02f}};
  for (int i = 0; i < 30; ++i) world.Step(0.02f);
  EXPECT_EQ(system->particleCount(), 10);
}

TEST_F(Particles, AreCopiedOutAndWrittenBackAsAWhole) {
  const auto system = Make();
  system->Emit(10);
  std::vector<Particle> particles;
  ASSERT_EQ(system->GetParticles(particles), 10);
  for (Particle& particle : particles) {
    particle.position = {1, 0, 0};
    particle.velocity = {0, 3, 0};
  }
  // Only four of the ten are written back, and the others must be gone. Half a second at speed 3
  // then lifts them by 1.5.
  system->SetParticles(particles, 4);
  EXPECT_EQ(system->particleCount(), 4);
  world.Run(0.5f);
  for (const Particle& particle : system->Particles()) {
    EXPECT_EQ(particle.position.x, 1);
    EXPECT_NEAR(particle.position.y, 1.5f, 0.01f);
    EXPECT_NEAR(particle.remainingLifetime, 0.5f, 0.01f);
  }
}

TEST_F(Particles, SteppingByHandDoesNotPauseThem) {
  const auto system = Make();
  system->emission.rateOverTime = 100;
  // Scaled time stands still, so Run adds none, yet Simulate brings its own 0.1 seconds and 10
  // particles. The scale is global and must be set back before the next Run can add 10 more.
  Time::timeScale = 0;
  world.Run(0.2f);
  EXPECT_EQ(system->particleCount(), 0);
  system->Simulate(0.1f, true, false);
  EXPECT_NEAR(system->particleCount(), 10, 1);
  EXPECT_TRUE(system->isPlaying());
  Time::timeScale = 1;
  world.Run(0.1f);
  EXPECT_NEAR(system->particleCount(), 20, 2);
  system->Simulate(0.05f, true, true);
  EXPECT_NEAR(system->particleCount(), 5, 1);
}

TEST_F(Particles, ASystemIsAliveAsLongAsThoseBelowIt) {
  const auto above = Make(), below = Make(above->transform);
  above->main.loop = below->main.loop = false;
  above->main.duration = below->main.duration = 0.1f;
  // Only the lower one has a particle, which lives until 1. At 0.5 the upper one is alive through
  // it alone; at 1.1 neither is.
  below->Emit(1);
  world.Run(0.5f);
  EXPECT_FALSE(above->IsAlive(false));
  EXPECT_TRUE(above->IsAlive());
  above->Stop();
  world.Run(0.6f);
  EXPECT_FALSE(above->IsAlive());
}

TEST_F(Particles, FollowTheirSpace) {
  const auto local = Make(), free = Make();
  free->main.simulationSpace = ParticleSystemSimulationSpace::World;
  free->shape.type = local->shape.type = ParticleSystemShapeType::Point;
  for (const auto& system : {local, free}) {
    system->Emit(1);
    // Moved after the birth, both keep their stored place of zero. What differs is the matrix: the
    // local one carries its particle to x = 10, the free one leaves it behind.
    system->transform->SetPosition({10, 0, 0});
    EXPECT_EQ(system->Particles()[0].position, Vector3::Zero);
  }
  EXPECT_EQ(local->SimulationToWorld().MultiplyPoint3x4({}), Vector3(10, 0, 0));
  EXPECT_EQ(free->SimulationToWorld().MultiplyPoint3x4({}), Vector3::Zero);
}

TEST_F(Particles, BounceOffWhatTheyHitAndTellBothSides) {
  const auto floor = world.Create<BoxCollider>({0, -0.5f, 0})->gameObject->AddComponent<Feeler>();
  const auto system = Make();
  const auto feeler = system->gameObject->AddComponent<Feeler>();
  system->transform->SetPosition({0, 1, 0});
  system->shape.radius = 0.1f;
  system->main.startLifetime = 10;
  system->main.gravityModifier = 1;
  system->collision.enabled = true;
  system->Emit(5);
  // Under earth's gravity a fall of 1 m takes about 0.45 seconds, so nothing is hit by 0.4 and
  // something by 0.7. It arrives at about 4.4 m/s, and the event holds the speed from before the
  // bounce.
  world.Run(0.4f);
  EXPECT_EQ(feeler->touched, 0);
  world.Run(0.3f);
  EXPECT_GT(floor->touched, 0);
  EXPECT_EQ(feeler->touched, floor->touched);
  EXPECT_NEAR(feeler->last.intersection.y, 0, 0.01f);
  EXPECT_LT(feeler->last.velocity.y, -3);
  world.Run(3);
  for (const Particle& particle : system->Particles())
    EXPECT_GT(particle.position.y, -1.02f) << "it must not sink in";
}

TEST_F(Particles, AreDrawnWhereTheyAreInTheirPresentSizeAndColour) {
  const auto system = Make();
  system->transform->SetPosition({5, 0, 0});
  system->main.startColor = Color::Red;
  // Size falls from 2 to 0 over the life, so at half of it the squares are 1 wide.
  system->sizeOverLifetime = AnimationCurve::Linear(0, 2, 1, 0);
  system->Emit(3);
  std::vector<Particle> particles;
  system->GetParticles(particles);
  for (Particle& particle : particles) particle.position = {0, 1, 0};
  system->SetParticles(particles);
  world.Run(0.5f);

  const auto renderer = system->gameObject->AddComponent<ParticleRenderer>();
  const auto camera = world.Create<Camera>({5, 1, -10});
  renderer->Prepare(*camera);
  const Mesh* mesh = renderer->DrawnMesh();
  ASSERT_TRUE(mesh);
  ASSERT_EQ(mesh->vertices.size(), 12u);
  const Bounds square = Bounds::MinMax(mesh->vertices[0], mesh->vertices[2]);
  EXPECT_EQ(square.center, Vector3(5, 1, 0));
  EXPECT_NEAR(square.Size().x, 1, 0.05f);
  EXPECT_EQ(mesh->colors[0], Color32(Color::Red));
  EXPECT_TRUE(renderer->bounds().Contains(mesh->vertices[0]));

  system->Clear();
  renderer->Prepare(*camera);
  EXPECT_FALSE(renderer->DrawnMesh());

  // Lifetimes up to infinity and a speed of 1e30 strain the share of life by which colour is
  // looked up. The last Step has no expectation: it only has to get through.
  system->main.startLifetime = {1, Mathf::kInfinity};
  system->main.simulationSpeed = 1e30f;
  system->Emit(3);
  renderer->Prepare(*camera);
  EXPECT_EQ(renderer->DrawnMesh()->colors[0], Color32(Color::Red)) << "as young as they'll be";
  world.Step();
}

TEST_F(Particles, TurnTheFrontOfTheirMeshToTheEyeWhenTheyAreMeantTo) {
  const auto system = Make();
  system->Emit(1);
  const auto renderer = system->gameObject->AddComponent<ParticleRenderer>();
  renderer->renderMode = ParticleRenderMode::Mesh;
  renderer->mesh = new Mesh;
  renderer->mesh->vertices = {{-0.5f, 0, 0}, {0.5f, 0, 0}};  // as wide as it gets from the front
  const auto camera = world.Create<Camera>({10, 0, 0});
  const auto width = [&] {
    // The mesh is built for a camera, so it must be prepared anew after facesEye changes. Seen
    // along x, the line from -0.5 to 0.5 has no width in z until it is turned.
    renderer->Prepare(*camera);
    const auto& ends = renderer->DrawnMesh()->vertices;
    return std::abs(ends[1].z - ends[0].z);
  };
  EXPECT_NEAR(width(), 0, 0.01f);
  renderer->facesEye = true;
  EXPECT_NEAR(width(), 1, 0.01f);
}

TEST_F(Particles, ReadFromDataAsOneWouldWriteThem) {
  const auto system = Make();
  // A pair gives least and most, a lone number both: the 4 must also replace the min that Make had
  // set to 0.
  ReadJsonText(R"({ "main": { "startSize": [0.1, 0.3], "startSpeed": 4,
                              "startColor": ["#ff0000", "#00ff00"] },
                    "emission": { "rateOverTime": 12, "bursts": [{ "minCount": 2 }] } })",
               *system);
  EXPECT_FLOAT_EQ(system->main.startSize.max, 0.3f);
  EXPECT_FLOAT_EQ(system->main.startSpeed.min, 4);
  EXPECT_EQ(system->main.startColor.max, Color::Green);
  EXPECT_EQ(system->emission.bursts.at(0).minCount, 2);
}

}  // namespace
}  // namespace engine
