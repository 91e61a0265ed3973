#include "halvorn/combat/projectiles/GrappleHook.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(GrappleHook,
         FIELDS(releaseDistance, maxLength, launchForce, pullStrength, fallFloor, rope),
         MUST_HAVE(rope))

void GrappleHook::Launch(Ref<WeaponController> controller) {
  controller_ = controller;
  weapon_ = controller->HeldWeapon();
  body_ = GetComponent<Rigidbody>();
  ropeMid_ = transform->Position();
  if (body_) {
    body_->continuous = true;
    body_->AddForce(transform->Forward() * (launchForce * TimeScaleUtility::kStep),
                    ForceMode::Impulse);
  }
  // Metres behind that; it should have touched something before, though lifts move on meanwhile.
  constexpr float kBehind = 0.5f, kBehindMoving = 4;
  constexpr LayerMask kHolds =
      Physics::kDefaultRaycastLayers &
      ~(1 << Layer::Player | 1 << Layer::PlayerBody | 1 << Layer::ThrownWeapon);
  // The nearest thing may have moved out of its way when it comes there.
  float farthest = 0;
  for (const RaycastHit& hit :
       Physics::RaycastAll(ropeMid_, transform->Forward(), maxLength, kHolds))
    farthest = Mathf::Max(farthest, hit.distance + (hit.rigidbody ? kBehindMoving : kBehind));
  reach_ = farthest > 0 ? farthest + ToHook().Magnitude() : 2 * maxLength;
  LateUpdate();
}

/// From the middle of whom it pulls.
Vector3 GrappleHook::ToHook() const {
  return transform->Position() - controller_->ownerBody->GetCentre()->Position();
}

void GrappleHook::OnCollisionEnter(const Collision& contact) {
  const Ref<Collider>& other = contact.collider;
  if (attached_ || !controller_ || other->gameObject->layer == Layer::Player) return;
  if (!contact.contacts.empty()) {  // since then it has slid along the wall
    const ContactPoint& touch = contact.contacts.front();
    const float size = Vector3::Dot(transform->Position() - touch.point, touch.normal);
    transform->SetPosition(touch.point + touch.normal * size);
    const Vector3 way = ToHook();
    overEdge_ = OverEdge(*other, touch.point, touch.normal, way);
    const auto seen = SeenSurface::At(*other, touch.point, touch.normal, way);
    if (seen && overEdge_ == Vector3::Zero) transform->SetPosition(seen.point + seen.normal * size);
  }
  anchor_ = other->transform;
  anchorPlace_ = anchor_->InverseTransformPoint(transform->Position());
  Attach();
}

Vector3 GrappleHook::OverEdge(const Collider& held, Vector3 place, Vector3 normal, Vector3 way) {
  if (!(1 << held.gameObject->layer & kFirmLayers)) return {};
  constexpr float kAbove = 1.85f, kFree = 1, kBehind = 0.3f;                 // metres
  const float reach = held.gameObject->layer == Layer::Platform ? 2.5f : 4;  // some have a roof
  const Vector3 out = SpatialMath::Flatten(normal).Normalized();
  const Vector3 back = -SpatialMath::Flatten(way).Normalized();
  const Vector3 fore = place + back * 0.5f + Vector3::Up * 0.5f;
  // The very rim looks up, too, but ends there.
  if (normal.y >= 0.5f && Physics::Raycast(fore, Vector3::Down, 1.5f, kFirmLayers)) return {};
  // From a wall, or the bevel below an edge.
  Vector3 before = back * 1.5f;
  before += out * std::max(0.f, 0.8f - Vector3::Dot(before, out));
  Vector3 free = before;
  // Whoever hits a gallery from below, right behind its edge, meant that; and any part of a lift.
  if (normal.y <= -0.9f) {
    constexpr float kWidest = 5, kStep = 0.6f;
    float edge = 1.2f;
    if (held.gameObject->layer == Layer::Platform)
      while (edge < kWidest && Physics::Raycast(place + back * edge + Vector3::Down * kStep,
                                                Vector3::Up, 2 * kStep, kFirmLayers))
        edge += kStep;
    before = back * (edge + 1.3f);
    free = back * edge;
  }
  const Vector3 high = place + Vector3::Up * reach;  // he can still grab an edge there
  if (Physics::Raycast(high + free, -free, free.Magnitude() + kBehind, kFirmLayers)) return {};
  const auto rim = Physics::SphereCast(high, kBehind, Vector3::Down, reach, kFirmLayers);
  const float above = kAbove + std::max(0.f, rim.point.y - place.y);     // it may have a rail
  constexpr LayerMask kHeld = kFirmLayers | 1u << Layer::IgnoreRaycast;  // by the open sky, too
  const bool hasRoom =  // under a ceiling he would never arrive there
      !Physics::Raycast(place + free + Vector3::Down * kFree, Vector3::Up, above + 2 * kFree,
                        kHeld);
  return hasRoom ? before + Vector3::Up * above : Vector3::Zero;
}

void GrappleHook::Attach() {
  attached_ = true;
  if (body_) {
    body_->SetVelocity({});
    body_->SetKinematic(true);
  }
  if (controller_) controller_->SetAmmo(0);
}

void GrappleHook::Release() {
  SetFallFloor(0);
  Destroy(gameObject);
}

void GrappleHook::OnDestroy() { SetFallFloor(0); }

