/*
 * Draws a beam from a weapon and applies its effects along the way. Begin takes the controller and
 * its weapon and runs LateUpdate at once; each LateUpdate then places the beam, sweeps it and
 * shows its line and end. Sweep passes what it meets to Strike until something stops it, which may
 * get a burn mark. Strike either seizes things or pushes and hurts them, with a next hit time kept
 * for each victim. It needs Begin first, since without a controller LateUpdate destroys the
 * object.
 */
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/SparedByName.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(BeamWeaponEffect, FIELDS(lifetime, oneShot, hurtsPlayerOnly, endEffect, endEffectPrefab,
                                  scrollTexture, stretchTexture, scrollSpeed, tilingPerUnit))

constexpr LayerMask kHurt = kVictimLayers | 1 << Layer::Player;
// What is on these layers ends the beam and is never struck itself.
constexpr LayerMask kStops = kFirmLayers | 1 << Layer::Obstacle | 1 << Layer::Deflector;

void BeamWeaponEffect::Awake() {
  line_ = GetComponent<LineRenderer>();
  if (line_) endWidth_ = line_->endWidth;
}

void BeamWeaponEffect::Begin(Ref<WeaponController> controller) {
  controller_ = controller;
  weapon_ = controller->HeldWeapon();
  scroll_ = Looks::Chance().Range(0.f, 5.f);
  LateUpdate();  // it is there at once
}

void BeamWeaponEffect::LateUpdate() {
  // A beam that doesn't follow the view model outlives a change of weapon; one that does ends with
  // it, even while the game is paused, as this comes before the test for that.
  const bool leavesHand = weapon_ && !weapon_->beamFollowsViewModel;
  if (!controller_ || !weapon_ || (!leavesHand && controller_->HeldWeapon() != weapon_))
    return Destroy(gameObject);
  if (Time::timeScale == 0) return;
  // Only a following beam is aimed anew. Others keep the place and direction of their first frame,
  // when the age is still 0.
  if (age_ == 0 || weapon_->beamFollowsViewModel) {
    const auto [muzzle, rotation] = controller_->Aim();
    transform->SetPositionAndRotation(muzzle, rotation);
  }
  const Vector3 start = transform->Position();
  const float length = Sweep();
  const Vector3 end = start + transform->Forward() * length;
  // Equality is enough: Sweep gives back exactly the range when nothing has stopped it. The line
  // then narrows to nothing at its end.
  const bool isSpread = length >= weapon_->beamRange;  // it gets no farther, and one sees it
  if (endEffect) endEffect->gameObject->SetActive(!isSpread);
  if (line_) {
    line_->endWidth = isSpread ? 0 : endWidth_;
    // It may begin at his eye, past an edge beside the muzzle; there nobody would see it.
    const auto& muzzle = controller_->muzzlePoint;
    line_->SetPosition(0, weapon_->beamFollowsViewModel && muzzle ? muzzle->Position() : start);
    line_->SetPosition(1, end);
    DrawTexture(length);
  }
  ShowEnd(end);
  // After Sweep and ShowEnd, so that a single shot strikes and shows its end effect once. Later
  // frames still measure and draw the beam.
  spent_ |= oneShot;
  age_ += Time::deltaTime;
  if (lifetime > 0 && age_ > lifetime) Destroy(gameObject);
}

void BeamWeaponEffect::ShowEnd(Vector3 end) {
  if (endEffect) endEffect->SetPosition(end);
  // Until it is spent, one is spawned in every frame that isn't paused, whether or not anything
  // was hurt.
  if (!endEffectPrefab || spent_) return;
  const auto effect = ObjectPool::SpawnAt(endEffectPrefab, end, transform->Rotation());
  const auto sinks = effect->GetComponentsInChildren<ProjectileSourceSink>();
  for (ProjectileSourceSink& sink : Alive(sinks)) sink.SetSource(controller_->ownerBody, weapon_);
}

void BeamWeaponEffect::DrawTexture(float length) {
  if (!scrollTexture && !stretchTexture) return;
  Material& material = *line_->material();
  // A beam of 10 metres with a tiling of 0.5 shows the picture 5 times.
  if (stretchTexture) material.SetTextureScale("mainTexture", {length * tilingPerUnit, 1});
  if (scrollTexture) scroll_ += Time::deltaTime * scrollSpeed;
  material.SetTextureOffset("mainTexture", {scroll_, 0});
}

// ---- What it meets -----------------------------------------------------------------------------

float BeamWeaponEffect::Sweep() {
  const float range = weapon_->beamRange;
  const auto root = controller_->transform->Root();
  // The loop relies on the hits coming nearest first: it strikes what lies before the wall and
  // returns at the wall.
  const auto hits =
      Physics::RaycastAll(transform->Position(), transform->Forward(), range, kHurt | kStops);
  for (const RaycastHit& hit : hits) {
    // Anything under the same root as the controller is passed through, so the beam doesn't end at
    // its own shooter.
    if (!hit.collider || hit.transform->Root() == root) continue;
    if (kStops.Contains(hit.collider->gameObject->layer)) {
      Burn(hit);
      return hit.distance;
    }
    if (!spent_) Strike(hit);
  }
  return range;
}

