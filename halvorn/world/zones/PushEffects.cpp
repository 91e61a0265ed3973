/*
 * Moves bodies about in three ways: a knockback for what touches an armed wave, a steady pull on
 * the machines of a room, and a growing shell that shoves the player. Knockback and bumper act on
 * touch and share IsBehindWall, so neither reaches through walls. The attractor goes through the
 * level's list of bodies in each physics step. The bumper lives by its enabled state: OnEnable
 * starts it afresh, and Update disables it once it has outgrown maxScale.
 */
#include "halvorn/world/zones/PushEffects.h"

#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ContactKnockback, FIELDS(pushSpeed, distanceExponent, spin, origin, armed, knockDownTime),
         CALLS(SetArmed))
DESCRIBE(RoomObjectAttractor, FIELDS(strength, exponent, minDistance, radiusFromScale),
         MUST_HAVE(strength))
DESCRIBE(GrowingBumper, FIELDS(pushSpeed, growRate, maxScale), MUST_HAVE(growRate, maxScale))

/// A wave runs out over a floor, and ends at its walls.
static bool IsBehindWall(const Transform& wave, const Collider& other) {
  const Vector3 middle = other.WorldBounds().center;
  // Begun a metre above the wave, so that the floor it lies on doesn't count as a wall.
  return SceneObjectUtility::IsLineBlocked(wave.Position() + Vector3::Up, middle);
}

void ContactKnockback::OnTriggerEnter(Collider& other) {
  if (!isActiveAndEnabled() || !armed) return;
  const auto actor = other.transform->Root()->GetComponentInChildren<StunnableBody>();
  const auto body = actor ? actor->GetComponent<Rigidbody>() : nullptr;
  if (!body || actor->isPlayerBody || actor->kind == BodyKind::Sealed) return;
  if (IsBehindWall(*transform, other)) return;
  if (GameSettings::Debug().logStun) Log::Info(Text(actor->Name(), " is thrown away"), this);
  const Vector3 way = body->Position() - (origin ? *origin : *transform).Position();
  const Vector3 away = way.Normalized();
  // With exponent 1, a pushSpeed of 20 gives 5 at 4 metres. Nearer than a metre the divisor stays
  // 1, so the speed never exceeds pushSpeed and nothing is divided by 0.
  const float speed = pushSpeed / Mathf::Max(std::pow(way.Magnitude(), distanceExponent), 1.f);
  // Each of its parts may touch this, and one blow is enough. What comes loose has its speed, too.
  const float has = Mathf::Clamp(Vector3::Dot(body->Velocity(), away), 0, speed);
  // At speed 10, a body that already moves away at 4 gets 6 more and one at 12 gets none; one that
  // comes in at 5 gets the full 10 and leaves at 5.
  body->SetVelocity(body->Velocity() + away * (speed - has));
  body->SetAngularVelocity(body->AngularVelocity() +
                           Random::rotation().EulerAngles() * (Time::deltaTime * spin));
  if (knockDownTime > 0) actor->KnockDownFromEffect(knockDownTime);
}

void RoomObjectAttractor::FixedUpdate() {
  constexpr float kFast = 25;    // metres a second; what comes as fast gets no faster
  constexpr float kKept = 0.8f;  // of its speed, in each step near the middle
  const auto level = LevelManager::Instance();
  if (!level) return;
  if (radiusFromScale) minDistance = transform->LocalScale().x / 3;
  const auto here = RoomArea::FindContaining(transform);
  for (StunnableBody& actor : Alive(level->allBodies)) {
    const auto body = actor.GetComponent<Rigidbody>();
    if (!body || body->IsKinematic() || actor.kind != BodyKind::Machine || actor.isAsleep) continue;
    if (RoomArea::FindContaining(actor.transform) != here) continue;
    const Vector3 way = transform->Position() - actor.transform->Position();
    const float distance = way.Magnitude();
    actor.KnockDownFromEffect(0.1f);  // else its own steps hold against it
    if (distance < minDistance) {     // or it would fly on to the other end of the room
      // As a power, shares of a step multiply up to a whole one: two halves leave 0.8 of the
      // speed, as one full step does.
      body->SetVelocity(body->Velocity() * std::pow(kKept, TimeScaleUtility::StepShare()));
      continue;
    }
    // The dot product is the speed towards the middle times distance, so the limit is multiplied
    // by distance too.
    if (Vector3::Dot(body->Velocity(), way) > kFast * distance) continue;
    const float pull = strength / std::pow(distance, exponent) * TimeScaleUtility::StepShare();
    body->AddForce(way.Normalized() * pull, ForceMode::VelocityChange);
  }
}

void GrowingBumper::OnEnable() {
  collider_ = GetComponent<Collider>();
  renderer_ = GetComponent<Renderer>();
  transform->SetLocalScale(Vector3::One);
  Show(true);
}

void GrowingBumper::Show(bool shown) {
  if (collider_) collider_->SetEnabled(shown);
  if (renderer_) renderer_->SetEnabled(shown);
}

void GrowingBumper::Update() {
  const float size = transform->LocalScale().x + Time::deltaTime * growRate;
  transform->SetLocalScale(Vector3::One * size);
  // With growRate 10 and maxScale 6 this comes after about half a second; OnDisable then hides it.
  if (size > maxScale) SetEnabled(false);
}

void GrowingBumper::OnTriggerEnter(Collider& other) {
  const auto player = PlayerCharacter::WhoseBody(other);
  if (!player || !isActiveAndEnabled() || IsBehindWall(*transform, other)) return;
  const Vector3 way = player->transform->Position() - transform->Position();
  player->motor->AddForce(way.Normalized() * pushSpeed);
  // Its look stays and grows on, but it can't shove him again until OnEnable switches the collider
  // back on.
  if (collider_) collider_->SetEnabled(false);
}

}  // namespace halvorn
