/*
 * Turns the contacts of a held weapon's trigger zone into blows. ContactZoneDriver switches the
 * zone on for a controller, places it and ends it by time or when the last holder lets go. While
 * it is on, HandleTriggerContact sorts each contact into walls, which only spark, and targets,
 * which are pushed, hurt and then left alone for a while. The zone's owner is the link between the
 * two: without one, contacts do nothing.
 */
#include "halvorn/combat/weapons/ContactDamageZone.h"

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ContactDamageZone,
         FIELDS(effectParent, defaultBounceSpeed, defaultBounceForce, effectInterval))
DESCRIBE(ContactZoneDriver, FIELDS(zone), MUST_HAVE(zone))

// ---- The zone ----------------------------------------------------------------------------------

Ref<WeaponItem> ContactDamageZone::Weapon() const {
  return owner ? owner->HeldWeapon() : Ref<WeaponItem>();
}

// With the time at 0, the next wall counts as new again, and each target can be hit at once.
void ContactDamageZone::Forget() {
  nextTimeByTarget_.clear();
  offWallsFrom_ = 0;
}

void ContactDamageZone::ResetBounce() {
  bounceSpeed_ = defaultBounceSpeed;
  bounceForce_ = defaultBounceForce;
}

void ContactDamageZone::ApplyWeaponBounce(const WeaponController& controller) {
  // The defaults come back first, or the values of the weapon before would stay. An override of -1
  // leaves the default in place.
  ResetBounce();
  const auto weapon = controller.HeldWeapon();
  if (!weapon) return;
  if (weapon->contactOverrideA != -1) bounceSpeed_ = weapon->contactOverrideA;
  if (weapon->contactOverrideB != -1) bounceForce_ = weapon->contactOverrideB;
}

void ContactDamageZone::HandleTriggerContact(Collider& other) {
  const auto weapon = Weapon();
  const auto root = other.transform->Root();
  // A weapon is there only if an owner is, so everything below may use the owner without asking
  // again.
  if (!weapon || other.IsTrigger() || root == transform->Root()) return;
  if (GameSettings::Debug().logMotion) Log::Info(Text("The zone touches ", other.Name()), this);
  // All crates of a level have one root, and all links of an arm one life.
  const auto body = other.gameObject->GetComponentInParent<DamageableBody>();
  const auto loose = other.AttachedRigidbody();
  const Ref<Transform> target = body ? body->Victim().transform : loose ? loose->transform : root;
  // A target not met before gets an entry of 0 and passes. With a contactRehitInterval of 0.5, one
  // hit at second 10 can be hit again from 10.5 on.
  if (nextTimeByTarget_[target] > Time::time) return;
  const Vector3 here = transform->Position(), point = other.ClosestPoint(here);
  // It reaches through thin walls, its blows don't. Over a rail they do, as he sees what is there.
  const auto player = PlayerCharacter::Instance();
  const Vector3 from = player ? player->cameraRig->transform->Position() : here;
  const bool isWall = kSolidLayers.Contains(other.gameObject->layer);
  // Walls are left out of this test, as they would be in their own way. A covered target gets no
  // waiting time, so it is hit as soon as it is free and touched again.
  if (!isWall && SceneObjectUtility::IsLineBlocked(from, point)) return;
  if (isWall || (!body && (!loose || loose->IsKinematic()))) return Scrape(*weapon);
  ShowImpact(*weapon);
  nextTimeByTarget_[target] = Time::time + weapon->contactRehitInterval;
  // The push comes before the question for a body, so that loose things which can't be hurt fly
  // off too.
  Throw(other, *weapon);
  if (!body) return;
  const auto item = body->GetComponentInParent<WorldItem>();
  // The player springs back only from a WorldItem without a linked object; anything else that can
  // be hurt stops him.
  StopPlayer(item && !item->HasLinkedObject());
  DamageableBody::TellIfItHolds(owner->ownerBody, *other.gameObject);
  body->TakeHit(weapon->DamageOf(owner->ownerBody), point, (here - point).Normalized(), weapon,
                owner->ownerBody);
  ShakeCamera(*weapon);
  if (player && player->jumpAbility) player->jumpAbility->Land();
}

/// A blade that is held out goes into a wall once, however long it lies against it.
void ContactDamageZone::Scrape(WeaponItem& weapon) {
  constexpr float kApart = 0.3f;  // seconds off the wall; then it goes in anew
  // Each touch puts the time off again. After touches at 10 and 10.2 it stands at 10.5, so one at
  // 10.4 is still the same contact and one at 10.6 would be new.
  const bool isNew = Time::time >= offWallsFrom_;
  offWallsFrom_ = Time::time + kApart;
  if (isNew) ShowImpact(weapon);
}

