// What a large level costs while it is built and while it is played. It has to stand within a
// second of processor time, no frame of which may take over 20 ms. A frame with a hundred machines
// costs at most 2 ms, however many rooms there are, drawing aside.
//
// MeetNewRooms tells how much of a player's tenth level is still new to him: a fifth at least.
//
// ChangeColours paints the place where a level is chosen in those of the next one, in one frame: 4
// ms at most.
//
// DrawALevel turns round in each of twenty rooms: as they are built, and with all merged that never
// moves.

#include <set>

#include "bench/Frames.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NodePath.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/modules/ModulePlacer.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/level/rooms/RoomMeshBaker.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {
namespace {

/// A level of the last floor of a run's first part, or of the first.
struct Level {
  ContentRoller choice;
  Ref<LevelManager> manager;
  double longestFrame = 0;  ///< milliseconds, while it was built

  Level(World& world, int seed, const char* floor, bool merged = false)
      : choice(seed, 1, Resources::Load<FloorDefinition>(floor),
               Resources::Load<RewardDefinition>("levels/kiln")),
        manager(world.Spawn("levels/level-manager")->GetComponent<LevelManager>()) {
    manager->levelChoice = &choice;
    manager->GetComponent<RoomMeshBaker>()->SetEnabled(merged);
    manager->BeginLevel();
    while (!manager->IsFilled()) {
      const double begin = ProcessorTime();
      world.Step();
      longestFrame = std::max(longestFrame, ProcessorTime() - begin);
    }
  }
  ~Level() { Object::DestroyImmediate(manager->gameObject); }
};

void Prepare(World& world) {
  world.Create<LookAtDirector>();
  world.Spawn("levels/roster");
}

void BuildALargeLevel(benchmark::State& state, bool merged) {
  World world;
  Prepare(world);
  Level(world, 1, "levels/large");  // reads what is on the disk
  double longest = 0;
  int seed = 1;
  for (auto _ : state) {
    const Level level(world, ++seed, "levels/large", merged);
    longest = std::max(longest, level.longestFrame);
  }
  state.counters["longest frame, ms"] = longest;
}
BENCHMARK_CAPTURE(BuildALargeLevel, AsBuilt, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BuildALargeLevel, Merged, true)->Unit(benchmark::kMillisecond);

void ChangeColours(benchmark::State& state) {
  World world;
  SceneManager::LoadSceneNow("run");
  world.Run(1);
  bool isRose = false;
  for (auto _ : state) Palette::UseKey((isRose = !isRose) ? "rose" : "moss");
}
BENCHMARK(ChangeColours)->Unit(benchmark::kMillisecond);

/// Players who come to the sixth floor in each of their runs.
void MeetNewRooms(benchmark::State& state) {
  constexpr int kPlayers = 100, kLevels = 10, kFloors = 6;
  World world;
  Prepare(world);
  const auto settings = ContentRollSettings::Instance();
  double rooms = 0, fresh = 0;
  for (auto _ : state)
    for (int player = 1; player <= kPlayers; ++player) {
      std::set<Ref<Room>> known;
      for (int level = 0; level < kLevels; ++level) {
        const int seed = player * 1000 + level, floor = level % kFloors;
        ContentRoller choice(seed, floor + 1, settings->floorDefinitions[floor],
                             settings->contentPool[seed * 7 % settings->contentPool.size()]);
        const auto manager = world.Spawn("levels/level-manager")->GetComponent<LevelManager>();
        manager->levelChoice = &choice;
        manager->BeginLevel();
        while (manager->stage < LevelManager::Stage::Placed) world.Step();
        for (const ModulePlacer& slot : Alive(manager->moduleSlots)) {
          const bool isNew = known.insert(slot.chosenModule).second;
          if (level + 1 < kLevels) continue;
          ++rooms;
          fresh += isNew;
        }
        Object::DestroyImmediate(manager->gameObject);
      }
    }
  state.counters["new, %"] = 100 * fresh / rooms;
}
BENCHMARK(MeetNewRooms)->Unit(benchmark::kMillisecond)->Iterations(1);

/// A player among a hundred machines.
void PlayALevel(benchmark::State& state, const char* floor) {
  World world;
  SceneManager::LoadSceneNow("start");
  Prepare(world);
  const Level built(world, 3, floor);
  const auto level = built.manager;
  std::vector<Ref<ActorSpawnPoint>> spots;
  for (const Room& room : Alive(level->levelRooms))
    spots.insert(spots.end(), room.actorSpawnPoints.begin(), room.actorSpawnPoints.end());
  world.Spawn("player/player", spots[0]->transform->Position());
  for (int i = 1; i <= 100; ++i)
    world.Spawn("range/dome", spots[i % spots.size()]->transform->Position());
  level->gameplayActive = level->timeRunning = true;
  world.Run(1);
  for (auto _ : state) world.Step();
  state.counters["rooms"] = static_cast<double>(level->levelRooms.size());
}
BENCHMARK_CAPTURE(PlayALevel, Small, "levels/floor-1")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PlayALevel, Large, "levels/large")->Unit(benchmark::kMicrosecond);

