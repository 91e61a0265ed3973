// A fight with each great machine, everything in the air, without drawing: below 2 ms a frame.
//
// In a Duel somebody shoots at them for a minute. Parts that break off are the expensive moment: no
// frame over 10 ms.
#include <optional>

#include "bench/Frames.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

/// Part after part; nobody dies.
void Fight(benchmark::State& state, const char* scene) {
  World world;
  SceneManager::LoadSceneNow(scene);
  const auto frame = [&] {
    PlayerCharacter::Instance()->damageHandler->ResetHealth();
    world.Step();
  };
  frame();
  const auto machines = EnemyBase::LiveEnemies();
  for (const auto& machine : machines)
    if (!machine->IsHalted()) machine->Announce();
  for (int i = 0; i < 900; ++i) frame();
  if (machines.empty() || !machines[0]->CurrentPart()) return state.SkipWithError("Nobody fights");
  for (auto _ : state) frame();
}

void Duel(benchmark::State& state, const char* scene) {
  World world;
  Ref<PlayerCharacter> player;
  std::optional<Wanderer> wanderer;
  FrameWatch watch(state);
  for (auto _ : state) {
    if (!player || LevelManager::IsLevelOver()) {  // he begins, or has won
      state.PauseTiming();
      SceneManager::LoadSceneNow(scene);
      Random::InitState(1);
      world.Run(0.2f);
      player = PlayerCharacter::Instance();
      player->runMode = true;
      wanderer.emplace(1);
      state.ResumeTiming();
    }
    player->damageHandler->ResetHealth();
    wanderer->Act();
    watch.Step(world);
  }
}
BENCHMARK_CAPTURE(Fight, HalfRing, "great/duel")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, HalfRings, "great/duel-pair")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, Ball, "great/duel-ball")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, Kettle, "great/duel-kettle")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, Serpent, "great/serpent")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, Walker, "great/walker")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, Chandelier, "great/chandelier")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Duel, HalfRings, "great/duel-pair")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3600);
BENCHMARK_CAPTURE(Duel, Walker, "great/walker")->Unit(benchmark::kMillisecond)->Iterations(3600);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();
