/*
 * Throws a weapon out of the hand, cuts whoever is on its way, sticks in the first firm thing,
 * pulls the player there and flies back. Update advances the clock of the current state and moves
 * the weapon out or along with what it sticks in. FixedUpdate pulls, and LateUpdate brings it
 * home. Each change of state sets the clock to 0, except the catch. The way back begins with
 * Recall, which the player, the distance, the time or a lost hold can bring about.
 */
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/LayerUtility.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(ReturningThrownWeapon,
         FIELDS(maxDistance, rampTime, maxStuckTime, returnDuration, flightScale, radius, spin,
                fallFloor, throwSound, catchSound))

void ReturningThrownWeapon::Awake() {
  // The weapon has to hang in the hand by now: this parent and these local values are what Catch
  // restores, and without a parent Throw refuses.
  hand_ = transform->Parent();
  handPosition_ = transform->LocalPosition();
  handRotation_ = transform->LocalRotation();
  handScale_ = transform->LocalScale();
}

void ReturningThrownWeapon::Use() {
  if (state_ == State::InHand)
    Throw();
  else
    Recall();
}

/// A model is smaller than the thing, as it is held before the eye.
Vector3 ReturningThrownWeapon::SizeInHand() const {
  // The size in the world. While it is out it has no parent, so this can be set as its local
  // scale: a hand scaled by 0.5 and a weapon scaled by 2 give 1.
  return Vector3::Scale(hand_->LossyScale(), handScale_);
}

Vector3 ReturningThrownWeapon::OwnerPosition() const {
  // Without an owner's body it is the weapon's own place, so that its distance counts as 0.
  return owner && owner->ownerBody ? owner->ownerBody->GetCentre()->Position()
                                   : transform->Position();
}

void ReturningThrownWeapon::SetLayer(int layer) {
  LayerUtility::SetLayerRecursive(*gameObject, layer, true);
}

/// The band that it draws behind it, if it has one.
static void DrawTrail(const ReturningThrownWeapon& weapon, bool on) {
  const auto trail = weapon.GetComponentInChildren<TrailRenderer>();
  if (!trail) return;
  // Throw calls this after it has moved the weapon to the start, so no streak runs there from the
  // hand.
  trail->Clear();
  trail->emitting = on;
}

// ---- Out ---------------------------------------------------------------------------------------

void ReturningThrownWeapon::Throw() {
  if (state_ != State::InHand || !owner || !hand_) return;
  const auto [start, aim] = owner->Aim();
  state_ = State::FlyingOut;
  time_ = returnProgress_ = 0;
  cut_.clear();
  direction_ = aim * Vector3::Forward;
  transform->SetParent({});
  transform->SetPositionAndRotation(start, aim);
  SetLayer(Layer::ThrownWeapon);
  DrawTrail(*this, true);
  SoundEventManager::PostEvent(throwSound, gameObject);
}

void ReturningThrownWeapon::Fly(float seconds) {
  // Owner and weapon are there, as Update has checked them just before.
  const WeaponItem& weapon = *owner->HeldWeapon();
  // It grows with the square of the time: halfway through rampTime it is 0.25, so the weapon has a
  // quarter of its speed and of its change in size.
  const float ease =
      rampTime > 0 && time_ < rampTime ? TweenUtility::EaseInQuad(time_, 0, 1, rampTime) : 1;
  transform->SetLocalScale(Vector3::Lerp(SizeInHand(), Vector3::One * flightScale, ease));
  transform->SetRotation(transform->Rotation() * Quaternion::Euler(0, spin * seconds, 0));
  const float length = ease * weapon.grappleHookSpeed * seconds;
  const Vector3 place = transform->Position();
  const RaycastHit wall = FindHold(length);
  // Set before Cut, which reads it. After sticking it stays for the way back, which begins at this
  // very wall.
  offWall_ = wall.normal * 0.1f;
  // Cut measures from where the weapon is, so it comes before the move, and it ends at the wall.
  Cut(direction_, wall ? wall.distance : length);
  if (wall) {
    const auto seen = SeenSurface::At(*wall.collider, wall.point, wall.normal, direction_);
    transform->SetPosition(seen ? seen.point : wall.point);
    return Stick(*wall.collider, wall.normal);
  }
  transform->SetPosition(place + direction_ * length);
  if (Vector3::Distance(transform->Position(), OwnerPosition()) > maxDistance) Recall();
}

