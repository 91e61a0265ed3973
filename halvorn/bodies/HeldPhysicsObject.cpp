#include "halvorn/bodies/HeldPhysicsObject.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/animation/bodies/PoseKeeper.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/Words.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(HeldPhysicsObject,
         FIELDS(body, linkPrefab, heldBehaviours, hideWhileHeld, hiddenRenderers, swappedRenderers,
                selfDamageTarget),
         NEEDS(Rigidbody))

// ---- Seized ------------------------------------------------------------------------------------

void HeldPhysicsObject::HoldInBeam(Ref<WeaponController> holder) {
  rigidbody_ = GetComponent<Rigidbody>();
  if (state_ != State::Free || !rigidbody_ || !holder || !holder->HeldWeapon()) return;
  state_ = State::Pulled;
  SetEnabled(true);
  holder_ = holder;
  holder->heldObject = this;
  weapon_ = holder->HeldWeapon();
  transform->SetParent(nullptr);  // or it would fall asleep with the hall that he takes it out of

  drag_ = rigidbody_->drag;
  angularDrag_ = rigidbody_->angularDrag;
  usedGravity_ = rigidbody_->useGravity;
  wasContinuous_ = rigidbody_->continuous;
  if (body) body->DropDead();
  limbs_ = GetComponent<SimplePoseKeeper>();
  if (limbs_) rigidbody_->SetConstraints(Rigidbody::kFreezeRotation);  // they would turn it over
  rigidbody_->useGravity = false;
  rigidbody_->angularDrag = weapon_->launchSettings.heldAngularDrag;
  SetSolid(false);
  Measure();
  SceneObjectUtility::DisableAll(heldBehaviours);
  hidden_.clear();
  for (GameObject& object : Alive(hideWhileHeld)) {
    if (!object.activeSelf()) continue;
    hidden_.push_back(&object);
    object.SetActive(false);
  }
  ShowHeld(true);
  link_ = Instantiate(linkPrefab, transform);
  if (link_) {
    link_->transform->SetLocalPosition(middle_);  // some stand on their place, others fly round it
    if (auto collider = link_->GetComponentInChildren<Collider>()) collider->SetEnabled(false);
  }

  place_ = startPlace_ = Middle();
  side_ = HandSide();
  pullProgress_ = 0;
  pullDistance_ = Vector3::Distance(startPlace_, HoldPlace());
  SoundLibrary::PlayEnemyCue(gameObject);
}

bool HeldPhysicsObject::IsInHand(const Component& machine) {
  const auto thing = machine.GetComponent<HeldPhysicsObject>();
  return thing && thing->IsHeld();
}

/// By the largest of its colliders.
void HeldPhysicsObject::Measure() {
  size_ = 0.3f;
  middle_ = {};
  for (const Collider& collider : Alive(colliders_)) {
    if (collider.gameObject->layer == Layer::Fringe) continue;
    const Bounds bounds = collider.WorldBounds();
    const float size = Mathf::Max(bounds.extents.x, bounds.extents.z);
    if (size <= size_) continue;
    size_ = Mathf::Min(size, 2.f);
    middle_ = transform->InverseTransformPoint(bounds.center);
  }
}

/// Nothing is in its way while it is held, and it is in nobody's.
void HeldPhysicsObject::SetSolid(bool solid) {
  if (!solid) {
    colliders_.clear();
    for (const auto& collider : GetComponentsInChildren<Collider>()) {
      if (!collider->enabled() || collider->IsTrigger()) continue;
      if (collider->AttachedRigidbody() == rigidbody_)
        colliders_.push_back(collider);
      else  // Limp legs stay out of it: they would hang in the floor, and it would break of that.
        collider->SetEnabled(false);
    }
  }
  for (Collider& collider : Alive(colliders_)) collider.SetEnabled(solid);
}

