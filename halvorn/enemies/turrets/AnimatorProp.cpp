/*
 * Runs a turret through a cycle of sleeping, waiting shut and standing open. Update moves the
 * clock and picks the next state, and Turn enters it, which resets the clock and sets lid and
 * armour together. Halfway through the shut time Update starts Volley, which runs beside it as a
 * coroutine and breaks off once the lid opens. SetHeldOpen cuts in from outside and halts the
 * cycle.
 */
#include "halvorn/enemies/turrets/AnimatorProp.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(AnimatorProp,
         FIELDS(closedTime, openTime, volleyRange, volleyInterval, triggerDistance, firePoints,
                weapon, warning, openSound, closeSound, warnSound),
         CALLS(SetHeldOpen), MUST_HAVE(firePoints))

void AnimatorProp::Awake() {
  HummingPart::Awake();
  body_ = GetComponentInChildren<DamageableBody>();
  animator_ = GetComponent<Animator>();
  if (!weapon) weapon = GetComponent<WeaponController>();
  // No Turn has run yet, so the shut state has to be put on the body here.
  if (body_) body_->invulnerable = true;
}

void AnimatorProp::Turn(State state) {
  state_ = state;
  timer_ = 0;
  volleyFired_ = false;
  SetOpen(state == State::Open || state == State::Held);
}

void AnimatorProp::SetOpen(bool open) {
  if (body_) body_->invulnerable = !open;
  if (std::exchange(open_, open) == open) return;
  SoundEventManager::PostEvent(open ? openSound : closeSound, gameObject);
  if (animator_) Show(*animator_, open);
}

void AnimatorProp::Show(Animator& animator, bool open) {
  animator.ResetTrigger(open ? kClosed : kOpen);
  animator.SetTrigger(open ? kOpen : kClosed);
}

void AnimatorProp::SetHeldOpen(bool held) {
  // A volley cut off here never reaches its own last line, so the warning has to be taken away
  // separately.
  StopAllCoroutines();
  ShowWarning(false);
  Turn(held ? State::Held : State::Closed);
}

void AnimatorProp::Update() {
  if (state_ == State::Held) return;
  if (state_ == State::Asleep) {
    if (IsPlayerNear(*transform, triggerDistance)) Turn(State::Closed);
    return;
  }
  // Moving its lid takes time of its own.
  if (animator_ && !animator_->GetCurrentState().IsName(open_ ? kOpen : kClosed)) return;
  const bool waits = !open_ && !volleyFired_;
  timer_ += Time::deltaTime * (waits ? ActorTuning::Pace() : 1);
  if (state_ == State::Open) {
    if (timer_ > openTime) Turn(State::Closed);
    return;
  }
  if (!IsPlayerNear(*transform, triggerDistance)) return Turn(State::Asleep);
  // With a closedTime of 3 the volley starts at 1.5 and the lid opens at 3; the warning and five
  // salvos take 0.5 + 5 * 0.15 = 1.25 seconds, so they fit between.
  if (timer_ > closedTime)
    Turn(State::Open);
  else if (timer_ > closedTime / 2 && !std::exchange(volleyFired_, true))
    StartCoroutine(Volley());
}

void AnimatorProp::ShowWarning(bool shown) {
  if (warning) warning->SetActive(shown);
}

Routine AnimatorProp::Volley() {
  constexpr float kWarning = 0.5f;  // seconds
  if (!weapon) co_return;
  SoundEventManager::PostEvent(warnSound, gameObject);
  ShowWarning(true);
  co_await Seconds(kWarning);
  const int salvos = volleyRange.Random();
  for (int salvo = 0; salvo < salvos && !open_; ++salvo) {
    for (Transform& point : Alive(firePoints)) {
      weapon->firePoint = &point;
      weapon->TryFire();
      // Wipes the wait that a shot leaves on the weapon, or the next point couldn't fire in the
      // same salvo.
      weapon->nextFireTime = 0;
    }
    co_await Seconds(volleyInterval);
  }
  ShowWarning(false);
}

}  // namespace halvorn
