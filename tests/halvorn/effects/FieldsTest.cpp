/*
 * Checks how force fields push particles, with the push worked out on the device and off it. The
 * Fields cases take 200 sparks from AddSparks, adjust the field on them, let the world run and
 * then judge velocities, spark by spark in Compare or on average through SpeedOf. Time::timeScale
 * is shared by the whole program, so the case that stops time has to start it again.
 */
#include "halvorn/effects/fields/ForceFields.h"

#include "halvorn/effects/fields/LatticeNoise.h"
#include "halvorn/effects/fields/ThreadedTurbulenceForceField.h"
#include "tests/Darkroom.h"

namespace halvorn {
namespace {

TEST(LatticeNoise, HasNoSeams) {
  for (const auto noise : {LatticeNoise::Perlin, LatticeNoise::Simplex}) {
    float highest = 0;
    for (float at = -3; at < 3; at += 0.01f) {
      // The line runs aslant so that the axes reach whole numbers at different moments: x at 1, y
      // near 1.43, z at 0.75. A jump at one of these borders would show as a difference above 0.02
      // for a shift of only 0.001 along each axis.
      const Vector3 place(at, at * 0.7f, 0.3f - at * 0.4f);
      EXPECT_NEAR(noise(place), noise(place + Vector3::One * 0.001f), 0.02f) << at;
      highest = Mathf::Max(highest, Mathf::Abs(noise(place)));
    }
    EXPECT_GT(highest, 0.3f);
    EXPECT_LE(highest, 1.1f);
  }
}

class Fields : public Darkroom {
 protected:
  template <class Field>
  Ref<ParticleSystem> AddSparks(bool onDevice) {
    const auto sparks = world.Create<ParticleSystem>();
    sparks->main.simulationSpace = ParticleSystemSimulationSpace::World;
    sparks->main.startSpeed = 0;
    sparks->shape.type = ParticleSystemShapeType::Box;
    sparks->emission.enabled = false;
    for (int i = 0; i < 200; ++i) {
      Particle spark;
      // A grid of 10 by 10 by 2 with 0.4 between neighbours, starting at -1: spark 123 gets (3, 2,
      // 1) and so stands at (0.2, -0.2, -0.6).
      spark.position = Vector3(i % 10, i / 10 % 10, i / 100) * 0.4f - Vector3::One;
      spark.randomSeed = static_cast<std::uint32_t>(i + 1);
      spark.startLifetime = spark.remainingLifetime = i % 7 == 0 ? 0.08f : 100;  // some die early
      sparks->Add(spark);
    }
    const auto field = sparks->gameObject->template AddComponent<Field>();
    field->onDevice = onDevice;
    field->range = 2;
    field->falloff = AnimationCurve::Linear(0, 1, 1, 0);
    return sparks;
  }