void HeldPhysicsObject::ShowHeld(bool held) {
  if (const auto mark = GetComponent<IndicatorTarget>()) mark->hidden = held;  // before his eye
  for (Renderer& renderer : Alive(hiddenRenderers)) renderer.SetEnabled(!held);
  for (const auto& [renderer, materials] : materials_)
    if (renderer) RendererStateCache::PutOn(*renderer, materials);
  materials_.clear();
  if (!held || !weapon_->launchSettings.holdMaterial) return;
  for (Renderer& renderer : Alive(swappedRenderers)) {
    const std::vector look(renderer.sharedMaterials().size(), weapon_->launchSettings.holdMaterial);
    materials_.push_back({&renderer, RendererStateCache::PutOn(renderer, look)});
  }
}

/// What moves in frames would jerk if it were shown between steps.
void HeldPhysicsObject::SetSmooth(bool smooth) {
  const auto parts = GetComponentsInChildren<SmoothMotion>(true);
  for (SmoothMotion& part : Alive(parts)) part.SetEnabled(smooth);
}

Vector3 HeldPhysicsObject::Middle() const { return transform->TransformPoint(middle_); }

void HeldPhysicsObject::Put(Vector3 place) {
  place_ = place;
  rigidbody_->SetPosition(place - transform->TransformVector(middle_));
}

/// Before the eye of the player, or before the muzzle of anybody else.
const Transform& HeldPhysicsObject::Hand() const {
  const auto player = holder_->HoldingPlayer();
  return player && player->cameraRig ? *player->cameraRig->transform : *holder_->firePoint;
}

float HeldPhysicsObject::HandSide() const { return holder_->IsInLeftHand() ? -1 : 1; }

/// Metres that it is held higher, as an earlier hand on this side holds something, too.
float HeldPhysicsObject::OverOthers() const {
  const auto player = holder_->HoldingPlayer();
  if (!player) return 0;
  for (const Ref<WeaponController>& hand : player->equipSlots) {
    if (hand == holder_) break;
    if (hand->heldObject && hand->IsInLeftHand() == holder_->IsInLeftHand())
      return size_ + hand->heldObject->size_;
  }
  return 0;
}

/// With all of it over the ground below: it would break there as it is thrown. Slopes and stairs
/// rise under its corners; what is steeper stands beside it.
Vector3 HeldPhysicsObject::OffGround(Vector3 place) const {
  constexpr float kAbove = 0.1f, kDeepest = 2;  // metres
  float below = size_;                          // more if it hangs askew
  for (const Collider& part : Alive(colliders_))
    if (part.gameObject->layer != Layer::Fringe)
      below = Mathf::Max(below, part.WorldBounds().extents.y);
  const float room = Mathf::Min(below, kDeepest) + kAbove;
  const RaycastHit ground = Physics::Raycast(place, Vector3::Down, room + size_, kFirmLayers);
  if (!ground) return place;
  float highest = ground.point.y;
  const Quaternion turn = Quaternion::Euler({0, transform->EulerAngles().y, 0});
  for (const float x : {-size_, size_})
    for (const float z : {-size_, size_}) {
      const Vector3 over = ground.point + turn * Vector3(x, size_, z);
      if (const RaycastHit corner = Physics::Raycast(over, Vector3::Down, size_, kFirmLayers))
        highest = Mathf::Max(highest, corner.point.y);
    }
  place.y = Mathf::Max(place.y, highest + room);
  return place;
}

/// And clear of the walls to its left and right.
Vector3 HeldPhysicsObject::OffWalls(Vector3 place) const {
  constexpr float kBeside = 0.1f;  // metres
  const float room = size_ + kBeside;
  const Vector3 right = Hand().Right();
  for (const Vector3 way : {right, -right}) {
    const RaycastHit wall = Physics::Raycast(place, way, 2 * room, kFirmLayers);
    if (!wall) continue;
    const float distance = Vector3::Dot(place - wall.point, wall.normal);
    place += wall.normal * Mathf::Max(0.f, room - distance);
  }
  return OffGround(place);
}

