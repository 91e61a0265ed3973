// What a shot does to what it meets.
#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/damage/SparedByName.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/projectiles/SeenSurface.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/movers/TransformFollower.h"

namespace halvorn {

// Turns a touch into a verdict on the flight. Physics callbacks go through Meet, which sorts out
// what the shot flies through, what throws it back and what swallows it; the rest reaches Hit, as
// HandleHit does directly. Hit settles the grip, deals the damage, judges how the flight goes on
// and leaves the traces, in that order, since each step uses the results before it. All steps
// share flight_: its last velocity and rotation stand for the motion before the contact, and
// expired and isStuck shut out further touches from the callbacks.
constexpr std::string_view kDeflectEvent = "Deflect";

static bool IsUnder(const Ref<Component>& part, const Ref<Transform>& root) {
  return part && part->transform->Root() == root;
}

/// The serpent hangs together by threads alone: each of its joints is a root.
static bool IsJointOf(const Ref<StunnableBody>& machine, const Ref<Transform>& root) {
  // A joint's parent chain ends at the joint itself, so its link to the owner has to lead back to
  // the machine.
  const auto joint = machine ? root->GetComponent<TetherSegment>() : nullptr;
  return joint && IsUnder(joint->owner, machine->transform->Root());
}

/// The shots of a volley ring as one.
static void RingOnce(GameObject& struck) {
  constexpr float kVolley = 0.06f;  // seconds
  static Static<float> rungAt{-1.f};
  // A silent call leaves the stored time alone: after a ring at 10.00 a touch at 10.04 is mute,
  // and one at 10.07 rings again. The sign is dropped so that a stored time ahead of the clock
  // doesn't mute it for long.
  if (std::abs(Time::time - *rungAt) < kVolley) return;
  *rungAt = Time::time;
  SoundEventManager::PostEvent(kDeflectEvent, &struck);
}

// ---- Touches -----------------------------------------------------------------------------------

void Projectile::OnCollisionEnter(const Collision& collision) {
  // One physics step can bring several contacts, and the first may already have ended the flight
  // or made it stick. The contact list must not be empty, as its front is read next.
  if (collision.contacts.empty() || !weapon_ || flight_.expired || flight_.isStuck) return;
  const ContactPoint& contact = collision.contacts.front();
  Collider& other = *collision.collider;
  // The other verdicts are carried out inside Meet. Passing needs work here, because the solver
  // has already reacted to the contact.
  if (Meet({*other.gameObject, other, contact.normal, contact.point}) == After::Passes)
    IgnoreCollisionWith(other);
}

void Projectile::OnTriggerEnter(Collider& other) {
  // A trigger touch brings no contact point, so the shot's own place stands in and the normal
  // stays zero, which keeps Judge from bouncing it.
  if (other.IsTrigger() || !weapon_ || flight_.expired || flight_.isStuck) return;
  Meet({*other.gameObject, other, {}, transform->Position()});
}

void Projectile::HandleHit(GameObject& object, Collider& collider, Vector3 normal, Vector3 point) {
  // Goes past Meet: owner, mates, mirrors and deflectors aren't looked at, and the caller has to
  // know that the touch counts.
  if (weapon_ && !flight_.expired) Hit({object, collider, normal, point});
}

/// Those of one volley begin in the same place. And another one may stick in it by now.
bool Projectile::IsMate(const GameObject& other) const {
  const auto shot = other.GetComponentInParent<Projectile>();
  if (!shot || shot == Ref(this)) return false;
  // The ages must be exactly equal, so two shots of one owner fired at different moments do meet.
  // The second half covers a shot that hangs below this one.
  return (shot->owner_ == owner_ && shot->flight_.age == flight_.age) ||
         shot->transform->IsChildOf(*transform);
}

Projectile::After Projectile::Meet(const Touch& touch) {
  const auto root = touch.collider.transform->Root();
  const auto player = PlayerCharacter::Instance();
  const bool isOwners = IsUnder(owner_, root) || IsJointOf(owner_, root);
  if (root == flight_.passedRoot || (isOwners && !owner_->harmsItself) || IsMate(touch.object))
    return After::Passes;

  const auto mirror = touch.object.GetComponent<BounceSurface>();
  // An owner with harmsItself gets past the test above, so isOwners is asked again: his own mirror
  // doesn't throw the shot back. Until deafUntil a mirror counts as a plain object and the touch
  // runs on through the tests below. These bounces aren't held to maxBounces, though they raise
  // the count that BounceOff compares with it.
  if (mirror && mirror->enabled() && !isOwners && Time::time > flight_.deafUntil) {
    RingOnce(touch.object);
    const auto bearer = root->GetComponentInChildren<StunnableBody>();
    if (player && owner_ == player->body && bearer) player->ShowThrottledNotice();
    Bounce(touch, true);
    return After::Bounces;
  }
  // A Deflector with a working BounceSurface has normally been dealt with above; any other
  // swallows the shot. Hit isn't reached, so there is neither damage nor a mark from here.
  if (touch.object.layer == Layer::Deflector) {
    RingOnce(touch.object);
    if (IsUnder(player, root)) RunModifierDispatcher::ForwardDamageAbsorbed(Damage());
    Expire();
    return After::Ends;
  }
  // Stands after mirrors and deflectors, so even a shot with ignoresPlayer is turned or swallowed
  // by those he bears.
  const int layer = touch.object.layer;
  if (layer == Layer::ThrownWeapon || layer == Layer::Shell ||
      (ignoresPlayer && IsUnder(player, root)))
    return After::Passes;
  return Hit(touch);
}

void Projectile::Bounce(const Touch& touch, bool givesUpHoming) {
  constexpr float kDeafTime = 0.15f;  // seconds
  ++flight_.bounceCount;
  // The solver may have changed the current velocity already, so the stored one is mirrored: (3,
  // -4, 0) on a floor with normal (0, 1, 0) becomes (3, 4, 0), with the speed still 5.
  const Vector3 before = flight_.lastVelocity;
  const Vector3 after = Vector3::Reflect(before, touch.normal);
  SetVelocity(after);
  flight_.launchVelocity = after;
  const Quaternion rotation = body_ ? flight_.lastRotation : transform->Rotation();
  // Turns the shot by the same rotation that turns its way, so its nose keeps its angle to the
  // flight.
  Turn(Quaternion::FromToRotation(before, after) * rotation);
  if (body_) body_->SetConstraints(Rigidbody::kFreezeRotation);
  if (driver_) driver_->SetEnabled(false);
  // Written both ways: a mirror ends the homing, while a bounce from BounceOff clears the flag.
  flight_.homing.hasGivenUp = givesUpHoming;
  flight_.deafUntil = Time::time + kDeafTime;
  if (touch.object.layer != Layer::Deflector) return;
  const auto player = PlayerCharacter::Instance();
  if (!IsUnder(player, touch.object.transform->Root())) return;
  // Reported before SendBack raises the strength, so it is the damage of the shot as it came in.
  RunModifierDispatcher::ForwardDamageAbsorbed(Damage());
  gameObject->layer = Layer::DeflectedShot;  // it is his now
  const auto shooter = std::exchange(owner_, player->body);
  // Must come between the change of owner and PassThrough. It lifts the old exceptions, so that
  // the former owner can be hit; called later, it would also undo those just made for the player.
  MeetAll();
  PassThrough(player->transform->Root());
  // If the shooter is gone or was the player himself, the plain reflection from Bounce stands.
  if (shooter && shooter != owner_) SendBack(*shooter);
}

/// A mirror would send it past him: it comes from above or below, and the fan is never quite square
/// to it.
void Projectile::SendBack(const StunnableBody& shooter) {
  constexpr float kHarder = 3;
  const auto open = Homing::WeakSpot(shooter, transform->Position());
  const Vector3 way = (open ? open : shooter.GetAimTransform())->Position() - transform->Position();
  // Only the direction is new. With a last speed of 20, a way of (0, 3, 4) gives (0, 12, 16).
  const Vector3 after = way.Normalized() * flight_.lastVelocity.Magnitude();
  SetVelocity(after);
  flight_.launchVelocity = after;
  Turn(Quaternion::LookRotation(way));
  // Set, not multiplied, so a shot that is sent back twice is no stronger than after the first
  // time.
  flight_.strength = kHarder;
  // The loop doesn't stop at the first match: if several hands hold such a weapon, the last one
  // gets the credit that Hurt reports.
  for (const WeaponController& hand : Alive(PlayerCharacter::Instance()->equipSlots))
    if (const auto weapon = hand.HeldWeapon(); weapon && weapon->spawnedObjectPrefab)
      flight_.sentBackBy = weapon;
}

void Projectile::IgnoreCollisionWith(Collider& other) {
  if (colliders_.empty()) return;
  for (const auto& own : colliders_) {
    Physics::IgnoreCollision(own, &other);
    // Noted down so that MeetAll can lift the exception again.
    ignoredPairs_.emplace_back(own, &other);
  }
  SetVelocity(flight_.lastVelocity);  // the contact has neither slowed it down nor turned it
  if (!body_) return;
  body_->SetRotation(flight_.lastRotation);
  body_->SetAngularVelocity(flight_.lastSpin);
}

void Projectile::SetSolid(bool solid) {
  for (Collider& part : Alive(colliders_)) part.SetEnabled(solid);
}

void Projectile::MeetAll() {
  // Either collider may have been destroyed since the pair was noted.
  for (const auto& [own, other] : ignoredPairs_)
    if (own && other) Physics::IgnoreCollision(own, other, false);
  ignoredPairs_.clear();
  // Bodies it has flown through can be hurt again from here on.
  flight_.passed.clear();
}

void Projectile::PassThrough(Ref<Transform> root) {
  // Meet compares this root on each touch. With a Rigidbody the collider pairs are shut off as
  // well, so that the solver doesn't push the shot before Meet is asked.
  flight_.passedRoot = root;
  if (body_)
    SceneObjectUtility::IgnoreCollisions(gameObject, root->gameObject, true, &ignoredPairs_);
}

// ---- Hits --------------------------------------------------------------------------------------

/// What was struck, what that means for its flight, and what it leaves there.
Projectile::After Projectile::Hit(const Touch& touch) {
  // Has to run before Strike: FindGrip foretells whether the victim survives, and that needs its
  // hit points from before the hit.
  const Grip grip = weapon_->stickOnHit ? FindGrip(touch) : Grip::None;
  if (grip != Grip::None) Stick(touch);
  // A shot that holds fast skips Strike, so the touch itself costs no hit points; the body is
  // merely told of it below.
  const Struck struck = grip == Grip::Fast ? Struck::Thing : Strike(touch);
  if (grip == Grip::Fast && weapon_->damage > 0)
    DamageableBody::TellIfItHolds(owner_, touch.object);
  const After after = Judge(touch, struck, grip);
  LeaveTraces(touch, struck, grip, after);
  return after;
}

static bool IsSurface(const Collider& collider) {
  return LayerRules::IsReservedLayer(collider.gameObject->layer);
}

/// Who loses the hit points; none for what can't be hurt.
static DamageableBody* VictimAt(const Component& part) {
  const auto body = part.GetComponentInParent<DamageableBody>();
  return body ? &body->Victim() : nullptr;
}

/// Whether it has gone through another part of the same body.
bool Projectile::HasPassed(const Touch& touch) const {
  const auto* victim = VictimAt(touch.collider);
  // Compares who loses the hit points, not the colliders: a shot that went through an arm doesn't
  // count again at the chest if both lead to the same victim.
  return victim && std::ranges::any_of(flight_.passed, [&](const Ref<Collider>& part) {
           return part && VictimAt(*part) == victim;
         });
}

Projectile::Struck Projectile::Strike(const Touch& touch) {
  const WeaponItem& weapon = *weapon_;
  // Stands before the mask, so that a hitMask without the surface layers doesn't let the shot
  // through walls. An empty hitMask lets everything be hit.
  if (weapon.endOnSurfaces && IsSurface(touch.collider)) return Struck::Thing;
  if (weapon.hitMask && !weapon.hitMask.Contains(touch.object.layer)) return Struck::Unmeant;
  // What it already lies against is neither pushed nor hurt again, yet it still counts as a thing
  // in the way.
  if (std::count(flight_.stops.begin(), flight_.stops.end(), Ref(&touch.collider)))
    return Struck::Thing;
  if (HasPassed(touch)) return Struck::Unmeant;
  weapon.Push(touch.collider, touch.normal * -1, touch.point);
  return Hurt(touch);
}

/// Whatever it does to who is there.
bool Projectile::EndsAt(const Touch& touch) const {
  const WeaponItem& weapon = *weapon_;
  if (!weapon.endOnSurfaces) return false;
  // Outside surfaceMask the two flags decide: without stopOutsideMask the shot ends there, with it
  // Judge brings it to a halt instead.
  return IsSurface(touch.collider) ||
         (!weapon.stopOutsideMask && !weapon.surfaceMask.Contains(touch.object.layer));
}

/// The first that applies holds.
Projectile::After Projectile::Judge(const Touch& touch, Struck struck, Grip grip) {
  const WeaponItem& weapon = *weapon_;
  if (struck == Struck::Unmeant) return After::Passes;
  // Comes before passThroughBodies, so even a piercing shot ends at an immune body.
  if (struck == Struck::Immune) return After::Ends;
  const bool isBody = struck == Struck::Body || struck == Struck::HurtBody;
  const bool passes = isBody && weapon.passThroughBodies;
  if (grip != Grip::None) {
    // Fast always arrives as Struck::Thing, so passes matters for Riding alone: a piercing shot
    // that rides a body sticks there even where it would otherwise end.
    const bool ends = expireOnStick || (grip == Grip::Riding && EndsAt(touch));
    return ends && !passes ? After::Ends : After::Sticks;
  }
  if (passes) return After::Passes;
  // Without a normal there is nothing to reflect about. A touch on the face it has just left isn't
  // a new bounce and falls through to the tests below.
  if (!isBody && weapon.bounces && touch.normal != Vector3::Zero && !HasJustLeft(touch))
    return BounceOff(touch);
  if (EndsAt(touch)) return After::Ends;
  if (weapon.stopOutsideMask && !weapon.surfaceMask.Contains(touch.object.layer)) {
    SetVelocity({});
    flight_.spins = false;
  }
  return After::Stops;
}

/// The same face as the last time. A room may be one thing all round, so its other walls count.
bool Projectile::HasJustLeft(const Touch& touch) const {
  constexpr float kSame = 0.97f;  // of two normals
  // For unit normals 0.97 is an angle of about 14 degrees. Floor (0, 1, 0) and wall (1, 0, 0) of
  // one collider give 0, so the shot may bounce from one to the other.
  return flight_.lastBounce == Ref(&touch.collider) &&
         Vector3::Dot(flight_.lastBounceNormal, touch.normal) > kSame;
}

/// Only walls throw it back for long.
Projectile::After Projectile::BounceOff(const Touch& touch) {
  flight_.lastBounce = &touch.collider;
  flight_.lastBounceNormal = touch.normal;
  // With maxBounces at 2 the counts 0 and 1 still bounce, and the third touch ends the flight.
  // Bounces off mirrors are in the count too.
  if (flight_.bounceCount >= weapon_->maxBounces) return After::Ends;
  Bounce(touch, false);
  // Off anything but a surface it is turned first and ends all the same, so LeaveTraces finds it
  // with its new heading.
  return IsSurface(touch.collider) ? After::Bounces : After::Ends;
}

void Projectile::LeaveTraces(const Touch& touch, Struck struck, Grip grip, After after) {
  // Doesn't depend on the flight ending: a shot with endOnSurfaces marks a wall that it bounces
  // off, too.
  if (struck != Struck::Unmeant && (grip != Grip::None || EndsAt(touch))) LeaveMark(touch);
  if (after != After::Ends) return;
  // On himself it would hide who fires; the ink at the picture's edge tells him enough.
  if (touch.object.layer != Layer::Player) ShowHit(struck == Struck::HurtBody);
  // Comes last, as the mark and the effect still draw on the shot's weapon and place.
  Expire();
}

Projectile::Grip Projectile::FindGrip(const Touch& touch) const {
  // An empty stickLayers allows every layer.
  if (weapon_->stickLayers && !weapon_->stickLayers.Contains(touch.object.layer)) return Grip::None;
  if (!weapon_->stickOnlyIfSurvives) return Grip::Fast;
  if (touch.object.GetComponent<NoStickMarker>()) return Grip::None;
  const auto body = touch.object.GetComponentInParent<DamageableBody>();
  if (!body || body->ownerProjectile == Ref(this)) return Grip::Fast;
  const DamageableBody& victim = body->Victim();
  // If this hit would kill, there is nobody left to ride on, and the shot goes on as one that
  // doesn't stick.
  return victim.IsDeadly(victim.LossBy(Damage())) ? Grip::None : Grip::Riding;
}

SeenSurface Projectile::SeenAt(const Touch& touch) const {
  return SeenSurface::At(touch.collider, touch.point, touch.normal, flight_.lastVelocity);
}

/// What moves as one below a whole thing. Its small parts may break off and its lights go out, and
/// what sits there shall stay.
static Ref<Transform> BranchOf(Ref<Transform> part, const Ref<Transform>& whole) {
  while (part != whole && part->Parent() != whole) part = part->Parent();
  // With whole > arm > hand > lamp, the lamp yields the arm, and whole yields itself. The part
  // must be whole or lie below it, for the loop has no other end.
  return part;
}

void Projectile::Stick(const Touch& touch) {
  flight_.isStuck = true;
  flight_.spins = false;
  SetVelocity({});
  if (body_) body_->SetConstraints(Rigidbody::kFreezeAll);
  // Its colliders would otherwise press against the very thing it hangs on.
  SetSolid(false);
  transform->SetLocalScale(flight_.scale);
  const SeenSurface seen = SeenAt(touch);
  // Moves the shot from the collider's face to the visible one: touched at x = 2.0 and seen at
  // 2.1, a shot at 1.9 goes to 2.0. This comes before it is attached, so that it is held in the
  // corrected place.
  if (seen) transform->SetPosition(transform->Position() + seen.point - touch.point);
  const auto part = BranchOf(seen ? seen.on : touch.collider.transform, touch.collider.transform);
  if (const auto link = GetComponent<StickToTarget>())
    link->Attach(part->gameObject);
  else
    transform->SetParent(part);
  // Made once and then kept, so sticking again doesn't add a second one.
  if (!stuckVisual_ && weapon_->stuckVisualPrefab)
    stuckVisual_ = Instantiate(weapon_->stuckVisualPrefab, Ref(transform));
  for (GameObject& object : Alive(stuckObjects)) object.SetActive(true);
  weapon_->Push(touch.collider, touch.normal * -1, touch.point);
}

void Projectile::ComeLoose() {
  // Takes back the stuck state, the freeze and the missing colliders, but not the parent or the
  // velocity; FallOff sees to those.
  flight_.isStuck = false;
  if (body_) body_->SetConstraints(Rigidbody::kFreezeNone);
  SetSolid(true);
  for (GameObject& object : Alive(stuckObjects)) object.SetActive(false);
}

void Projectile::FallOff() {
  constexpr float kPace = 9;  // metres a second; most weigh nothing
  transform->SetParent({});
  ComeLoose();
  // Comes after ComeLoose, since a body that is still frozen wouldn't move.
  SetVelocity(Vector3::Down * kPace);
}

Projectile::Struck Projectile::Hurt(const Touch& touch) {
  const WeaponItem& weapon = *weapon_;
  // With neither damage nor stun everyone counts as a thing, so passThroughBodies has no effect
  // for such a weapon.
  if (weapon.damage <= 0 && weapon.stunDuration <= 0) return Struck::Thing;
  GameObject& root = *touch.object.transform->Root()->gameObject;
  const auto actor = root.GetComponent<StunnableBody>();
  if (actor && owner_ && owner_->isPlayerBody && actor->kind == BodyKind::Sealed)
    return Struck::Immune;
  if (actor && actor->IsShielded()) {
    if (actor->isPlayerBody && actor != owner_)
      RunModifierDispatcher::ForwardDamageAbsorbed(Damage());
    // A shielded actor is still a body: it loses nothing, but a piercing shot flies on through it.
    return Struck::Body;
  }
  if (actor && actor->isPlayerBody) {
    // His own shot does nothing to a player without harmsItself, though the touch still counts as
    // one on a body.
    if (actor != owner_ || actor->harmsItself) HurtPlayer(*actor, touch);
    return Struck::Body;
  }

  const auto body = touch.object.GetComponentInParent<DamageableBody>();
  DamageableBody::TellIfItHolds(owner_, touch.object);
  if (!body) return HurtThing(touch) ? Struck::HurtBody : Struck::Thing;
  const bool isGone = body->IsBroken() && body->destroyRootOnBreak;  // with this frame
  if (isGone) return Struck::Unmeant;  // the rest of a volley flies on to who is behind
  // A body that belongs to this very shot takes nothing from it.
  if (body->ownerProjectile == Ref(this)) return Struck::Body;
  if (GameSettings::Debug().logDamage)
    Log::Info(Text("Hits ", body->Name(), " with ", Damage()), this);
  // Held as a Ref because the hit may destroy the victim; it is asked again before the kill is
  // reported.
  const Ref<DamageableBody> victim = &body->Victim();
  const bool wasAlive = !victim->IsDead();
  const bool falls = body->TakeHit(Damage(), touch.point, touch.normal, weapon_, owner_);
  // A kill counts for the one who sent the shot back if this very hit felled the victim; one that
  // was dead before brings nothing.
  if (flight_.sentBackBy && wasAlive && falls && victim) flight_.sentBackBy->ReportKill(*victim);
  return Struck::HurtBody;
}

/// What breaks, but is no machine's and no prop's body.
bool Projectile::HurtThing(const Touch& touch) const {
  const auto health = touch.object.GetComponentInParent<HealthComponent>();
  return health && health->ApplyDamage({.amount = Damage(),
                                        .instigator = owner_ ? owner_->transform : transform,
                                        .source = transform,
                                        .cause = weapon_});
}

void Projectile::HurtPlayer(StunnableBody& player, const Touch& touch) const {
  const auto health = player.GetComponent<PlayerDamageHandler>();
  // Asked before ApplyDamage, which may start the cooldown anew and make the first hit look like a
  // later one.
  const bool isFirst = health->CooldownOver();
  if (weapon_->damage > 0) {
    const Ref<Transform> shooter = owner_ ? owner_->transform : transform;
    DamageInfo damage{
        .amount = Damage(), .instigator = shooter, .source = transform, .cause = weapon_};
    // The muzzle is handed on for shots of others, not for those he fired himself.
    if (owner_ != Ref(&player)) damage.muzzle = flight_.muzzle;
    health->ApplyDamage(damage);
  } else {
    // Reached with no damage but some stun, as Hurt has already turned away weapons with neither.
    player.StunFor(weapon_->stunDuration);
  }
  if (!isFirst) return;  // several at once push no harder than one
  // The normal points away from the player, so the minus drives him along with the shot: normal
  // (0, 0, 1), beamPushFactor 4 and pushFactor 0.5 give (0, 0, -2).
  player.GetComponent<FirstPersonMotor>()->AddForce(touch.normal *
                                                    -(weapon_->beamPushFactor * player.pushFactor));
}

// ---- What is seen of it ------------------------------------------------------------------------

void Projectile::LeaveMark(const Touch& touch) const {
  if (GameSettings::Instance()->decalsOff || touch.object.layer == Layer::Player ||
      SparedByName::FromMarks(touch.object))
    return;
  FadingObjectRegistry::LeaveByShot(weapon_->hitMarkPrefab, SeenAt(touch), touch.collider);
}

void Projectile::ShowHit(bool hurtsBody) {
  const auto effect = weapon_->SpawnHitEffect(*transform);
  // Blows on a shield come here with hurtsBody false, so their effect is introduced as one on a
  // wall would be.
  if (effect && !hurtsBody) Introduce(*effect);
}

}  // namespace halvorn