/// The first thing on its way that it neither cuts nor pushes aside.
RaycastHit ReturningThrownWeapon::FindHold(float length) const {
  constexpr LayerMask kHolds =
      Physics::kDefaultRaycastLayers &
      ~(1u << Layer::Player | 1u << Layer::PlayerBody | 1u << Layer::FirstPerson |
        1u << Layer::ThrownWeapon | 1u << Layer::Shell | 1u << Layer::Debris |
        1u << Layer::DeflectedShot | 1u << Layer::HiddenSegment | 1u << Layer::Fringe);
  RaycastHit nearest;
  for (const RaycastHit& hit :
       Physics::RaycastAll(transform->Position(), direction_, length, kHolds)) {
    // Both are needed: a thing on a victim's layer without a DamageableBody above it stops the
    // weapon like a wall.
    const bool isCut = kVictimLayers.Contains(hit.collider->gameObject->layer) &&
                       hit.collider->GetComponentInParent<DamageableBody>();
    const bool isLoose = hit.rigidbody && !hit.rigidbody->IsKinematic();
    if (isLoose) owner->HeldWeapon()->Push(*hit.collider, direction_, hit.point);
    // The nearest is found by comparing, so the order of the hits doesn't matter.
    if (!isCut && !isLoose && (!nearest || hit.distance < nearest.distance)) nearest = hit;
  }
  return nearest;
}

/// Everybody on its way, each once.
void ReturningThrownWeapon::Cut(Vector3 way, float length) {
  WeaponItem& weapon = *owner->HeldWeapon();
  if (weapon.damage <= 0 || length <= 0) return;
  const Vector3 place = transform->Position();
  for (const RaycastHit& hit : Physics::SphereCastAll(place, radius, way, length, kVictimLayers)) {
    const auto body =
        hit.collider ? hit.collider->gameObject->GetComponentInParent<DamageableBody>() : nullptr;
    // The list is emptied by Throw and by Recall, so the same victim can be hit once on the way
    // out and once more on the way back.
    if (!body || body->stunnableBody == owner->ownerBody ||
        std::find(cut_.begin(), cut_.end(), &body->Victim()) != cut_.end())
      continue;
    // It reaches through thin walls and closed doors, its blows don't.
    const float along = Mathf::Clamp(Vector3::Dot(hit.point - place, way), 0, length);
    // The point on this step's way that is closest to the hit. With a length of 0.5, a hit 0.7
    // ahead, which the radius still reaches, is measured from 0.5. The shift of 0.1 keeps the line
    // from starting in the wall that the weapon is about to strike.
    const Vector3 beside = place + way * along + offWall_;
    // Who is behind cover isn't put on the list, and can still be hit from a later step.
    if (SceneObjectUtility::IsLineBlocked(beside, hit.collider->ClosestPoint(beside))) continue;
    cut_.push_back(&body->Victim());
    DamageableBody::TellIfItHolds(owner->ownerBody, *hit.collider->gameObject);
    body->TakeHit(weapon.DamageOf(owner->ownerBody), hit.point, hit.normal, &weapon,
                  owner->ownerBody);
    if (const auto spark = weapon.SpawnHitEffect(*transform))
      spark->transform->SetPosition(hit.point);
  }
}

// ---- Stuck -------------------------------------------------------------------------------------

void ReturningThrownWeapon::Stick(const Collider& in, Vector3 normal) {
  state_ = State::Stuck;
  time_ = 0;
  stuckIn_ = in.transform;
  // Kept in the space of what it sticks in, so that Update can carry it along when that moves or
  // turns. Fly has already put the weapon at its final place.
  stuckPlace_ = stuckIn_->InverseTransformPoint(transform->Position());
  overEdge_ = GrappleHook::OverEdge(in, transform->Position(), normal, direction_);
  SoundEventManager::PostEvent(throwSound, gameObject);
  owner->SetAmmo(0);  // thrown again only when it has rested
  DamageableBody::TellIfItHolds(owner->ownerBody, *in.gameObject);
}

// From the owner's centre to the hold, raised or shifted by overEdge_. The pull and the release in
// Update both measure by it.
Vector3 ReturningThrownWeapon::ToHold() const {
  return transform->Position() + overEdge_ - OwnerPosition();
}

void ReturningThrownWeapon::Hold(bool slows) {
  const auto player = PlayerCharacter::Instance();
  // A release only goes through if this weapon has set the floor itself, so calling it again, or
  // without ever having stuck, leaves the hub alone. A fallFloor of 0 turns the whole thing off.
  if (fallFloor == 0 || !(slows || slowsFall_) || !player) return;
  slowsFall_ = slows;
  // The sign in the settings doesn't matter: 3 and -3 both give -3. A 0 takes the floor away.
  player->hub->FallSpeedFloor.Set(slows ? -std::fabs(fallFloor) : 0);
}

