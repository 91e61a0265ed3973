// What shots cost: 500 in the air at once, and a pull of the trigger, which allocates nothing once
// the pools are warm.
#include <benchmark/benchmark.h>

#include "bench/Allocations.h"
#include "engine/World.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/HealthComponent.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/ActionInputReader.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

/// A gun in a hall with 400 boxes.
struct Range {
  // Declared first, so that it is there before the constructor makes objects and outlives the
  // gun's reference.
  World world;
  Ref<WeaponController> gun;

  explicit Range(const char* weapon) {
    world.Create<ObjectPool>();
    world.Create<LevelManager>()->gameplayActive = true;
    // Twenty by twenty, 9 m apart: box 47 stands at x -27, z 18. They reach up to 4 m.
    for (int i = 0; i < 400; ++i) Box({(i % 20 - 10) * 9.f, 2, i / 20 * 9.f}, {1, 4, 1});
    Box({0, -0.5f, 90}, {200, 1, 200});
    Box({0, 10, 190}, {200, 20, 1});
    // The gun is at height 5, above the boxes, and at x 4, between the columns at 0 and 9.
    const auto owner = world.Create("Gun", {4, 5, -5});
    owner->AddComponent<StunnableBody>();
    gun = owner->AddComponent<WeaponController>();
    gun->kind = WeaponSlotKind::Weapon1;
    gun->firePoint = owner->transform;
    gun->heldItem = Resources::Load<WeaponItem>(weapon);
    // Gives the new components a first step before anyone fires.
    world.Step();
  }

  void Box(Vector3 at, Vector3 size) {
    const auto object = world.Create("Box", at);
    object->layer = Layer::Solid;
    object->AddComponent<BoxCollider>()->SetSize(size);
  }

  void Fire() {
    // Lifts the wait between shots, so that Fire can be called many times within one frame.
    gun->nextFireTime = 0;
    gun->TryFire();
  }
};

/// Machines that stand about the player, who takes it all, and fire at him as fast as they can.
void Fight(benchmark::State& state) {
  World world;
  world.Create<ObjectPool>();
  world.Create<ActorTuning>();
  world.Create<PauseController>();
  world.Create<ActionInputReader>()->gameObject->AddComponent<InputManager>();
  const auto level = world.Create<LevelManager>();
  level->gameplayActive = level->timeRunning = true;
  const auto floor = world.Create("Floor", {0, -0.5f, 0});
  floor->layer = Layer::Solid;
  floor->AddComponent<BoxCollider>()->SetSize({200, 1, 200});
  const auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  world.Step();
  const auto health = player->GetComponent<HealthComponent>();
  health->maxHealth = health->health = 1e9f;
  player->motor->held = true;  // or they would push him away
  for (int i = 0; i < state.range(0); ++i) {
    // Turning by 137.5 degrees each time spreads the gunners all round without lining them up:
    // number 1 stands at 137.5 degrees and 20.5 m, number 2 at 275 degrees and 21 m. With 50 of
    // them the last is 44.5 m away, still on the floor. The further half turn makes them face the
    // player.
    const Quaternion turn = Quaternion::Euler({0, i * 137.5f, 0});
    const auto gunner = world.Spawn("enemies/gunner/gunner", turn * Vector3(0, 0, 20 + i * 0.5f),
                                    turn * Quaternion::Euler({0, 180, 0}));
    gunner->GetComponent<DamageableBody>()->invulnerable = true;  // they hit one another, too
  }
  // Lets the fight get going, so that shots are already flying when the clock starts.
  world.Run(3);
  for (auto _ : state) world.Step();
  // Counted once, after the last frame; it tells how heavy the load was, not its average.
  state.counters["in the air"] = Object::FindObjectsOfType<Projectile>().size();
}

