#include "halvorn/enemies/spawners/ScatterSpawner.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/spawners/PrefabSpawner.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/ListUtility.h"

namespace halvorn {

DESCRIBE(ScatterSpawner, FIELDS(interval, nearDistance, randomRotation, prefab, spawnPoints, count,
                                active, foresight))

void ScatterSpawner::Start() { timer_ = Random::Range(0.f, interval * 2 / 3); }

void ScatterSpawner::FixedUpdate() {
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  if (!active || !player || !level || !level->musicStarted || !LevelManager::CanAct()) return;
  const bool isNear =
      !IsPlayerHidden() && player->IsInCurrentArea(gameObject) &&
      Vector3::Distance(player->transform->Position(), transform->Position()) < nearDistance;
  timer_ = isNear ? timer_ + Time::fixedDeltaTime * ActorTuning::Haste() : interval / 2;
  if (timer_ <= interval) return;
  timer_ -= interval;
  Scatter();
}

void ScatterSpawner::Scatter() const {
  auto spots = spawnPoints;
  std::erase_if(spots, [](const auto& spot) { return !spot; });
  ListUtility::Shuffle(spots);
  for (int i = 0; i < std::min<int>(count, spots.size()); ++i) SpawnAt(spots[i]->Position());
  if (foresight >= 0) SpawnBeforePlayer();
}

void ScatterSpawner::SpawnAt(Vector3 place) const {
  const Quaternion turn = randomRotation ? Random::rotation() : Quaternion::Identity;
  const auto object = Instantiate(prefab, place, turn);
  if (!object) return;
  object->SetActive(true);
  if (const auto spawner = object->GetComponentInChildren<PrefabSpawner>())
    spawner->owner =
        GetComponentInParent<StunnableBody>();  // or nobody knows whose lightning it was
}

void ScatterSpawner::SpawnBeforePlayer() const {
  constexpr float kStep = 1, kDeepest = 4;  // metres
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  Vector3 way = player.motor->Velocity() * foresight;
  way.y = 0;
  const Vector3 feet = player.transform->Position() + Vector3::Up * kStep;
  for (const Vector3 place : {feet + way, feet})  // there may be a wall or an abyss before him
    if (!Physics::Linecast(feet, place, kSolidLayers))
      if (const RaycastHit floor = Physics::Raycast(place, Vector3::Down, kDeepest, kSolidLayers))
        return SpawnAt(floor.point);
}

}  // namespace halvorn