void GrappleHook::SetFallFloor(float speed) const {
  const auto player = PlayerCharacter::Instance();
  if (attached_ && fallFloor != 0 && player && player->hub) player->hub->FallSpeedFloor.Set(speed);
}

bool GrappleHook::MustLetGo(float distance) const {
  if (!attached_) return distance > maxLength;
  const bool isLost = anchorPlace_ != Vector3::Zero && !anchor_;  // what held it is gone
  const auto thing = anchor_ ? anchor_->GetComponentInParent<HeldPhysicsObject>() : nullptr;
  const bool isSeized = thing && thing->IsHeld();  // he would fly after it for ever
  return isLost || isSeized || distance < releaseDistance || !controller_->triggerHeld;
}

void GrappleHook::FixedUpdate() {
  if (!controller_ || !controller_->ownerBody || controller_->HeldWeapon() != weapon_)
    return Release();
  if (anchor_) {
    const Vector3 hold = anchor_->TransformPoint(anchorPlace_);
    if (HasLeapt(transform->Position(), hold)) return Release();
    transform->SetPosition(hold);
  }
  const Vector3 way = ToHook() + overEdge_;
  const float distance = way.Magnitude();
  if (attached_ && distance < releaseDistance) SwingOver(overEdge_);
  if (MustLetGo(distance)) return Release();
  if (attached_) return Pull(way);
  if (distance <= reach_) return;
  Log::Info("The hook holds on to the air", this);
  Attach();
}

void GrappleHook::Pull(Vector3 way) const {
  const auto player = controller_->HoldingPlayer();
  if (!player || Time::timeScale == 0) return;
  SetFallFloor(-std::fabs(fallFloor));  // in each step, as another hook may just have let go
  PullPlayer(*player, way, pullStrength, overEdge_ != Vector3::Zero);
}

/// Where it flew over the edge of a gallery, he would hang below that.
static Vector3 OverEdgeInWay(Vector3 from, Vector3 way) {
  constexpr float kRadius = 0.3f, kBefore = 1;  // metres
  const auto edge = Physics::SphereCast(from, kRadius, way, way.Magnitude() - kBefore, kFirmLayers);
  if (!edge) return way;
  const Vector3 over = GrappleHook::OverEdge(*edge.collider, edge.point, edge.normal, way);
  return over == Vector3::Zero ? way : edge.point + over - from;
}

void GrappleHook::PullPlayer(PlayerCharacter& player, Vector3 way, float strength,
                             bool goesOverEdge) {
  constexpr float kLift = 0.1f;       // metres per step of 1/60 s
  constexpr float kDownwards = 0.3f;  // of the pull: there the floor is in his way
  constexpr float kBrake = 0.2f;      // in each step, of what he is too fast ahead
  const Vector3 over = OverEdgeInWay(player.body->GetCentre()->Position(), way);
  const Vector3 pull = over.Normalized() * strength;
  goesOverEdge |= over != way;
  if (player.motor->Grounded() && pull.y > -kDownwards * pull.Magnitude())
    player.SetThrottleLift(kLift);
  Vector3 throttle = player.hub->MotorThrottle.Get() + pull;
  const Vector3 ahead = SpatialMath::Flatten(pull);
  const float lift = Mathf::Max(0.f, throttle.y);  // who falls is no more than all too early
  const float early = Vector3::Dot(throttle, ahead) / ahead.SqrMagnitude() - lift / pull.y;
  if (goesOverEdge && pull.y > 0 && early > 0) throttle -= ahead * (early * kBrake);
  player.hub->MotorThrottle.Set(throttle);
}

void GrappleHook::SwingOver(Vector3 overEdge) {
  constexpr float kFast = 0.17f;          // metres per step of 1/60 s
  constexpr float kOn = 5.5f, kDeep = 4;  // metres; there he would land if he ran on
  constexpr float kFlight = 0.7f;         // seconds
  const auto player = PlayerCharacter::Instance();
  if (overEdge == Vector3::Zero || !player) return;
  const Vector3 ahead = -SpatialMath::Flatten(overEdge).Normalized();
  const Vector3 throttle = player->hub->MotorThrottle.Get();
  const float missing = kFast - Vector3::Dot(throttle, ahead);
  if (missing > 0) player->hub->MotorThrottle.Set(throttle + ahead * missing);
  const Vector3 head = player->transform->Position() + Vector3::Up * player->hub->Height.Get();
  if (!Physics::Raycast(head + ahead * kOn, Vector3::Down, kDeep, kFirmLayers))
    player->motor->fliesUntil = Time::time + kFlight;
}

void GrappleHook::LateUpdate() {
  constexpr float kFollow = 55;                   // how fast its end comes after, per second
  constexpr float kSmallest = 0.25f, kGrown = 4;  // of its size; metres, or it would hide the hand
  if (!rope || !controller_ || !controller_->ownerBody) return;
  transform->SetLocalScale(Vector3::One *
                           Mathf::Clamp(ToHook().Magnitude() / kGrown, kSmallest, 1));
  const Ref<Transform>& hand =
      controller_->muzzlePoint ? controller_->muzzlePoint : controller_->firePoint;
  if (hand)
    ropeMid_ = Vector3::Lerp(hand->Position(), ropeMid_, std::exp(-kFollow * Time::deltaTime));
  const auto seen = GetComponent<SmoothMotion>();
  const Vector3 place = transform->Position();
  rope->SetPosition(0, seen ? seen->Back().MultiplyPoint3x4(place) : place);
  rope->SetPosition(1, ropeMid_);
}

}  // namespace halvorn
