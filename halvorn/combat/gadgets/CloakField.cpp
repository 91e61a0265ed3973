/*
 * Hides the player and suppresses his noise for a set time, with at most one field in charge of
 * it. Activate claims current_ and starts the clock; End destroys the object, and OnDestroy
 * uncovers him and gives the claim back. In between, DropCloak and RearmAfterDelay show him and
 * hide him again, by way of SetHidden.
 */
#include "halvorn/combat/gadgets/CloakField.h"

#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(CloakField, FIELDS(cloakSound, rearmDelay, duration, cloaks), CALLS(Activate))

void CloakField::Activate() {
  SoundEventManager::PostEvent(cloakSound, gameObject);
  if (!cloaks || Current()) return;
  current_ = this;
  ApplyCloak();
  StartCoroutine(SceneObjectUtility::DelayRoutine(Bind<&CloakField::End>(this), duration));
}

void CloakField::ApplyCloak() { SetHidden(true); }
void CloakField::DropCloak() {
  // Or a delay still running would hide him again.
  StopCoroutine(rearmRoutine_);
  SetHidden(false);
}

void CloakField::SetHidden(bool hidden) {
  const auto player = PlayerCharacter::Instance();
  // Without a change nothing is done, so hiding twice is harmless.
  if (!player || hiding_ == hidden) return;
  hiding_ = player->noiseSuppressed = hidden;
  if (const auto view = GetComponent<ViewEffects>()) view->SetEnabled(hidden);
  for (const auto& slot : player->GetOwnSequence())
    if (const auto model = slot->Model()) model->JoinCloak();
  const auto grip = player->jumpAbility ? player->jumpAbility->ShownLedgeEffect() : nullptr;
  if (const auto hands = grip ? grip->GetComponent<ItemViewModel>() : nullptr) hands->JoinCloak();
}

void CloakField::RearmAfterDelay() {
  // Each call starts the delay afresh: with a delay of 2, calls at 0 and 1 second hide him at 3.
  StopCoroutine(rearmRoutine_);
  rearmRoutine_ = StartCoroutine(
      SceneObjectUtility::DelayRoutine(Bind<&CloakField::ApplyCloak>(this), rearmDelay));
}

void CloakField::End() { Destroy(Ref<Object>(gameObject)); }

void CloakField::OnDestroy() {
  // A field that was only heard must not uncover him while another one hides him.
  if (Current() != Ref<CloakField>(this)) return;
  DropCloak();
  current_ = nullptr;
}

}  // namespace halvorn