  /// Both push alike; the device is a few frames behind.
  template <class Field>
  void Compare() {
    const auto here = AddSparks<Field>(false), there = AddSparks<Field>(true);
    world.Run(0.5f);
    // Sparks are matched by index below, which needs equally many on both sides after the
    // short-lived ones have died.
    ASSERT_EQ(here->particleCount(), there->particleCount());
    for (int i = 0; i < here->particleCount(); ++i) {
      const Vector3 a = here->Particles()[i].velocity, b = there->Particles()[i].velocity;
      EXPECT_LT(Vector3::Distance(a, b), a.Magnitude() * 0.25f + 0.25f) << i;
    }
  }
};

TEST_F(Fields, AreTheSameOnTheDevice) {
  Compare<VortexForceField>();
  Compare<AttractionForceField>();
}

/// Metres a second, on average.
float SpeedOf(const ParticleSystem& sparks) {
  float sum = 0;
  for (const Particle& spark : sparks.Particles()) sum += spark.velocity.Magnitude();
  // With no sparks left this is 0 / 0, a NaN, and the expectations built on it fail.
  return sum / static_cast<float>(sparks.particleCount());
}

TEST_F(Fields, BlowAsHardOnTheDevice) {
  Ref<ParticleSystem> sparks[2];
  for (const bool onDevice : {false, true}) {
    sparks[onDevice] = AddSparks<TurbulenceForceField>(onDevice);
    const auto field = sparks[onDevice]->GetComponent<TurbulenceForceField>();
    field->noiseType = TurbulenceNoiseType::FractalSimplex;
    field->octaves = 1'000'000'000;  // the game goes on
    field->range = Mathf::kInfinity;
    field->falloff = AnimationCurve::Constant(1);
    for (Particle& spark : sparks[onDevice]->Edit()) spark.position *= 10;  // each for itself
  }
  // Single sparks are not compared here, only the average speeds: their ratio may lie between 0.75
  // and 1.25.
  world.Run(0.5f);
  EXPECT_NEAR(SpeedOf(*sparks[1]) / SpeedOf(*sparks[0]), 1, 0.25f);
}

TEST(ThreadedTurbulenceForceField, PushesFromTheSecondFrameOn) {
  World world;
  const auto sparks = world.Create<ParticleSystem>();
  sparks->emission.enabled = false;
  for (int i = 0; i < 1000; ++i) {
    Particle spark;
    spark.position = Vector3(i % 10, i / 10 % 10, i / 100) * 3.3f;
    spark.randomSeed = static_cast<std::uint32_t>(i + 1);
    spark.startLifetime = spark.remainingLifetime = 100;
    sparks->Add(spark);
  }
  sparks->gameObject->AddComponent<ThreadedTurbulenceForceField>()->strength = 3;
  // The first step must leave the sparks at rest; the push shows after the second: 0.1 s *
  // strength 3 * 0.41 = 0.123.
  world.Step(0.1f);
  EXPECT_EQ(SpeedOf(*sparks), 0);
  world.Step(0.1f);
  EXPECT_NEAR(SpeedOf(*sparks), 0.1f * 3 * 0.41f, 0.02f);
}

TEST_F(Fields, ReachAsFarAsTheyAreLarge) {
  const auto sparks = AddSparks<AttractionForceField>(false);
  world.Step();
  world.Step();
  for (const Particle& spark : sparks->Particles()) {
    // This is the squared distance, so the limit of 3.9 lies just below the square of the range,
    // 4. Spark 1 starts at (-0.6, -1, -1), which gives 2.36, and must move; spark 99 at (2.6, 2.6,
    // -1) gives 14.52 and must not.
    const float distance = spark.position.SqrMagnitude();
    EXPECT_EQ(spark.velocity != Vector3::Zero, distance < 3.9f && distance > 0.25f) << distance;
  }
}

TEST_F(Fields, PullToTheSamePlaceHoweverTheirSparksAreTurned) {
  for (const bool onDevice : {false, true}) {
    const auto sparks = AddSparks<AttractionForceField>(onDevice);
    sparks->main.simulationSpace = ParticleSystemSimulationSpace::Local;
    sparks->transform->SetEulerAngles({0, 0, 90});
    sparks->transform->SetLocalScale(Vector3::One * 2);
    const auto field = sparks->GetComponent<AttractionForceField>();
    field->range = Mathf::kInfinity;
    field->falloff = AnimationCurve::Constant(1);
    field->centreOffset = {0, 100, 0};
    world.Run(0.5f);
    // Velocities are in the sparks' own turned and scaled space, so they are brought into the
    // world before they are compared. The centre lies so far up that the pull is nearly the same
    // for all of them.
    const Vector3 way = sparks->SimulationToWorld().MultiplyVector(sparks->Particles()[0].velocity);
    EXPECT_LT(Vector3::Distance(way, {0, 2.5f, 0}), 0.4f) << way.x << ' ' << way.y;
  }
}

TEST_F(Fields, PushForAsLongAsTheirSparksFly) {
  for (const bool onDevice : {false, true}) {
    const auto sparks = AddSparks<AttractionForceField>(onDevice);
    const auto field = sparks->GetComponent<AttractionForceField>();
    field->range = Mathf::kInfinity;
    field->falloff = AnimationCurve::Constant(1);
    field->centreOffset = {0, 100, 0};
    sparks->main.simulationSpeed = 0.5f;
    // Copied before Clear, so that the same sparks can be let loose after two empty seconds. Those
    // seconds must not be saved up and added to the first push.
    const std::vector<Particle> later = sparks->Particles();
    sparks->Clear();
    world.Run(2);  // nothing flies yet
    sparks->SetParticles(later, static_cast<int>(later.size()));
    // The pull adds 5 a second of the sparks' own time. One second at half speed gives 2.5, the
    // pause adds nothing, and 50 calls of Simulate with 0.02 s add 5 more, although the world's
    // time stands still: 7.5.
    world.Run(1);
    EXPECT_NEAR(SpeedOf(*sparks), 2.5f, 0.3f);
    sparks->Pause();
    world.Run(1);
    EXPECT_NEAR(SpeedOf(*sparks), 2.5f, 0.3f);
    Time::timeScale = 0;
    sparks->main.simulationSpeed = 1;
    for (int i = 0; i < 50; ++i) {
      sparks->Simulate(0.02f, false, false);
      world.Step();
    }
    EXPECT_NEAR(SpeedOf(*sparks), 7.5f, 0.3f);
    Time::timeScale = 1;
  }
}

}  // namespace
}  // namespace halvorn