/// Beside the line of sight, over the hand that has seized it, and never behind a wall or in the
/// floor. Where there is no room before him it keeps beside him, in a corner on his other side or
/// over his head, or it would fill his view.
Vector3 HeldPhysicsObject::HoldPlace() {
  constexpr Vector3 kBeside(0.3f, -0.13f, 0.94f);
  constexpr float kOffEye = 0.3f;  // metres
  constexpr float kAside = 0.2f;   // for each metre that it is nearer
  const Transform& hand = Hand();
  const auto roomOn = [&](Vector3 way, float distance) {
    const RaycastHit wall = Physics::Raycast(hand.Position(), way, distance + size_, kFirmLayers);
    return wall ? Mathf::Max(0.f, wall.distance - size_) : distance;
  };
  Vector3 place = kBeside * (weapon_->launchSettings.holdDistance + size_);
  place.y += OverOthers();
  const Vector3 before = Vector3(0, place.y, place.z);
  const float far = before.Magnitude();
  const float near = roomOn(hand.TransformDirection(before / far), far);
  if (near == far) side_ = HandSide();
  place = before * (near / far) + Vector3::Right * (place.x + (far - near) * kAside);
  Vector3 way;
  for (const float side : {side_, -side_, 0.f}) {
    way = side == 0 ? Vector3::Up * place.x
                    : hand.TransformDirection({side * place.x, place.y, place.z});
    const float far = way.Magnitude(), room = roomOn(way.Normalized(), far);
    way = way.Normalized() * room;
    if (side == 0 || room < Mathf::Min(size_ + kOffEye, far)) continue;
    side_ = side;
    break;
  }
  return OffGround(hand.Position() + way);
}

/// Not outside, nor while he hangs from an edge or is held: then it would hang there without a
/// hand.
bool HeldPhysicsObject::IsHandSeen() const {
  const auto player = holder_->HoldingPlayer();
  return !player || player->HasFreeHands();
}

Vector3 HeldPhysicsObject::BelowView() const {
  const Transform& hand = Hand();
  return hand.Position() - hand.Up() * (2 * size_ + 1) - hand.Forward() * size_;
}

/// Where its holder looks. Small ones are hit from above, not through the floor before them.
Vector3 HeldPhysicsObject::AimPoint() const {
  constexpr float kNear = 6, kFar = 100;  // metres; on a wall right before him it would fly across
  const Transform& hand = Hand();
  const RaycastHit hit = Physics::Raycast(hand.Position(), hand.Forward(), kFar, kAimedLayers);
  if (hit && !kFirmLayers.Contains(hit.collider->gameObject->layer)) return OffGround(hit.point);
  return hand.Position() + hand.Forward() * (hit ? Mathf::Max(kNear, hit.distance) : kFar);
}

void HeldPhysicsObject::Pull(float seconds) {
  pullProgress_ += weapon_->launchSettings.pullSpeed * seconds;
  const float part = pullDistance_ > 0 ? pullProgress_ / pullDistance_ : 1;
  if (part < 1) {  // and comes to rest before his eye instead of stopping dead there
    const float way = Mathf::SmoothStep(0, 1, part);
    place_ = Vector3::Lerp(startPlace_, HoldPlace(), way);
    rigidbody_->MovePosition(place_ - transform->TransformVector(middle_));
    rigidbody_->SetVelocity({});
  } else {
    state_ = State::Carried;
    yaw_ = Hand().EulerAngles().y;
    SetSmooth(false);
    if (weapon_->launchSettings.kinematicWhenHeld) rigidbody_->SetKinematic(true);
  }
  if (isDue_) Launch();
}

/// Carried along in each frame, as the eye moves in each, and with the same side towards it.
void HeldPhysicsObject::LateUpdate() {
  constexpr float kFollow = 20;  // part of the way that it makes up a second of his
  if (state_ != State::Carried || !holder_ || Time::timeScale == 0) return;
  const float yaw = Hand().EulerAngles().y;
  const Quaternion turn = Quaternion::Euler({0, yaw - std::exchange(yaw_, yaw), 0});
  rigidbody_->SetRotation(turn * rigidbody_->Rotation());
  // From where it was put, not from where its limp legs have dragged it since.
  const float part = 1 - std::exp(-kFollow * TimeScaleUtility::HandDelta());
  Put(Vector3::Lerp(place_, IsHandSeen() ? HoldPlace() : BelowView(), part));
  if (!rigidbody_->IsKinematic()) rigidbody_->SetVelocity({});
  if (limbs_) limbs_->TakeAlong();
}

