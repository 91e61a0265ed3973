/*
 * Runs a pad that throws the player up when he enters its trigger and heals him at intervals.
 * While alerts are suppressed it is dead: ShowState changes its look, and whoever enters is
 * remembered until the alerts return or he leaves.
 */
#include "halvorn/world/zones/AlertMaterialSwap.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/effects/triggers/TimedParticleReplay.h"
#include "halvorn/effects/triggers/TriggerSoundEvent.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(AlertMaterialSwap, FIELDS(alertMaterial, beat, sound, rewardInterval, reward),
         NEEDS(Renderer))

static bool IsDead() {
  // Without an alert manager the pad counts as live.
  const auto alerts = LevelAlertManager::Instance();
  return alerts && alerts->IsSuppressed();
}

void AlertMaterialSwap::Awake() {
  renderer_ = GetComponent<Renderer>();
  if (renderer_) normalMaterials_ = renderer_->sharedMaterials();
  LevelAlertManager::IndicatorChanged.AddListener(Bind<&AlertMaterialSwap::ShowState>(this),
                                                  {.alwaysActive = true});
}

void AlertMaterialSwap::ShowState() {
  const bool isDead = IsDead();
  if (beat) beat->SetEnabled(!isDead);
  if (sound) sound->SetEnabled(!isDead);
  if (renderer_)
    renderer_->SetMaterials(isDead && alertMaterial
                                ? std::vector(normalMaterials_.size(), alertMaterial)
                                : normalMaterials_);
  // He is already inside and won't enter again, so the throw he missed comes now.
  if (isDead || !waiting_) return;
  if (sound) SoundEventManager::PostEvent(sound->soundEvent, sound->gameObject);
  Throw(*waiting_);
}

void AlertMaterialSwap::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player) return;
  if (!IsDead()) return Throw(*player);
  waiting_ = player;
  WorldItem::ExplainAll(WorldItemKind::Blind);
}

void AlertMaterialSwap::OnTriggerExit(Collider& other) {
  if (PlayerCharacter::WhoseBody(other)) waiting_ = {};
}

void AlertMaterialSwap::Throw(PlayerCharacter& player) {
  player.ThrowUp();
  // Only the healing is limited: with an interval of 20, a heal at 100 allows the next from 120,
  // while a throw at 110 just lifts him.
  if (Time::time < nextAllowedTime_) return;
  nextAllowedTime_ = Time::time + rewardInterval;
  player.damageHandler->Heal(reward);
}

}  // namespace halvorn
