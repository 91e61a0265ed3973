// Sound, animation and particles: what a busy frame costs.
#include <benchmark/benchmark.h>

#include "engine/World.h"
#include "engine/animation/Animator.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/Camera.h"
#include "engine/particles/ParticleRenderer.h"
#include "engine/particles/ParticleSystem.h"

namespace engine {
namespace {

// Times single stages of a frame: moving particles, preparing them for a camera, mixing sound and
// advancing animators. Each benchmark fills a World and then calls its stage directly instead of
// World::Step, so the rest of a frame is not counted. For the same reason the clock in Time is set
// by hand where a stage needs it, after the last step or run of the set-up.
constexpr float kFrame = 1 / 60.f;

/// Ten systems whose 20,000 particles fall, slow down and are born anew.
void FillWithParticles(World& world) {
  for (int i = 0; i < 10; ++i) {
    const auto system = world.Create<ParticleSystem>();
    system->main.maxParticles = 2000;
    system->main.startLifetime = {1, 3};
    system->main.gravityModifier = 1;
    system->main.simulationSpace = ParticleSystemSimulationSpace::World;
    system->forces.drag = 0.2f;
    // Lives of 1 to 3 s, 2 on average, would keep 3000 particles alive at this rate, so each
    // system stays at its cap of 2000. It is full after about 1.3 s, well within the run below.
    system->emission.rateOverTime = 1500;
  }
  world.Run(3);
  Time::deltaTime = kFrame;
}

void Particles(benchmark::State& state) {
  World world;
  FillWithParticles(world);
  for (auto _ : state) ParticleSystem::AdvanceAll();
}
BENCHMARK(Particles)->Unit(benchmark::kMicrosecond);

/// What comes on top when a camera sees them all.
void ParticlesSeen(benchmark::State& state) {
  World world;
  FillWithParticles(world);
  const auto camera = world.Create<Camera>({0, 0, -20});
  std::vector<Ref<ParticleRenderer>> renderers;
  for (const auto& system : Object::FindObjectsOfType<ParticleSystem>())
    renderers.push_back(system->gameObject->AddComponent<ParticleRenderer>());
  for (auto _ : state) {
    // No step counts frames here, so each pass does, to give Prepare a new frame every time.
    ++Time::frameCount;
    for (const auto& renderer : renderers) renderer->Prepare(*camera);
  }
}
BENCHMARK(ParticlesSeen)->Unit(benchmark::kMicrosecond);

/// 64 sources around the ears, each at a pitch of its own; one second of sound.
void Sources(benchmark::State& state) {
  World world;
  const Ref<AudioClip> clip = new AudioClip;
  clip->SetSamples(std::vector<float>(AudioClip::kRate, 0.1f));
  for (int i = 0; i < 64; ++i) {
    const auto source = world.Create<AudioSource>({float(i % 8), 0, float(i / 8)});
    source->clip = clip;
    source->loop = true;
    // Pitches run from 0.8 to 1.43, so the sources drift apart within the looping clip.
    source->pitch = 0.8f + float(i) * 0.01f;
    source->Play();
  }
  // Two floats, left and right, for each moment of 1/60 s; Render is given the number of moments,
  // hence the half below. Sixty rounds make the one second.
  std::vector<float> heard(2 * AudioClip::kRate / 60);
  for (auto _ : state) {
    for (int frame = 0; frame < 60; ++frame) {
      AudioSource::RefreshAll();
      Mixer::Advance(kFrame);
      Mixer::Render(heard.data(), static_cast<int>(heard.size() / 2));
    }
  }
  state.SetLabel("must stay below 50 ms: 5 % of a core");
}
BENCHMARK(Sources)->Unit(benchmark::kMillisecond);

/// 200 animators of 16 bones each, half of them between two states.
void Animators(benchmark::State& state) {
  World world;
  const Ref<AnimationClip> clips[] = {new AnimationClip, new AnimationClip};
  const Ref<AnimatorController> table = new AnimatorController;
  AnimatorLayer& layer = table->layers.emplace_back();
  layer.start = "0";
  for (int i = 0; i < 2; ++i) {
    clips[i]->loop = true;
    for (int bone = 0; bone < 16; ++bone) {
      TransformTrack& track = clips[i]->tracks["Bone" + std::to_string(bone)];
      // The first number of a key is its time. The last key equals the first, so the loop closes
      // without a jump.
      track.rotation = {{0, 0, 0, 0}, {0.5f, 40.f + float(i), 20, 0}, {1, 0, 0, 0}};
      if (bone == 0) track.position = {{0, 0, 0, 0}, {0.5f, 0, 1, 0}, {1, 0, 0, 0}};
    }
    // These clips are built in code, so OnLoaded is called by hand, after the tracks are filled;
    // the controller's turn comes once its states have their clips.
    clips[i]->OnLoaded();
    layer.states[std::to_string(i)].clip = clips[i];
  }
  table->OnLoaded();
  for (int i = 0; i < 200; ++i) {
    const auto object = world.Create();
    // The names must be those of the tracks above, or the clips would have nothing to move.
    for (int bone = 0; bone < 16; ++bone)
      GameObject::Create("Bone" + std::to_string(bone), object->transform);
    const auto animator = object->AddComponent<Animator>();
    animator->controller = table;
    // Odd animators start a fade so long that it does not end while the benchmark runs, so they
    // blend two clips in every pass.
    if (i % 2) animator->CrossFade("1", 1e9f);
  }
  world.Step();
  Time::deltaTime = kFrame;
  for (auto _ : state) Animator::AdvanceAll();
}
BENCHMARK(Animators)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine

BENCHMARK_MAIN();
