/*
 * Calls the machines within the level's alarm radius to a body for a set time, then puts a payload
 * in its place. Start leads to Activate, which raises the alert and makes the first call at once;
 * FixedUpdate repeats the call and brings the end. No step counts until Activate has set active_.
 */
#include "halvorn/combat/gadgets/AlarmBeacon.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"

namespace halvorn {

DESCRIBE(AlarmBeacon,
         FIELDS(alertSource, animator, activateSound, lifetime, alertInterval, payloadPrefab),
         CALLS(Activate), MUST_HAVE(alertSource))

void AlarmBeacon::Start() { Activate(); }

void AlarmBeacon::Activate() {
  if (active_) return;
  active_ = true;
  if (const auto alerts = LevelAlertManager::Instance())
    alerts->TriggerAlert(transform->Position(), gameObject);
  SoundEventManager::PostEvent(activateSound, gameObject);
  Call();
  if (animator) animator->SetTrigger("Activate");
}

void AlarmBeacon::Call() const {
  StunnableBody::AlertActorsWithin(alertSource, GameSettings::Level().alarmRadius);
}

void AlarmBeacon::FixedUpdate() {
  if (!active_) return;
  elapsed_ += Time::fixedDeltaTime;
  pulseTimer_ += Time::fixedDeltaTime;
  if (pulseTimer_ > alertInterval) {
    pulseTimer_ = 0;
    Call();
  }
  if (elapsed_ <= lifetime) return;
  // Its own place serves if the body it calls to is gone by then.
  const Transform& place = alertSource ? *alertSource->transform : *transform;
  const auto payload = Instantiate(payloadPrefab, place.Position(), place.Rotation());
  const auto blast = payload ? payload->GetComponent<Explosion>() : nullptr;
  const auto player = PlayerCharacter::Instance();
  if (blast && player) blast->SetSource(player->body, {});
  Destroy(Ref<Object>(gameObject));
  // Should another step come before the object is gone, this keeps it from leaving a second
  // payload.
  active_ = false;
}

}  // namespace halvorn