/// Pulls the player, in the steps in which he moves.
void ReturningThrownWeapon::FixedUpdate() {
  if (state_ != State::Stuck || Time::timeScale == 0 || !owner || !owner->HeldWeapon()) return;
  const auto player = owner->HoldingPlayer();
  if (!player) return;
  Hold(true);  // in each step: what pulled him with his other hand may just have let go
  const WeaponItem& weapon = *owner->HeldWeapon();
  const Vector3 way = ToHold();
  const float distance = way.Magnitude();
  // Here the pull ends; Update sees the same distance and recalls the weapon.
  if (distance < weapon.grappleReleaseDistance) return GrappleHook::SwingOver(overEdge_);
  float pull = weapon.grapplePull;
  // The pull fades out near the hold instead of stopping at once: at the full ease distance the
  // sine is 1, at half of it about 0.71, at 0 it is 0. An ease distance of 0 never gets here, so
  // nothing is divided by it.
  if (distance < weapon.grappleEaseDistance)
    pull *= std::sin(distance * Mathf::kPi / (2 * weapon.grappleEaseDistance));
  GrappleHook::PullPlayer(*player, way, pull, overEdge_ != Vector3::Zero);
}

// ---- Back --------------------------------------------------------------------------------------

void ReturningThrownWeapon::Recall() {
  if (!IsOut()) return;
  state_ = State::FlyingBack;
  time_ = 0;
  // The way back runs from this fixed point to wherever the hand is by then.
  start_ = transform->Position();
  stuckIn_ = {};
  cut_.clear();
  Hold(false);
  SetLayer(Layer::FirstPerson);  // seen over what lies between
}

void ReturningThrownWeapon::FlyBack(float seconds) {
  // The flight takes returnDuration however far it is; with 0 it is over in its first frame.
  // Update advances the time, this only reads it.
  returnProgress_ = returnDuration > 0 ? Mathf::Clamp01(time_ / returnDuration) : 1;
  const float ease = TweenUtility::EaseInQuad(returnProgress_, 0, 1, 1);
  const Vector3 next = Vector3::Lerp(start_, hand_->TransformPoint(handPosition_), ease);
  const Vector3 way = next - transform->Position();
  // Before the catch, so that the last stretch cuts as well.
  Cut(way.Normalized(), way.Magnitude());
  if (returnProgress_ >= 1) return Catch();
  transform->SetPosition(next);
  transform->SetRotation(transform->Rotation() * Quaternion::Euler(0, -spin * seconds, 0));
  transform->SetLocalScale(Vector3::Lerp(Vector3::One * flightScale, SizeInHand(), ease));
}

void ReturningThrownWeapon::Catch() {
  if (state_ == State::InHand || !hand_) return;
  state_ = State::InHand;
  returnProgress_ = 1;
  Hold(false);
  SoundEngine::StopAll(gameObject);
  DrawTrail(*this, false);
  // The local values from Awake only fit under the hand, so the parent comes first.
  transform->SetParent(hand_, false);
  transform->SetLocalPosition(handPosition_);
  transform->SetLocalRotation(handRotation_);
  transform->SetLocalScale(handScale_);
  SetLayer(hand_->gameObject->layer);
  if (const auto model = GetComponentInParent<ItemViewModel>()) model->JoinCloak();
  SoundEventManager::PostEvent(catchSound, gameObject);
}

void ReturningThrownWeapon::Update() {
  if (state_ == State::InHand || Time::timeScale == 0) return;
  // The hand can vanish while the weapon is out, since it no longer hangs below it. Then there is
  // nothing to return to.
  if (!hand_ || !owner || !owner->HeldWeapon()) return Destroy(gameObject);  // he holds another one
  const float seconds = Time::deltaTime;
  time_ += seconds;
  switch (state_) {
    case State::FlyingOut:
      return Fly(seconds);
    case State::Stuck: {
      const Vector3 place = transform->Position();
      // If what held it is gone, it stays where it is for the moment and is recalled below.
      const Vector3 hold = stuckIn_ ? stuckIn_->TransformPoint(stuckPlace_) : place;
      if (GrappleHook::HasLeapt(place, hold)) return Recall();
      transform->SetPosition(hold);
      const float distance = ToHold().Magnitude();
      // A maxStuckTime of 0 sets no limit.
      const bool isOver = maxStuckTime != 0 && time_ > maxStuckTime;
      if (!stuckIn_ || isOver || distance < owner->HeldWeapon()->grappleReleaseDistance) Recall();
      return;
    }
    // Only the clock runs here; LateUpdate moves it in the same frame.
    case State::FlyingBack:
    case State::InHand:
      return;
  }
}

void ReturningThrownWeapon::LateUpdate() {
  if (state_ == State::Stuck && stuckIn_) SmoothMotion::ShowOn(*stuckIn_, transform);
  // Only now the hand is where it is seen.
  if (state_ == State::FlyingBack && Time::timeScale != 0 && hand_ && owner && owner->HeldWeapon())
    FlyBack(Time::deltaTime);
}

// It may be destroyed while it is stuck, and the player's fall would otherwise stay slowed.
void ReturningThrownWeapon::OnDestroy() { Hold(false); }

}  // namespace halvorn
