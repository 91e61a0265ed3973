/*
 * Turns one object from bullet to hole: the first LateUpdate after a spawn calls Fire, which casts
 * the ray, moves the object onto the surface, pushes, shows and hurts, and then decides how long
 * it stays. Owner, damage and force must be set before that, by SetSource or the owner message. A
 * miss goes straight to Remove; a hit ends in FadingObjectRegistry or waits for its sound. Pooled
 * objects come round again, so OnSpawned rearms fired_ and OnDespawned cancels the pending check.
 */
#include "halvorn/combat/projectiles/HitscanBullet.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/SparedByName.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/TimerScheduler.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(HitscanBullet,
         FIELDS(playerMask, range, impactForce, damage, damageMessage, chanceEffectProbability,
                impactEffectA, impactEffectB, chanceEffect, impactEffectC, impactSounds, pitchMin,
                pitchMax, hideOnLayers, trailPrefab))

constexpr LayerMask kAnybodys =
    ~(1 << Layer::IgnoreRaycast | 1 << Layer::HiddenSegment | 1 << Layer::Shell);
// What he fires also ignores these two layers, or a ray that starts inside him could end on his
// own body.
constexpr LayerMask kPlayers = kAnybodys & ~(1 << Layer::ThrownWeapon | 1 << Layer::Player);

void HitscanBullet::Awake() {
  audioSource_ = GetComponent<AudioSource>();
  decalRenderer_ = GetComponent<Renderer>();
}

void HitscanBullet::OnPoolInstanceCreated(PooledObject& marker) {
  // A marker on some other object leaves marker_ empty, and Remove then destroys this one instead
  // of giving it to the pool.
  if (marker.gameObject == gameObject) marker_ = &marker;
}

void HitscanBullet::OnEnable() {
  NamedHandlerRegistry::Register<void(Ref<Transform>)>(
      transform, MessageNames::kOwner, Bind<&HitscanBullet::SetOwnerTransform>(this));
}

void HitscanBullet::OnDisable() {
  NamedHandlerRegistry::Unregister<void(Ref<Transform>)>(
      transform, MessageNames::kOwner, Bind<&HitscanBullet::SetOwnerTransform>(this));
}

/// Whoever has made it has placed it by now.
void HitscanBullet::LateUpdate() {
  // The flag is set before the shot and cleared by OnSpawned, so a hole that is switched off and
  // on doesn't fire again.
  if (!std::exchange(fired_, true)) Fire();
}

void HitscanBullet::SetOwner(Ref<Component> shooter) {
  owner = shooter;
  const Ref<Camera> camera = *MainCameraHolder::MainCamera;
  if (owner && camera && owner->transform->Root() == camera->transform->Root()) playerMask = true;
}

void HitscanBullet::SetSource(Ref<StunnableBody> shooter, Ref<WeaponItem> weapon) {
  SetOwner(shooter);
  damage = weapon->DamageOf(shooter);
  impactForce = weapon->hitForce;
  weapon_ = weapon;
}

// ---- The shot ----------------------------------------------------------------------------------

