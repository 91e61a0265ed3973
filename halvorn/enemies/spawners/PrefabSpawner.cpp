/*
 * What appears here waits for the pulse beside it to settle, and one of two callbacks then does
 * the work. Start binds SpawnPrefab for a fixed prefab; Setup binds SpawnModule for an actor of
 * the roster, at a spot of the level. If that actor is already in the level, Leave passes its
 * state to the newcomer and then removes the old one. Both ways end in Alert.
 */
#include "halvorn/enemies/spawners/PrefabSpawner.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/effects/movers/ScalePulseSequence.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/Successor.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(PrefabSpawner, FIELDS(prefab, alwaysSeesPlayer))

void PrefabSpawner::Start() {
  // Without a prefab it must leave the pulse alone, or it would replace the callback that Setup
  // has bound.
  if (!prefab) return;
  if (const auto pulse = GetComponent<ScalePulseSequence>())
    pulse->onSettled = Bind<&PrefabSpawner::SpawnPrefab>(this);
}

void PrefabSpawner::Setup(Ref<ModuleIdentity> module, Ref<SpatialGridTag> spot,
                          Ref<StunnableBody> mover) {
  module_ = module;
  mover_ = mover;
  // Kept apart from mover_, which becomes empty when the mover is gone: SpawnModule can still tell
  // a lost mover from an actor that had none.
  moves_ = bool(mover);
  anchor_ = spot;
  transform->SetPosition(spot->transform->Position());
  if (const auto pulse = GetComponent<ScalePulseSequence>())
    pulse->onSettled = Bind<&PrefabSpawner::SpawnModule>(this);
}

/// A machine would throw whoever stands there onto its head.
void PrefabSpawner::Update() {
  const auto pulse = module_ ? GetComponent<ScalePulseSequence>() : nullptr;
  // Written anew each frame, so the pulse is let go once the player has stepped aside.
  if (pulse) pulse->isHeld = WorldItem::WouldEnclosePlayer(transform->Position());
}

void PrefabSpawner::SetOwner(Ref<StunnableBody> owner) {
  owner_ = owner;
  // The words are taken now, while there is an owner to ask; SpawnPrefab uses them if he is gone
  // by then.
  if (owner) ownerAs_ = {owner->GetLocalizedName(), owner->GetLocalizedDescription()};
}

void PrefabSpawner::SpawnPrefab() {
  const auto spawned = Instantiate(prefab, transform->Position(), Quaternion::Identity);
  spawned->SetActive(true);
  if (const auto blast = spawned->GetComponent<Explosion>()) {
    blast->SetSource(owner_, {});
    if (!owner_) blast->SetOwnerWords(ownerAs_);
  }
  Alert(*spawned);
}

/// The level would be won if one left before the other counts, and later both would be counted.
static Routine Leave(Ref<StunnableBody> from, Ref<StunnableBody> to) {
  co_await EndOfFrame();
  // The old one may have been destroyed while this waited.
  if (!from) co_return;
  // Moving doesn't heal: 30 left of 100 stay 30, while a newcomer that has 20 keeps its 20.
  if (to && to->damageBody && from->damageBody)
    to->damageBody->health = std::min(to->damageBody->health, from->damageBody->health);
  const auto parts = to ? to->GetComponents<Behaviour>() : std::vector<Ref<Behaviour>>();
  for (Behaviour& part : Alive(parts))
    if (auto* successor = dynamic_cast<Successor*>(&part)) successor->TakeAfter(*from->gameObject);
  Object::Destroy(from->transform->Root()->gameObject);
  if (const auto level = LevelManager::Instance()) --level->machinesBeaten;  // it only moved
}

void PrefabSpawner::SpawnModule() {
  if (!anchor_) return;  // its room is gone
  // Whoever has won meanwhile has nobody left to beat.
  if (LiveActorRegistry::LastHasFallen() || LevelManager::IsLevelOver()) return;
  // A mover that fell during the announcement doesn't rise again at the new spot.
  if (moves_ && !(mover_ && mover_->IsAlive())) return;
  const auto spawned = module_->AppearAt(*anchor_->transform);
  spawned->SetActive(true);
  const auto body = spawned->GetComponentInChildren<StunnableBody>();
  if (body && anchor_->owner) anchor_->owner->bodies.push_back(body);
  // The newcomer runs this, so it doesn't depend on how long this spawner lasts.
  if (body && mover_) body->StartCoroutine(Leave(mover_, body));
  Alert(*spawned);
}

/// It would fire at walls if it saw through them: so it is only told, and comes.
void PrefabSpawner::Alert(GameObject& spawned) const {
  const auto player = PlayerCharacter::Instance();
  const auto tracker = spawned.GetComponentInChildren<TargetTracker>();
  if (alwaysSeesPlayer && player && tracker) tracker->SetTarget(player->body);
}

}  // namespace halvorn
