#include "halvorn/enemies/spawners/PrefabSpawner.h"

#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/ModuleIdentity.h"

namespace halvorn {

DESCRIBE(PrefabSpawner, FIELDS(prefab, alwaysSeesPlayer))

void PrefabSpawner::Start() {
  if (!prefab) return;
  if (const auto pulse = GetComponent<ScalePulseSequence>())
    pulse->onSettled = Bind<&PrefabSpawner::SpawnPrefab>(this);
}

void PrefabSpawner::Setup(Ref<ModuleIdentity> module, Ref<SpatialGridTag> spot) {
  module_ = module;
  anchor_ = spot;
  transform->SetPosition(spot->transform->Position());
  if (const auto pulse = GetComponent<ScalePulseSequence>())
    pulse->onSettled = Bind<&PrefabSpawner::SpawnModule>(this);
}

void PrefabSpawner::SpawnPrefab() {
  const auto spawned = Instantiate(prefab, transform->Position(), Quaternion::Identity);
  spawned->SetActive(true);
  Alert(*spawned);
}

void PrefabSpawner::SpawnModule() {
  if (!anchor_) return;  // its room is gone
  const Transform& place = *anchor_->transform;
  const auto original = module_->DefinitionObject();
  const bool isTurned = module_->HasTag(ActorTag::Anywhere);
  const auto spawned = Instantiate(original, place.Position(),
                                   isTurned ? place.Rotation() : original->transform->Rotation());
  spawned->SetActive(true);
  const auto body = spawned->GetComponentInChildren<StunnableBody>();
  if (body && anchor_->owner) anchor_->owner->bodies.push_back(body);
  Alert(*spawned);
}

/// It would fire at walls if it saw through them: so it is only told, and comes.
void PrefabSpawner::Alert(GameObject& spawned) const {
  const auto player = PlayerCharacter::Instance();
  const auto tracker = spawned.GetComponentInChildren<TargetTracker>();
  if (alwaysSeesPlayer && player && tracker) tracker->SetTarget(player->body);
}

}  // namespace halvorn
