/*
 * Carries the player along while he is in the trigger, and goes dead while the level's alerts are
 * suppressed. Start finds the renderer beside it, keeps its material and listens for changes of
 * the indicator; RefreshLook then swaps material, tint and sound. The push asks IsSuppressed for
 * itself in OnTriggerStay, so it doesn't depend on RefreshLook having run.
 */
#include "halvorn/world/zones/ColliderMaterialSetup.h"

#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/world/items/WorldItem.h"
#include "halvorn/world/zones/TagTriggerRelay.h"

namespace halvorn {

DESCRIBE(ColliderMaterialSetup, FIELDS(pushVector, suppressedMaterial))

static bool IsSuppressed() {
  const auto alerts = LevelAlertManager::Instance();
  return alerts && alerts->IsSuppressed();
}

void ColliderMaterialSetup::Start() {
  if (const auto collider = GetComponent<Collider>()) collider->SetTrigger(true);
  const auto parent = transform->Parent();
  const auto look = parent ? parent->Find("Look") : nullptr;
  if (look) renderer_ = look->GetComponent<Renderer>();
  // Kept before RefreshLook first runs, since that may already put the suppressed material in its
  // place.
  if (renderer_) savedMaterial_ = renderer_->sharedMaterial();
  LevelAlertManager::IndicatorChanged.AddListener(Bind<&ColliderMaterialSetup::RefreshLook>(this),
                                                  {.alwaysActive = true});
  RefreshLook();
}

void ColliderMaterialSetup::RefreshLook() {
  if (renderer_)
    renderer_->SetMaterial(IsSuppressed() && suppressedMaterial ? suppressedMaterial
                                                                : savedMaterial_);
  if (const auto tint = GetComponent<TagTriggerRelay>()) tint->SetEnabled(!IsSuppressed());
  if (const auto sound = GetComponent<AudioSource>()) sound->SetEnabled(!IsSuppressed());
}

void ColliderMaterialSetup::OnTriggerStay(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player) return;
  if (IsSuppressed()) return WorldItem::ExplainAll(WorldItemKind::Blind);
  // The default 0.1 along x makes 0.001 metres a step at time scale 1, and half of that at 0.5.
  player->hub->ForceImpact.Send(transform->TransformVector(pushVector / 100 * Time::timeScale));
}

}  // namespace halvorn
