#include "halvorn/enemies/spawners/ScatterSpawner.h"

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/ListUtility.h"

namespace halvorn {

DESCRIBE(ScatterSpawner,
         FIELDS(interval, nearDistance, randomRotation, prefab, spawnPoints, count, active))

void ScatterSpawner::Start() { timer_ = Random::Range(0.f, interval * 2 / 3); }

void ScatterSpawner::FixedUpdate() {
  const auto level = LevelManager::Instance();
  const auto player = PlayerCharacter::Instance();
  if (!active || !player || !level || !level->musicStarted || !LevelManager::CanAct()) return;
  const bool isNear =
      !IsPlayerHidden() && player->IsInCurrentArea(gameObject) &&
      Vector3::Distance(player->transform->Position(), transform->Position()) < nearDistance;
  timer_ = isNear ? timer_ + Time::fixedDeltaTime : interval / 2;
  if (timer_ <= interval) return;
  timer_ -= interval;
  Scatter();
}

void ScatterSpawner::Scatter() const {
  auto spots = spawnPoints;
  std::erase_if(spots, [](const auto& spot) { return !spot; });
  ListUtility::Shuffle(spots);
  for (int i = 0; i < std::min<int>(count, spots.size()); ++i) {
    const Quaternion turn = randomRotation ? Random::rotation() : Quaternion::Identity;
    if (const auto object = Instantiate(prefab, spots[i]->Position(), turn))
      object->SetActive(true);
  }
}

}  // namespace halvorn
