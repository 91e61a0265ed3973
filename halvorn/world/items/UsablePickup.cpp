/*
 * Heals the player at one use and then shows itself as used. Use first turns away a player in full
 * health, then heals him, reports what he gained and at last changes the object, which stays in
 * place without its map icon.
 */
#include "halvorn/world/items/UsablePickup.h"

#include "engine/animation/Animator.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(UsablePickup, FIELDS(removedObjects, usedColliders))

void UsablePickup::Start() {
  // Its own texture is handed back to it, so only the colour changes.
  if (const auto sign = GetComponent<MapIconView>())
    sign->SetIcon(sign->iconTexture, GameSettings::Instance()->swapColorB);
}

std::string UsablePickup::GetPromptText() const { return Localizer::Translate("Heal", kHudTexts); }

/// Whoever lacks nothing leaves it for later.
static bool Refuses(const PlayerDamageHandler& life) {
  if (!life.IsFull()) return false;
  SoundLibrary::PlayDenied();
  ShowNotice(Localizer::Translate("You are well", kHudTexts));
  return true;
}

void UsablePickup::Use() {
  const auto& life = PlayerCharacter::Instance()->damageHandler;
  // The flag is asked first, so an empty one makes no denied sound. A refusal leaves it false, and
  // the player can come back when he is hurt.
  if (used || Refuses(*life)) return;
  // Set before the healing, so that a further call finds it used and does nothing.
  used = true;
  FirstEncounterTracker::Mention(CaptionSettings::Instance()->healed);
  HidePrompt();
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  // The notice gives the real gain and not pickupAmount: from 90 to 100 it says 10.
  const float before = life->health;
  // With no difficulty chosen, the default values of DifficultyLevel count.
  life->Heal((difficulty ? *difficulty : DifficultyLevel()).pickupAmount);
  HudManager::ShowLocalizedNotice(life->health - before);
  SoundLibrary::PlayPickUp(gameObject);
  SoundEventManager::PostEvent("Healed", gameObject);  // as whatever else heals
  if (const auto inventory = RunInventory::Instance())
    inventory->IncrementCounter(FindKind::Pickup);
  if (const auto icon = GetComponent<MapIconView>()) icon->DestroyWithIcon();
  if (const auto animator = GetComponentInChildren<Animator>()) animator->SetTrigger("Use");
  if (const auto probe = GetComponentInChildren<AimProbe>()) probe->SetEnabled(false);
  for (const auto& removed : removedObjects) Destroy(removed);
  for (Collider& collider : Alive(usedColliders)) collider.SetEnabled(true);
  if (const auto mark = GetComponent<IndicatorTarget>()) mark->hidden = true;
}

}  // namespace halvorn