/// Its marks make a line where it is led along a wall.
void BeamWeaponEffect::Burn(const RaycastHit& wall) {
  constexpr float kApart = 0.22f;  // metres
  if (!weapon_->hitMarkPrefab || weapon_->beamGrabMode || GameSettings::Instance()->decalsOff ||
      Vector3::Distance(burned_, wall.point) < kApart ||
      SparedByName::FromMarks(*wall.collider->gameObject))
    return;
  // Moves only when a mark is left, so the distance is measured between marks and not between
  // frames.
  burned_ = wall.point;
  const auto place = SeenSurface::At(*wall.collider, wall.point, wall.normal, transform->Forward());
  FadingObjectRegistry::LeaveByShot(weapon_->hitMarkPrefab, place, *wall.collider);
}

void BeamWeaponEffect::Strike(const RaycastHit& hit) {
  WeaponItem& weapon = *weapon_;
  const auto player = PlayerCharacter::Instance();
  const bool isPlayer = player && hit.transform->Root() == player->transform->Root();
  // Exactly one side is hurt: the player when the flag is set, everyone else when it isn't.
  if (isPlayer != hurtsPlayerOnly) return;
  if (weapon.beamGrabMode) return Seize(hit);
  if (hit.rigidbody)  // as hard at any frame rate
    hit.rigidbody->AddForceAtPosition(hit.normal * (-weapon.hitForce * Time::deltaTime), hit.point,
                                      ForceMode::Impulse);
  const auto health = HealthComponent::FindFor(hit.collider);
  if (!health) return;
  // Kept by victim and not by collider, so a body with several colliders in the beam isn't hurt
  // once for each. A new victim starts at 0 and is due at once.
  float& next = nextHitTimes_[&health->Victim()];
  if (next > Time::time) return;
  const auto& owner = controller_->ownerBody;
  // A bonus of 0.25 turns a pause of 0.2 s into 0.15 s.
  const float pause = weapon.beamHitInterval * (1 - (owner ? owner->fireRateBonus : 0));
  // As often at any frame rate, and several times in a long frame.
  const bool goesOn = Time::time - next < Time::deltaTime;
  // If the hit fell due within this frame, the ones missed since are made up. With a pause of 0.1,
  // due at 10.00 and now 10.25 after a frame of 0.3 s, that makes 1 + 2 = 3 hits, and the next is
  // due at 10.30. After a longer break it is one hit, counted from now.
  const int times = goesOn && pause > 0 ? 1 + static_cast<int>((Time::time - next) / pause) : 1;
  next = (goesOn ? next : Time::time) + pause * times;
  for (int i = 0; i < times; ++i) Hurt(*health, weapon, hit);
}

void BeamWeaponEffect::Hurt(HealthComponent& health, WeaponItem& weapon, const RaycastHit& hit) {
  const auto& owner = controller_->ownerBody;
  DamageableBody::TellIfItHolds(owner, *health.gameObject);
  // These work out the hit themselves, from damage that takes the owner into account. Other health
  // gets the weapon's plain damage, and its root is pushed along the beam with each hit.
  if (auto* body = dynamic_cast<DamageableBody*>(&health)) {
    body->TakeHit(weapon.DamageOf(owner), hit.point, hit.normal, &weapon, owner);
    return;
  }
  health.ApplyDamage({.amount = weapon.damage,
                      .instigator = owner ? owner->transform : transform,
                      .source = transform,
                      .cause = &weapon});
  NamedHandlerRegistry::Call<void(Vector3)>(hit.transform->Root(), PlayerHandler::kPush,
                                            transform->Forward() * weapon.beamPushFactor);
}

/// Takes hold of it, or says why not.
void BeamWeaponEffect::Seize(const RaycastHit& hit) {
  if (const auto thing = hit.collider->GetComponentInParent<HeldPhysicsObject>()) {
    // While the controller holds something, a second thing in the beam is left alone, without a
    // notice.
    if (!controller_->heldObject) thing->HoldInBeam(controller_);
    return;
  }
  const auto part = hit.collider->GetComponentInParent<StunnableBody>();
  // A part without a body above it falls back on the one at its root.
  const auto body = part ? part : hit.transform->Root()->GetComponent<StunnableBody>();
  // The notice comes once until another named body is met: A, A, B, A shows three. A body without
  // a name is sorted out first and so doesn't count as another.
  if (!body || body->nameKey.empty() || std::exchange(named_, body->transform) == body->transform)
    return;
  ShowNotice(Format(Localizer::Translate("{0} is too heavy", "Weapons"), body->GetLocalizedName()));
}

}  // namespace halvorn
