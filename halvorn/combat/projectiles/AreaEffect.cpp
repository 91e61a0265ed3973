#include "halvorn/combat/projectiles/AreaEffect.h"

#include <algorithm>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

RECORD(ObjectFloatPair, object, value)
DESCRIBE(AreaEffect, FIELDS(knockDownSeconds, includeKindOne, soundEvent, exemptObjects))
DESCRIBE(PlayerShieldZone)

void AreaEffect::Update() {
  const float reach = transform->LocalScale().x / 2;
  const auto player = PlayerCharacter::Instance();
  if (player && Physics::CheckSphere(transform->Position(), reach, 1 << Layer::Player))
    player->areaEffectRequested = true;
  if (!std::exchange(isFresh_, false)) return;
  SoundEventManager::PostEvent(soundEvent, gameObject);
  const auto near = Physics::OverlapSphere(transform->Position(), reach, 1 << Layer::Actor);
  for (Collider& collider : Alive(near))
    if (const auto body = collider.transform->Root()->GetComponentInChildren<StunnableBody>())
      body->KnockDown(knockDownSeconds, includeKindOne);
}

void AreaEffect::Hold(GameObject& object) {
  if (!enabled()) return;
  const Ref<GameObject> held = &object;
  if (std::count(heldObjects_.begin(), heldObjects_.end(), held)) return;
  if (std::any_of(exemptObjects.begin(), exemptObjects.end(),
                  [&](const ObjectFloatPair& it) { return it.object == held; }))
    return;
  heldObjects_.push_back(held);
  SetHeld(object, true);
}

void AreaEffect::SetHeld(GameObject& object, bool held) {
  if (const auto body = object.GetComponentInParent<StunnableBody>()) body->SetHeld(held);
}

void AreaEffect::OnDisable() {
  if (!soundEvent.empty()) SoundEngine::StopAll(gameObject);
  for (GameObject& object : Alive(heldObjects_)) SetHeld(object, false);
  heldObjects_.clear();
  for (const ObjectFloatPair& exempt : exemptObjects)
    if (exempt.object) SetHeld(*exempt.object, false);
}

void PlayerShieldZone::Update() {
  Shield();
  if (const auto player = PlayerCharacter::Instance()) player->areaEffectRequested = true;
}

void PlayerShieldZone::Shield() {
  constexpr float kGoesOn = 0.1f;  // seconds
  const auto player = PlayerCharacter::Instance();
  if (player && player->body) player->body->shieldedUntil = Time::time + kGoesOn;
}

}  // namespace halvorn
