/*
 * Knocks down, once, the bodies in a sphere around an object, and holds still those its particles
 * touch until it is disabled. OnEnable arms the next Update, which plays the sound and strikes;
 * every Update also flags the player while he is inside. Hold collects bodies from particle
 * collisions and OnDisable releases them. A second zone keeps renewing a short shield on the
 * player.
 */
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
  // The scale is the width, so a scale of 6 reaches 3 metres from the middle.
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
  const auto body = object.GetComponentInParent<StunnableBody>();
  // A disabled cloud takes hold of nothing, since its release has already run. A body is listed
  // once, however many particles touch it.
  if (!enabled() || !body || std::ranges::count(heldBodies_, body) ||
      std::ranges::count(exemptObjects, Ref(&object), &ObjectFloatPair::object))
    return;
  heldBodies_.push_back(body);
  body->SetHeld(true);
}

void AreaEffect::OnDisable() {
  if (!soundEvent.empty()) SoundEngine::StopAll(gameObject);
  // The list is emptied as it is taken, so the next use from the pool starts with none.
  const auto held = std::exchange(heldBodies_, {});
  for (StunnableBody& body : Alive(held)) body.SetHeld(false);
  for (const ObjectFloatPair& exempt : exemptObjects)
    if (const auto body =
            exempt.object ? exempt.object->GetComponentInParent<StunnableBody>() : nullptr)
      body->SetHeld(false);
}

void PlayerShieldZone::Update() {
  Shield();
  if (const auto player = PlayerCharacter::Instance()) player->areaEffectRequested = true;
}

void PlayerShieldZone::Shield() {
  constexpr float kGoesOn = 0.1f;  // seconds
  const auto player = PlayerCharacter::Instance();
  // Set anew at each call: at 12.0 it lasts until 12.1, and it lapses by itself once the zone is
  // gone.
  if (player && player->body) player->body->shieldedUntil = Time::time + kGoesOn;
}

}  // namespace halvorn
