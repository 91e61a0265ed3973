/*
 * Places copies of a prefab at randomly picked spots in a steady rhythm while the player is near.
 * FixedUpdate runs the clock and calls Scatter when an interval is full. Scatter sends each spot
 * either straight to SpawnAt or through SpawnOnFloor, which first looks for ground and its slope,
 * and may add one more in his path. SpawnAt makes each copy and passes on the body that owns this
 * spawner.
 */
#include "halvorn/enemies/spawners/ScatterSpawner.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(ScatterSpawner,
         FIELDS(interval, nearDistance, randomRotation, prefab, spawnPoints, count, onFloor, active,
                foresight),
         MUST_HAVE(prefab, spawnPoints))

void ScatterSpawner::Start() {
  // With an interval of 5 the clock starts between 0 and 3.3. That counts only if he is near at
  // once, as a step without him sets it to half.
  timer_ = Random::Range(0.f, interval * 2 / 3);
  if (count <= 0 && foresight < 0) Log::Error("It spawns nothing without a count", this);
}

void ScatterSpawner::FixedUpdate() {
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  if (!active || !player || !level || !level->musicStarted || !LevelManager::CanAct()) return;
  const bool isNear =
      !IsPlayerHidden() && player->IsInCurrentArea(gameObject) &&
      Vector3::Distance(player->transform->Position(), transform->Position()) < nearDistance;
  // Away from him the clock waits at half: with an interval of 5, he has 2.5 counted seconds after
  // coming near.
  timer_ = isNear ? timer_ + Time::fixedDeltaTime * ActorTuning::Haste() : interval / 2;
  if (timer_ <= interval) return;
  // Keeps what ran over, so that the rhythm doesn't drift.
  timer_ -= interval;
  Scatter();
}

void ScatterSpawner::Scatter() const {
  auto spots = spawnPoints;
  std::erase(spots, nullptr);
  ListUtility::Shuffle(spots);
  int left = count;
  for (const auto& spot : spots) {
    if (left == 0) break;
    const Vector3 place = spot->Position();
    if (!onFloor) SpawnAt(place, Quaternion::Identity);
    // A spot without floor doesn't use up the count, so the next one in the shuffled order is
    // tried instead.
    if (!onFloor || SpawnOnFloor(place)) --left;
  }
  if (foresight >= 0) SpawnBeforePlayer();
}

void ScatterSpawner::SpawnAt(Vector3 place, Quaternion turn, Ref<Transform> lift) const {
  const auto object = Instantiate(prefab, place, randomRotation ? Random::rotation() : turn, lift);
  if (!object) return;
  object->SetActive(true);
  // Or nobody knows whose lightning it was, or whose fire.
  const auto owner = GetComponentInParent<StunnableBody>();
  if (const auto spawner = object->GetComponentInChildren<PrefabSpawner>())
    spawner->SetOwner(owner);
  if (const auto zone = object->GetComponentInChildren<AreaDamageActor>()) zone->sourceBody = owner;
}

/// As the floor lies there, or half of a disc would be in the hill. Upright on steps and edges.
static Quaternion SlopeOf(const RaycastHit& floor) {
  constexpr float kWide = 1.5f, kUneven = 0.2f;  // metres
  const Quaternion slope = Quaternion::FromToRotation(Vector3::Up, floor.normal);
  const Vector3 above = floor.normal * kUneven;
  // One miss in four is enough to stay upright. Each ray ends 0.2 m below the slope's plane, so a
  // drop of 0.3 m there counts as an edge.
  for (const Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left, Vector3::Right})
    if (!Physics::Raycast(floor.point + slope * way * kWide + above, -floor.normal, 2 * kUneven,
                          kFirmLayers))
      return Quaternion::Identity;
  return slope;
}

bool ScatterSpawner::SpawnOnFloor(Vector3 place) const {
  constexpr float kDeepest = 4;  // metres from one above it
  const RaycastHit floor =
      Physics::Raycast(place + Vector3::Up, Vector3::Down, kDeepest, kFirmLayers);
  if (floor) SpawnAt(floor.point, SlopeOf(floor), SceneObjectUtility::CarrierOf(floor));
  return bool(floor);
}

void ScatterSpawner::SpawnBeforePlayer() const {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  // At 6 m/s and a foresight of 1.5 the place is 9 m ahead; height is dropped, so a jump doesn't
  // lift it.
  Vector3 way = player.motor->Velocity() * foresight;
  way.y = 0;
  const Vector3 feet = player.transform->Position();
  // His own place comes second, for when the way ahead is barred or has no floor; the first
  // success ends it.
  for (const Vector3 place : {feet + way, feet})  // there may be a wall or an abyss before him
    if (!Physics::Linecast(feet + Vector3::Up, place + Vector3::Up, kSolidLayers) &&
        SpawnOnFloor(place))
      return;
}

}  // namespace halvorn