/// Frames of 1/60 s.
void ShotsInTheAir(benchmark::State& state, const char* weapon) {
  Range range(weapon);
  const auto item = range.gun->HeldWeapon();
  // All three are set, so that the speed is 30 whichever of them is used.
  item->projectileSpeed = item->projectileSpeedMin = item->projectileSpeedMax = 30;
  // Longer than the 60 frames, or one second, after which the shots are replaced, so they do not
  // run out of time while being measured.
  item->projectileLifetime = 5;
  item->accuracy = 0;
  int shots = 0;
  for (auto _ : state) {
    state.PauseTiming();
    // Despite its name the counter counts frames. At frame 0 and every 60th after it the old shots
    // are cleared and new ones fired, with the clock stopped, so only the step is timed.
    if (shots % 60 == 0) {
      const auto old = Object::FindObjectsOfType<Projectile>();
      for (Projectile& shot : Alive(old)) shot.Expire();
      // A pull may release several projectiles, so the pulls are fewer: at 8 each, 62 pulls put
      // 496 in the air. The division rounds down.
      for (int i = 0; i < 500 / item->projectilesPerShot; ++i) range.Fire();
    }
    ++shots;
    state.ResumeTiming();
    range.world.Step();
  }
}
BENCHMARK_CAPTURE(ShotsInTheAir, Finch, "weapons/finch")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShotsInTheAir, Heron, "weapons/heron")->Unit(benchmark::kMillisecond);

/// A frame of the player with a weapon in his hand, at rest or firing without end.
void InHand(benchmark::State& state, const char* weapon, bool fires) {
  World world;
  world.Create<ObjectPool>();
  world.Create<PauseController>();
  world.Create<ActionInputReader>()->gameObject->AddComponent<InputManager>();
  const auto level = world.Create<LevelManager>();
  level->gameplayActive = level->timeRunning = true;
  // The first place becomes a floor with its top at 0, the second a wall across the view 60 m
  // ahead, reaching up to 19.5 m. The sizes below are chosen by z.
  for (const Vector3 at : {Vector3(0, -0.5f, 0), Vector3(0, -0.5f, 60)}) {
    const auto wall = world.Create("Wall", at);
    wall->layer = Layer::Solid;
    wall->AddComponent<BoxCollider>()->SetSize(
        {200, at.z == 0 ? 1.f : 40.f, at.z == 0 ? 200.f : 1});
  }
  const auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  world.Step();
  const auto hand = player->GetEquipSlot(0);
  hand->Equip(Resources::Load<WeaponItem>(weapon));
  // Otherwise the weapon could run dry, and later frames would measure an empty one.
  CheatCommands::infiniteAmmo = true;
  world.Run(2);
  for (auto _ : state) {
    // An automatic weapon is held; the others need a new press for each shot, so they get one
    // every frame.
    if (fires) hand->HeldWeapon()->automatic ? hand->HoldTrigger() : hand->PressTrigger();
    world.Step();
  }
}
BENCHMARK_CAPTURE(InHand, AtRest, "weapons/flock", false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Flock, "weapons/flock", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Cicada, "weapons/cicada", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Hoopoe, "weapons/hoopoe", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Heron, "weapons/heron", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Lyrebird, "weapons/lyrebird", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(InHand, Starling, "weapons/starling", true)->Unit(benchmark::kMillisecond);

/// A pull of the trigger, with all that is seen of it at the muzzle.
void OneShot(benchmark::State& state) {
  Range range("weapons/finch");
  long made = 0;
  for (int shots = 0; auto _ : state) {
    // The counter is read on both sides of Fire alone, so what the run below allocates is left
    // out.
    const long before = allocations;
    range.Fire();
    // The first 10 pulls fill the pools and are not counted, which leaves 90 of the 100.
    if (++shots > 10) made += allocations - before;  // the pools are warm
    state.PauseTiming();
    // Time for the shot and its effects to pass before the next pull.
    range.world.Run(1.2f);
    state.ResumeTiming();
  }
  // The sum over the counted pulls, not a figure for each. The fixed number of iterations keeps it
  // comparable between runs.
  state.counters["allocations"] = double(made);
}
BENCHMARK(OneShot)->Unit(benchmark::kMicrosecond)->Iterations(100);

}  // namespace

// Benchmarks run in the order of registration, so the fight comes last although it is defined near
// the top.
BENCHMARK(Fight)->Arg(50)->Unit(benchmark::kMillisecond);

}  // namespace halvorn

BENCHMARK_MAIN();
