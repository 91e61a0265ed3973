/*
 * Lets the player take a key: Use tells him what it is good for, counts it for him and for the
 * run, removes its map icon and at last sets off whatever is wired to onTaken. Update hides its
 * indicator once it is used or IsOfUse finds nothing left to open.
 */
#include "halvorn/world/items/TimedTargetToggler.h"

#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/pickups/ItemPickup.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(TimedTargetToggler, FIELDS(takenEffect, onTaken))

std::string TimedTargetToggler::GetPromptText() const {
  return Localizer::Translate("Take the key", kHudTexts);
}

bool TimedTargetToggler::IsOfUse() const {
  const auto level = LevelManager::Instance();
  // Without a level it counts as useful. With no seals left, one wired call is enough to keep it
  // so.
  return !level || level->CountSeals() > 0 || !onTaken.calls.empty();
}

/// Nobody is led to one in vain.
void TimedTargetToggler::Update() {
  if (const auto mark = GetComponent<IndicatorTarget>()) mark->hidden = used || !IsOfUse();
}

void TimedTargetToggler::Use() {
  if (used) return;
  if (IsOfUse()) FirstEncounterTracker::Mention(CaptionSettings::Instance()->keyTaken);
  HidePrompt();
  // A key that opens nothing can still be taken and counts like any other; only the notice
  // differs, and no caption comes.
  ShowNotice(Localizer::Translate(IsOfUse() ? "It opens a sealed way" : "All sealed ways are open",
                                  kHudTexts));
  PlayerCharacter& player = *PlayerCharacter::Instance();
  ++player.flaggedItemCount;
  const Ref<Transform> shown = hideOnUse ? hideOnUse->transform : transform;
  ItemPickup::ShowTaken(takenEffect, shown->Position(), player);
  SoundLibrary::PlayKeyPickUp(gameObject);
  if (const auto inventory = RunInventory::Instance()) inventory->IncrementCounter(FindKind::Key);
  if (const auto icon = GetComponent<MapIconView>()) icon->DestroyWithIcon();
  Finish();
  onTaken.Invoke();
}

}  // namespace halvorn
