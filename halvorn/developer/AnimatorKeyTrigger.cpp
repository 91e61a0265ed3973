/*
 * Sets an animator trigger in every frame in which its number key is held; a key whose trigger has
 * no name does nothing.
 */
#include "halvorn/developer/AnimatorKeyTrigger.h"

#include "engine/animation/Animator.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(AnimatorKeyTrigger, FIELDS(animator, firstTrigger, secondTrigger), MUST_HAVE(animator))

void AnimatorKeyTrigger::Update() {
  if (!animator) return;
  if (!firstTrigger.empty() && Input::GetKey(KeyCode::Alpha1)) animator->SetTrigger(firstTrigger);
  if (!secondTrigger.empty() && Input::GetKey(KeyCode::Alpha2)) animator->SetTrigger(secondTrigger);
}

}  // namespace halvorn