void HeldPhysicsObject::Follow() {
  if (!IsHeld()) return;
  Put(HoldPlace());
  startPlace_ = place_;
  if (limbs_) limbs_->TakeAlong();
}

// ---- Thrown ------------------------------------------------------------------------------------

/// On its way to him, too, but not out of a wall that it is pulled through.
void HeldPhysicsObject::Launch() {
  if (!IsHeld()) return;
  isDue_ = state_ == State::Pulled && IsBehindWall();
  if (!isDue_) Throw(weapon_->launchSettings.launchSpeed);
}

bool HeldPhysicsObject::IsBehindWall() const {
  const Vector3 place = Middle();
  return SceneObjectUtility::IsTaken(place, size_ / 2) ||
         SceneObjectUtility::IsLineBlocked(Hand().Position(), place);
}

/// Where it is held, or should be: in a quick turn it lags behind.
Vector3 HeldPhysicsObject::PlaceBeside() {
  const Vector3 place = Middle();
  const bool isBehindHim = Hand().InverseTransformPoint(place).z < 0;
  return OffWalls(isBehindHim || IsBehindWall() ? HoldPlace() : place);
}

/// The same place, but before his eye if it would meet anything else on its way from there.
Vector3 HeldPhysicsObject::PlaceToThrow() {
  const Transform& hand = Hand();
  const Vector3 beside = PlaceBeside(), aim = AimPoint();
  const float distance = Vector3::Distance(beside, hand.Position());
  const Vector3 before = hand.Position() + hand.Forward() * distance;
  if (SceneObjectUtility::IsLineBlocked(hand.Position(), before)) return beside;
  // Whatever is so near that this place lies in it is what he wants to hit.
  const bool isNear = Vector3::Distance(aim, hand.Position()) < distance + 2 * size_;
  const LayerMask inTheWay = isNear ? kFirmLayers : kAimedLayers;
  constexpr float kCorners = 1.3f;  // of a crate reach so much further than its sides
  const Vector3 way = aim - beside;
  const float far = way.Magnitude() - 2 * size_;  // there he wants it to meet something
  const bool isFree =
      !SceneObjectUtility::IsTaken(beside, size_) &&
      (far <= 0 || Physics::SphereCastAll(beside, size_ * kCorners, way, far, inTheWay).empty());
  return isFree ? beside : OffWalls(before);
}

void HeldPhysicsObject::Throw(float speed) {
  Vector3 velocity;
  if (holder_) {
    Put(speed > 0 ? PlaceToThrow() : PlaceBeside());
    if (limbs_) limbs_->TakeAlong();
    const Vector3 way = AimPoint() - place_;
    velocity = way.Normalized() * speed;
    if (speed > 0)  // as much higher as it will fall on its way
      velocity -= *Physics::gravity * (Mathf::Min(way.Magnitude() / speed, 1.f) / 2);
    holder_->heldObject = {};
  }
  state_ = State::Thrown;
  isDue_ = false;
  flightTime_ = 0;
  struckSomething_ = false;
  ShowHeld(false);
  SetSolid(true);
  SetSmooth(true);
  if (link_)
    if (auto collider = link_->GetComponentInChildren<Collider>(true)) collider->SetEnabled(true);
  rigidbody_->SetKinematic(false);
  if (limbs_) rigidbody_->SetConstraints(Rigidbody::kFreezeNone);
  rigidbody_->continuous = true;
  rigidbody_->useGravity = true;
  rigidbody_->drag = weapon_->launchSettings.launchDrag;
  for (const auto& limb : GetComponentsInChildren<Rigidbody>())  // its limp legs fly with it
    limb->SetVelocity(velocity);
  if (speed == 0) Restore();  // only dropped
}