void HitscanBullet::Fire() {
  const Vector3 way = transform->Forward();
  const RaycastHit hit =
      Physics::Raycast(transform->Position(), way, range, playerMask ? kPlayers : kAnybodys);
  // The trail has to be a child before the bullet moves: it starts at the muzzle, is carried to
  // the end of the way and is let go there. With a range of 100 and no hit, that is 100 metres
  // ahead.
  const auto trail = trailPrefab ? ObjectPool::Spawn(trailPrefab, transform) : nullptr;
  if (!hit) transform->SetPosition(transform->Position() + way * range);
  SeenSurface place;
  if (hit) place = SeenSurface::At(*hit.collider, hit.point, hit.normal, way);
  if (hit) LieOn(place ? place : SeenSurface{hit.point, hit.normal, hit.transform});
  if (trail) trail->transform->SetParent({});  // it ends by itself
  if (!hit) return Remove();
  const Ref<GameObject> target = hit.collider->gameObject;
  const int layer = hit.transform->gameObject->layer;
  // Force times step gives the impulse: 100 newtons over a step of 0.02 seconds would be 2.
  if (hit.rigidbody && !hit.rigidbody->IsKinematic() &&
      !SparedByName::FromPushes(*hit.rigidbody->gameObject))
    hit.rigidbody->AddForceAtPosition(way * (impactForce * TimeScaleUtility::kStep), hit.point,
                                      ForceMode::Impulse);
  ShowImpact();
  Hurt(*target, hit);

  const bool isSpared = std::count(hideOnLayers.begin(), hideOnLayers.end(), layer) ||
                        SparedByName::FromMarks(*target);
  const float size =
      decalRenderer_ && !isSpared ? FadingObjectRegistry::RoomForShot(place, *hit.collider) : 0;
  // Three ends: with room, the hole is scaled and left to the registry; without room or on a
  // spared surface, it waits unseen for its sound; with no renderer elsewhere, the first check
  // comes after a delay.
  if (size > 0) {
    transform->SetLocalScale(transform->LocalScale() * size);
    FadingObjectRegistry::Register(gameObject);
  } else if (decalRenderer_ || isSpared) {
    if (decalRenderer_) decalRenderer_->SetEnabled(false);
    RemoveWhenQuiet();
  } else {
    TimerScheduler::Schedule(1, Bind<&HitscanBullet::RemoveWhenQuiet>(this), &quietCheck_);
  }
}

/// On the surface, whatever its scale.
void HitscanBullet::LieOn(const SeenSurface& place) {
  transform->SetPositionAndRotation(place.point, Quaternion::LookRotation(place.normal));
  // A turned child of a stretched parent looks skewed, so only a surface of scale one gets the
  // random roll about its normal.
  if (place.on->LossyScale() == Vector3::One)
    transform->SetRotation(
        transform->Rotation() *
        Quaternion::Euler(0, 0, static_cast<float>(Looks::Chance().Range(0, 360))));
  transform->SetParent(place.on);
}

void HitscanBullet::ShowImpact() {
  const auto show = [&](const Ref<GameObject>& effect) {
    if (effect) ObjectPool::SpawnAt(effect, transform->Position(), transform->Rotation());
  };
  show(impactEffectA);
  show(impactEffectB);
  if (Looks::Chance().value() < chanceEffectProbability) show(chanceEffect);
  show(impactEffectC);
  if (impactSounds.empty() || !audioSource_) return;
  audioSource_->pitch = Looks::Chance().Range(pitchMin, pitchMax) * TimeScaleUtility::SoundPace();
  audioSource_->Stop();
  audioSource_->clip =
      impactSounds[Looks::Chance().Range(0, static_cast<int>(impactSounds.size()))];
  audioSource_->Play();
}

void HitscanBullet::Hurt(GameObject& target, const RaycastHit& hit) const {
  if (owner) DamageableBody::TellIfItHolds(owner->GetComponent<StunnableBody>(), target);
  DamageInfo blow{.amount = damage,
                  .instigator = owner ? owner->transform : nullptr,
                  .source = owner ? owner->transform : nullptr,
                  .cause = weapon_};
  if (weapon_) {  // else a machine sprays, and each bullet would ring on the crate before him
    blow.point = hit.point;
    blow.normal = hit.normal;
  }
  // Only the first one above it: whoever carries a shield isn't hurt through it.
  const auto health = target.GetComponentInParent<HealthComponent>();
  // Either call, not both: a target that has a HealthComponent and also listens for the message
  // would be hurt twice.
  if (!health) return target.SendMessageUpwards(damageMessage, blow);
  health->ApplyDamage(blow);
}

// ---- Its end -----------------------------------------------------------------------------------

void HitscanBullet::RemoveWhenQuiet() {
  // Removing it now would cut the sound off, so it asks again until that has ended; without an
  // AudioSource it goes at once.
  if (audioSource_ && audioSource_->isPlaying())
    return TimerScheduler::Schedule(1, Bind<&HitscanBullet::RemoveWhenQuiet>(this), &quietCheck_);
  Remove();
}

void HitscanBullet::Remove() {
  // The pool hands the same object out again, and a renderer left off would hide its next hole.
  if (decalRenderer_) decalRenderer_->SetEnabled(true);
  if (marker_)
    ObjectPool::DespawnObject(gameObject);
  else
    FrameworkUtility::Destroy(gameObject);
}

}  // namespace halvorn