enum class Machines { None, Asleep, Hunting };

/// A player whom a hundred machines are after through a large level, or all sleep there.
void HuntInALevel(benchmark::State& state, Machines machines) {
  World world;
  SceneManager::LoadSceneNow("start");
  Prepare(world);
  const Level built(world, 3, "levels/large");
  const auto level = built.manager;
  std::vector<Vector3> spots, nodes;
  for (const Room& room : Alive(level->levelRooms)) {
    for (const auto& spot : room.actorSpawnPoints) spots.push_back(spot->transform->Position());
    for (const auto& node : room.navNodes) nodes.push_back(node->transform->Position());
  }
  const auto player = world.Spawn("player/player", spots[0])->GetComponent<PlayerCharacter>();
  player->damageHandler->maxHealth = player->damageHandler->health = 1e9f;
  CheatCommands::roomCullingDisabled = machines == Machines::Hunting;
  for (int i = 1; i <= 100 && machines != Machines::None; ++i) {
    const bool flies = i % 2 == 0;
    const auto& places = flies ? nodes : spots;
    const char* kind = flies        ? "enemies/dart/dart"
                       : i % 4 == 1 ? "enemies/runner/runner"
                                    : "enemies/gunner/gunner";
    const auto machine = world.Spawn(kind, places[(1 + i * 7) % places.size()]);
    machine->GetComponent<TargetTracker>()->forgetTime = 1e9f;
  }
  level->gameplayActive = level->timeRunning = true;
  for (Room& room : Alive(level->levelRooms)) {
    if (machines == Machines::Hunting)
      room.Activate(true);
    else
      room.Deactivate(true);
  }
  world.Run(1);
  if (machines == Machines::Hunting) StunnableBody::AlertActorsWithin(player->body, 1e9f);
  world.Run(3);
  for (auto _ : state) world.Step();
  CheatCommands::roomCullingDisabled = false;
}
BENCHMARK_CAPTURE(HuntInALevel, Nobody, Machines::None)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(HuntInALevel, AHundredAsleep, Machines::Asleep)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(HuntInALevel, AHundred, Machines::Hunting)->Unit(benchmark::kMicrosecond);

/// The way from one end of a large level to the other; 100 microseconds at most.
void FindAWay(benchmark::State& state) {
  World world;
  SceneManager::LoadSceneNow("start");
  Prepare(world);
  const Level built(world, 3, "levels/large");
  const auto& nodes = built.manager->navNodes;
  std::size_t from = 0, steps = 0, searches = 0;
  for (auto _ : state) {
    from = (from + 7) % nodes.size();
    steps += NodePath::Find(nodes[from], nodes[(from + nodes.size() / 2) % nodes.size()]).size();
    ++searches;
  }
  state.counters["nodes"] = static_cast<double>(nodes.size());
  state.counters["steps"] = static_cast<double>(steps) / static_cast<double>(searches);
}
BENCHMARK(FindAWay)->Unit(benchmark::kMicrosecond);

void DrawALevel(benchmark::State& state, bool merged) {
  World world;
  Screen::OpenOffscreen(1280, 720);
  SceneManager::LoadSceneNow("start");
  const auto sun = world.Create<Light>();
  sun->type = LightType::Directional;
  sun->transform->SetEulerAngles({22, 118, 0});
  Prepare(world);
  const Level built(world, 3, "levels/large", merged);
  const auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  const auto& rooms = built.manager->levelRooms;
  int view = 0;
  for (auto _ : state) {
    const Room& room = *rooms[view / 4 % rooms.size()];
    player->motor->SetPosition(room.transform->Position());
    player->cameraRig->SnapRotation({0, 90.f * (view++ % 4)});
    world.Step();
    benchmark::DoNotOptimize(Screen::ReadPixels());  // waits until it is drawn
  }
  state.counters["renderers"] = static_cast<double>(Renderer::All().size());
  Screen::Close();
}
BENCHMARK_CAPTURE(DrawALevel, AsBuilt, false)->Unit(benchmark::kMillisecond)->Iterations(80);
BENCHMARK_CAPTURE(DrawALevel, Merged, true)->Unit(benchmark::kMillisecond)->Iterations(80);

}  // namespace
}  // namespace halvorn

BENCHMARK_MAIN();