/// Not when he is gone or dead, or holds another weapon. Nor when the level is over: then he throws
/// nothing any more, and it would come along into the lift.
bool HeldPhysicsObject::IsHolderAble() const {
  const auto player = holder_ ? holder_->HoldingPlayer() : nullptr;
  return holder_ && holder_->HeldWeapon() == weapon_ && !LevelManager::IsLevelOver() &&
         !(player && player->IsDead());
}

void HeldPhysicsObject::FixedUpdate() {
  if (IsHeld() && !IsHolderAble()) return Throw(0);
  if (state_ == State::Pulled) Pull(Time::deltaTime);
  if (!IsFlying()) return;
  if (struckSomething_) HurtItself();
  velocity_ = rigidbody_->Velocity();
  spin_ = rigidbody_->AngularVelocity();
  turn_ = rigidbody_->Rotation();
  flightTime_ += Time::deltaTime;
  if (flightTime_ > weapon_->launchSettings.flightTime) Restore();
}

void HeldPhysicsObject::OnCollisionEnter(const Collision& strike) {
  const auto player = PlayerCharacter::Instance();
  const auto root = strike.collider->transform->Root();
  if (!IsFlying() || (player && root == player->transform->Root())) return;
  if (strike.collider->gameObject->layer == Layer::Shell) {  // it flies on, as shots do
    SceneObjectUtility::IgnoreCollisions(gameObject, strike.collider->gameObject);
    rigidbody_->SetVelocity(velocity_);
    rigidbody_->SetAngularVelocity(spin_);  // turned over, it would break on the floor
    return rigidbody_->SetRotation(turn_);
  }
  struckSomething_ = true;
  const auto own = GetComponentInChildren<DamageableBody>();
  const auto victim = HealthComponent::FindFor(strike.collider);
  if (!own || !victim || victim == Ref<HealthComponent>(own)) return;
  constexpr float kWeight = 1.5f;  // the more it can take, the more it deals out
  const auto thrower = holder_ ? holder_->ownerBody : nullptr;
  DamageableBody::TellIfItHolds(thrower, *strike.collider->gameObject);
  DamageInfo blow{.amount = kWeight * own->maxHealth * (thrower ? thrower->damageFactor : 1),
                  .instigator = thrower ? thrower->transform : transform,
                  .source = transform,
                  .cause = weapon_};
  if (!strike.contacts.empty()) {
    blow.point = strike.contacts.front().point;
    blow.normal = strike.contacts.front().normal;
  }
  victim->ApplyDamage(blow);
  transform->Root()->SendMessage(MessageNames::kHit);
}

/// It breaks of its own blow, unless something on it takes it.
void HeldPhysicsObject::HurtItself() {
  constexpr float kBlow = 100, kScratch = 10, kScratchPause = 0.5f;
  const auto thrower = holder_ ? holder_->ownerBody : nullptr;
  const Ref<HealthComponent> own =
      selfDamageTarget ? selfDamageTarget : GetComponentInChildren<HealthComponent>();
  if (selfDamageTarget) {
    struckSomething_ = false;
    if (nextScratchTime_ > Time::time) return;
    nextScratchTime_ = Time::time + kScratchPause;
  }
  if (own)  // a machine is beaten by whoever threw it, a crate only used up
    own->ApplyDamage({.amount = selfDamageTarget ? kScratch : kBlow,
                      .instigator = thrower && body ? thrower->transform : transform,
                      .source = transform,
                      .cause = weapon_});
}

void HeldPhysicsObject::Restore() {
  state_ = State::Free;
  if (body) body->EndStunNow();
  rigidbody_->drag = drag_;
  rigidbody_->angularDrag = angularDrag_;
  rigidbody_->useGravity = usedGravity_;
  rigidbody_->continuous = wasContinuous_;
  Destroy(std::exchange(link_, {}));
  SceneObjectUtility::EnableAll(heldBehaviours);
  for (GameObject& object : Alive(hidden_)) object.SetActive(true);
  SetEnabled(false);
}

void HeldPhysicsObject::OnDestroy() { Destroy(std::exchange(link_, {})); }

}  // namespace halvorn