void ContactDamageZone::ShowImpact(WeaponItem& weapon) {
  // Walls and targets share this limit, so a blow may land without a spark if another has just
  // been shown.
  if (Time::time <= nextEffectTime_) return;
  nextEffectTime_ = Time::time + effectInterval;
  const Ref<Transform> parent = effectParent ? effectParent : transform;
  const auto model = owner->Model();
  const Ref<Transform> place = weapon.impactAtMuzzle && model ? model->MuzzlePoint() : parent;
  if (const auto spark = weapon.SpawnImpactEffect(place->Position(), Looks::Chance().rotation()))
    spark->transform->SetParent(parent);
}

void ContactDamageZone::Throw(Collider& other, const WeaponItem& weapon) const {
  // The direction runs from the fire point to the object, not from the zone, which may lie beside
  // or beyond it.
  const Vector3 eye = (owner->firePoint ? owner->firePoint : transform)->Position();
  const Vector3 place = other.transform->Position();
  weapon.Push(other, (place - eye).Normalized(), place);
}

/// He stands before what he has hit, or springs back from what hangs free.
void ContactDamageZone::StopPlayer(bool bounces) const {
  const auto player = owner->HoldingPlayer();
  if (!player) return;
  PlayerAbilityHub& hub = *player->hub;
  if (!bounces) {
    hub.MotorThrottle.Set({});
    hub.Velocity.Set({});
    hub.Jump.Deactivate(0);
    hub.Stop.Send();
    return;
  }
  // Only the level part is turned round: a velocity of (3, -2, 4) gives (-0.6, 0, -0.8), and with
  // a bounce speed of 5 that becomes (-3, 0, -4). Fall or rise is lost. The throttle is divided by
  // the time scale, so at half speed it is twice as strong.
  const Vector3 speed = hub.Velocity.Get();
  const Vector3 back = Vector3(-speed.x, 0, -speed.z).Normalized();
  hub.MotorThrottle.Set(back * (bounceForce_ / Time::timeScale));
  hub.Velocity.Set(back * bounceSpeed_);
}

void ContactDamageZone::ShakeCamera(const WeaponItem& weapon) const {
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->cameraRig || !SaveManager::Options().cameraShake) return;
  player->cameraRig->AddForce2(Looks::Chance().onUnitSphere() * (0.75f * weapon.contactShake));
  constexpr float kTurn = 60;  // degrees of the view for each metre
  // For a contactShake of 0.1 the first angle is 3.6 degrees and the second lies between -6 and 6.
  player->cameraRig->Punch(kTurn * weapon.contactShake * 0.6f,
                           kTurn * weapon.contactShake * Looks::Chance().Range(-1.f, 1.f));
}

// ---- Its switch --------------------------------------------------------------------------------

void ContactZoneDriver::Awake() {
  // Offsets are added to this place each time, so they don't pile up from one activation to the
  // next.
  if (zone) basePosition_ = zone->transform->LocalPosition();
}

void ContactZoneDriver::Activate(Ref<WeaponController> controller) {
  const auto weapon = controller ? controller->HeldWeapon() : Ref<WeaponItem>();
  if (!zone || !weapon) return;
  // Kept even for a continuous zone, as LetGo falls back on it. An endTime_ of -1 means that no
  // time ends the zone.
  firstEnd_ = Time::time + weapon->contactZoneDuration;
  endTime_ = weapon->continuousContactZone ? -1 : firstEnd_;
  if (weapon->continuousContactZone && !std::ranges::count(held_, controller))
    held_.push_back(controller);
  // The same controller only prolongs its zone. What has been hit is not forgotten, or pressing
  // again would get round the waiting time.
  if (active_ && zone->owner == controller) return;
  active_ = true;
  zone->Forget();
  zone->owner = controller;
  zone->transform->SetLocalPosition(basePosition_ + Vector3::Forward * weapon->contactZoneOffset);
  zone->transform->SetLocalScale(weapon->contactZoneSize);
  zone->gameObject->SetActive(true);
}

void ContactZoneDriver::LetGo(const WeaponController& controller) {
  // One who doesn't hold it changes nothing. If others still do, the zone goes to the one who came
  // last. Otherwise it lasts at least its normal time: begun at 10 for 0.4 seconds and let go at
  // 10.1, it stays until 10.4; let go at 12, it ends with the next update.
  if (std::erase(held_, Ref(&controller)) == 0) return;
  if (held_.empty())
    endTime_ = firstEnd_;
  else
    zone->owner = held_.back();
}

void ContactZoneDriver::Deactivate() {
  endTime_ = -1;
  held_.clear();
  // The times and holders are cleared in any case, the zone itself only if it was on, so a
  // repeated call does no harm.
  if (!std::exchange(active_, false) || !zone) return;
  zone->owner = {};
  zone->ResetBounce();
  zone->gameObject->SetActive(false);
}

void ContactZoneDriver::Update() {
  if (active_ && endTime_ != -1 && Time::time > endTime_) Deactivate();
}

}  // namespace halvorn
