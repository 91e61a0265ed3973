/*
 * Takes a body's powers away and gives them back. Stuns, knockdowns and holds switch its parts
 * off, and FixedUpdate ends a stun when its time is over; the same step moves or kills a machine
 * that is lost and lets flying ones sleep far from the player. isStunned and holders_ together
 * decide whether the parts are off, so EndStun and SetHeld each heed the other. stopped_ remembers
 * which parts are to be switched on again, and SwitchPart keeps it right when somebody switches
 * one meanwhile.
 */
#include "halvorn/bodies/StunnableBody.h"

#include <algorithm>

#include "engine/animation/Animation.h"
#include "engine/animation/InverseKinematics.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/ColourHighlightSwitch.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/world/EffectPrefabLibrary.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(StunPart)
DESCRIBE(StunnableBody,
         FIELDS(isPlayerBody, attachPoint, visualRoot, centreAnchor, aimAnchor, damageBody,
                stunHighlight, stunEffectParent, stunEffectScale, appearRate, damageFactor,
                pushFactor, fireRateBonus, accuracyBonus, harmsActors, harmsItself))

constexpr float kLongestStun = 5;  // seconds, of one that was extended
constexpr float kForGood = 100;    // seconds
constexpr float kAbyss = -300;     // metres; no level reaches so deep

// ---- Being known to the level ------------------------------------------------------------------

void StunnableBody::Awake() {
  tracker = GetComponentInChildren<TargetTracker>();
  flyingAgent = GetComponent<FlyingAgent>();
  stunParts_ = GetComponentsInChildren<StunPart>();
  stunListener_ = GetComponent<IStunListener>();
  if (!body) body = GetComponent<Rigidbody>();
  // A damageBody that already belongs to another body keeps its owner.
  if (damageBody && !damageBody->stunnableBody) damageBody->stunnableBody = this;
  if (isPlayerBody) return;
  if (const auto level = LevelManager::Instance()) level->RegisterObject(this);
  if (const auto start = PlayerStartAnchor::Instance(); start && kind == BodyKind::AtStart)
    start->bodies.push_back(this);
}

void StunnableBody::OnDestroy() {
  if (const auto level = LevelManager::Instance()) level->UnregisterObject(this);
  if (const auto start = PlayerStartAnchor::Instance()) std::erase(start->bodies, Ref(this));
}

// Without a damageBody it can't die.
bool StunnableBody::IsAlive() const { return !damageBody || !damageBody->IsDead(); }

bool StunnableBody::IsShielded() const { return Time::time < shieldedUntil; }

bool StunnableBody::CanBeHit() const {
  return std::ranges::any_of(GetComponentsInChildren<Collider>(),
                             [](const auto& it) { return it->enabled() && !it->IsTrigger(); });
}

Ref<Transform> StunnableBody::GetAimTransform() const {
  return aimAnchor ? aimAnchor : GetVisualRoot();
}

// ---- Stuns -------------------------------------------------------------------------------------

bool StunnableBody::Refuses(bool force) const {
  // Force only overrules the exemption of props. Whoever is held down by DropDead refuses even
  // forced stuns until EndStunNow.
  return heldDown_ || (!force && kind == BodyKind::Prop);
}

void StunnableBody::StunFor(float seconds, bool force) {
  if (Refuses(force)) return;
  if (isStunned) {
    // Further stuns add up, but end at most five seconds from now: with 3 seconds left, 4 more
    // make 5 and not 7. The first one isn't capped.
    stunEndTime_ = std::min(stunEndTime_ + seconds, Time::time + kLongestStun);
  } else {
    stunEndTime_ = Time::time + seconds;
    BeginStun(true);
  }
}

void StunnableBody::KnockDown(float seconds, bool force) { Fall(seconds, force, true); }
void StunnableBody::KnockDownFromEffect(float seconds, bool force) { Fall(seconds, force, false); }

void StunnableBody::Fall(float seconds, bool force, bool withEffect) {
  if (Refuses(force)) return;
  // The later end wins and nothing is added: 2 seconds more change nothing while 3 are left.
  stunEndTime_ = std::max(stunEndTime_, Time::time + seconds);
  // Done here and not in BeginStun, which returns at once for a body that is stunned already; that
  // one has to fall too.
  LoseHold();
  BeginStun(withEffect);
}

/// Some switch their gravity themselves, and go on as they were.
void StunnableBody::LoseHold() {
  if (!body) return;
  // Only the first call remembers the gravity. A second knockdown would store the true that is set
  // below, and a flyer would never get its own setting back.
  if (!std::exchange(falls_, true)) usedGravity_ = body->useGravity;
  body->useGravity = true;
}

void StunnableBody::DropDead() {
  // An end of 0 stands for none, and heldDown_ bars EndStun as well, so FixedUpdate leaves it
  // lying.
  stunEndTime_ = 0;
  heldDown_ = true;
  LoseHold();
  BeginStun(false);
  // An earlier stun may have left its effect, which goes without its closing animation.
  Destroy(std::exchange(stunEffect_, nullptr));
}

void StunnableBody::EndStunNow() {
  // Only sets the time. The body stays stunned until a later FixedUpdate calls EndStun.
  stunEndTime_ = Time::time;
  heldDown_ = false;
}

void StunnableBody::SetHeld(bool held) {
  if (kind == BodyKind::Prop) return;
  // Counted, so that of two holders both must let go; a release too many stops at 0.
  holders_ = std::max(0, holders_ + (held ? 1 : -1));
  // During a stun the parts are off anyway, and EndStun looks at holders_ before it switches them
  // on.
  if (!isStunned) SetPartsStunned(holders_ > 0);
}

void StunnableBody::FallAtLevelEnd() {
  // Forced, as a prop would refuse otherwise.
  if (kind == BodyKind::Prop) return KnockDown(kForGood, true);
  if (damageBody && (kind == BodyKind::Machine || kind == BodyKind::GreatMachine))
    damageBody->Kill();
}

void StunnableBody::BeginStun(bool withEffect) {
  // A running stun isn't begun again, so listener and effect come once; callers have moved the end
  // time already.
  if (std::exchange(isStunned, true)) return;
  if (GameSettings::Debug().logStun) Log::Info(Text(Name(), " is stunned"), this);
  if (stunListener_) stunListener_->OnStunStarted();
  // EndStun doesn't put these targets back.
  for (const auto& solver : GetComponentsInChildren<InverseKinematics>())
    if (solver->enabled()) solver->target = nullptr;
  if (stunHighlight) stunHighlight->TurnOn();
  SetPartsStunned(true);
  if (withEffect) SpawnStunEffect();
}

void StunnableBody::EndStun() {
  stunEndTime_ = 0;
  // Has to be cleared before the parts return, since SwitchPart stops again whatever it switches
  // on during a stun.
  isStunned = false;
  if (stunListener_) stunListener_->OnStunEnded();
  if (holders_ == 0) SetPartsStunned(false);
  // Who has begun to fly meanwhile doesn't fall again.
  if (std::exchange(falls_, false) && body && body->useGravity) body->useGravity = usedGravity_;
  if (stunHighlight) stunHighlight->TurnOff();
  EndStunEffect();
}

void StunnableBody::SetPartsStunned(bool stunned) {
  for (StunPart& part : Alive(stunParts_)) {
    if (stunned) SoundEngine::StopWarnings(part.gameObject);
    // A listening part handles the stun itself and never enters stopped_ here; the others are
    // switched off and remembered.
    if (auto* listener = dynamic_cast<IStunPartListener*>(&part))
      listener->SetStunned(stunned);
    else if (stunned)
      Stop(part);
  }
  if (stunned) return;
  // Emptied before the loop, because SwitchPart erases from stopped_ and would upset a walk
  // through it. The parts of a dead body are forgotten with it and stay off.
  const auto stopped = std::exchange(stopped_, {});
  for (Behaviour& part : Alive(stopped))
    if (IsAlive()) SwitchPart(part, true);
}

/// What was off already stays so when the stun ends: a gun rests between two attacks.
void StunnableBody::Stop(Behaviour& part) {
  if (!part.enabled() && !HasPutAway(part)) return;
  DormancySwitch::SwitchPart(part, false);
  stopped_.push_back(&part);
}

// During a stun or hold this changes what happens afterwards. A part switched off leaves stopped_
// and stays off; one switched on is stopped again at once, but returns when the body is free.
void StunnableBody::SwitchPart(Behaviour& script, bool on) {
  std::erase(stopped_, Ref(&script));
  DormancySwitch::SwitchPart(script, on);
  if (on && (isStunned || holders_ > 0)) Stop(script);
}

void StunnableBody::SpawnStunEffect() {
  const Ref<Transform> parent = stunEffectParent ? stunEffectParent->transform : transform;
  stunEffect_ = ObjectPool::Spawn(EffectPrefabLibrary::Instance()->stunEffect, parent);
  if (!stunEffect_) return;
  // One from the pool may still have the place and size of its last use.
  stunEffect_->transform->SetLocalPosition(Vector3::Zero);
  stunEffect_->transform->SetLocalRotation(Quaternion::Identity);
  stunEffect_->transform->SetLocalScale(Vector3::One * stunEffectScale);
}

void StunnableBody::EndStunEffect() {
  constexpr float kCloses = 0.14f;  // seconds
  // Let go of first, so that a new stun can spawn its own effect while this one still closes.
  const Ref<GameObject> effect = std::exchange(stunEffect_, nullptr);
  if (!effect) return;
  if (const auto hoop = effect->GetComponentInChildren<Animation>()) hoop->Play("stunned-ends");
  ObjectPool::Despawn(effect, kCloses);
}

/// For some seconds it has been stuck in a wall, or outside without a way to fly back.
bool StunnableBody::IsLost() {
  constexpr int kInWall = 2, kOutside = 4;  // seconds; from outside some find back
  // Great ones go through floors.
  if (kind != BodyKind::Machine || !body || body->IsKinematic() || Time::time < nextCheck_)
    return false;
  // Looks once a second, so secondsLost_ counts looks. In between the answer is false even for one
  // that is lost, which spares the callers a search in every step.
  nextCheck_ = Time::time + 1;
  const auto level = LevelManager::Instance();
  // Whoever flies by its own power, without gravity, isn't counted as outside, since it may find
  // back.
  const bool isOutside = (body->useGravity || !flyingAgent) && level &&
                         !level->levelRooms.empty() && !RoomArea::FindContaining(transform);
  const Vector3 place = GetCentre()->Position() + Vector3::Up * 0.3f;  // above its feet
  // One good look starts the count anew. In a wall the third bad look in a row makes it lost,
  // outside the fifth.
  secondsLost_ = isOutside || SceneObjectUtility::IsBuried(place) ? secondsLost_ + 1 : 0;
  return secondsLost_ > (isOutside ? kOutside : kInWall);
}

/// Whether he would see something of its size come or go there.
static bool IsInSight(Vector3 place) {
  constexpr float kSize = 1.5f;   // metres from its middle
  constexpr float kWide = 0.35f;  // cosine, beyond the corners of the picture
  const auto eye = Camera::main();
  if (!eye) return false;
  const Vector3 from = eye->transform->Position();
  // Tries the place itself and a point 1.5 metres above; one that is seen is enough.
  for (const float up : {0.f, kSize}) {
    const Vector3 way = place + Vector3::Up * up - from;
    const float distance = way.Magnitude();
    // Within 3 metres it counts as seen even behind his back.
    if (distance < 2 * kSize) return true;
    // The dot product is distance times cosine, so nothing needs normalizing: at 10 metres a point
    // must lie at least 3.5 ahead, which is about 70 degrees to each side.
    if (Vector3::Dot(way, eye->transform->Forward()) < distance * kWide) continue;
    // The ray ends 1.5 metres short, lest the wall that it is stuck in hide it.
    if (!Physics::Raycast(from, way, distance - kSize, kSolidLayers)) return true;
  }
  return false;
}

/// Whoever waits before the wall that it is stuck in shall not wait for ever.
bool StunnableBody::MayVanish() const {
  constexpr int kLongest = 10;  // seconds
  return secondsLost_ > kLongest || !IsInSight(GetCentre()->Position());
}

bool StunnableBody::GoUnseen(Vector3 place) {
  // Both ends must be out of sight. Long waiting excuses only the start, never the place where it
  // appears.
  if (!MayVanish() || IsInSight(place)) return false;
  if (body) body->SetVelocity(Vector3::Zero);
  transform->SetPosition(place);
  const auto parts = GetComponentsInChildren<SmoothMotion>();
  for (SmoothMotion& part : Alive(parts)) part.Jump();
  // Otherwise it would still count as lost at its new place.
  secondsLost_ = 0;
  return true;
}

// Tells whether there is hope, not whether it has moved: false makes StayInReach kill it, true
// lets it try again at a later look.
bool StunnableBody::ComeBack() {
  constexpr float kSize = 0.9f;  // metres to each side
  const auto level = LevelManager::Instance();
  if (!level) return false;
  if (!MayVanish()) return true;
  std::vector<Vector3> places;
  const auto consider = [&](const auto& spots) {
    for (const SpatialGridTag& spot : Alive(spots))
      places.push_back(spot.transform->Position() + Vector3::Up * kSize);
  };
  // Flyers may come back at any node, the others only where actors spawn. Places are raised by
  // kSize, so that the sphere tested below rests on the spot.
  flyingAgent ? consider(level->navNodes) : consider(level->actorSpawnPoints);
  std::ranges::sort(places, {}, [here = transform->Position()](Vector3 place) {
    return (place - here).SqrMagnitude();
  });
  bool hasRoom = false;
  for (const Vector3 place : places) {
    if (SceneObjectUtility::IsTaken(place, kSize)) continue;
    // Set before the next two tests, because an actor may leave and the player may look away. Only
    // spots that are taken by something else give no hope.
    hasRoom = true;
    if (Physics::CheckSphere(place, kSize, 1 << Layer::Actor)) continue;  // somebody has it
    if (GoUnseen(place)) break;
  }
  return hasRoom;
}

/// A level could never be won with a machine that nobody reaches.
void StunnableBody::StayInReach() {
  if (isPlayerBody || !damageBody || !IsAlive()) return;
  // Below the abyss it dies at once. Otherwise ComeBack is asked only when IsLost says so, thus at
  // most once a second.
  if (transform->Position().y < kAbyss || (IsLost() && !ComeBack())) damageBody->Kill();
}

// ---- Sleep -------------------------------------------------------------------------------------

/// Into the player's room, or to a door of it.
static bool LeadsToPlayer(const NavNode& node) {
  const auto& passages = LevelManager::Instance()->passageDevices;
  return node.owner == PlayerCharacter::Instance()->GetCurrentRoom() ||
         (node.device && std::count(passages.begin(), passages.end(), node.device));
}

/// In the player's room, or up to two doors off where he may see it. The rooms' own lists don't
/// know who has flown in since.
static bool IsAwakeAt(Transform& place) {
  // Relies on FixedUpdate having found a player with a current room.
  const auto room = PlayerCharacter::Instance()->GetCurrentRoom();
  const auto isIn = [&](const Ref<Room>& its) {
    return its && !its->dormant && its->ContainsTransform(&place);
  };
  return room->ContainsTransform(&place) || std::ranges::any_of(room->neighbours, isIn) ||
         std::ranges::any_of(room->neighbours, [&](const Ref<Room>& next) {
           // A dormant room also bars the way to the rooms behind it.
           return next && !next->dormant && std::ranges::any_of(next->neighbours, isIn);
         });
}

void StunnableBody::FixedUpdate() {
  // At an appearRate of 0.5 it has fully appeared after two seconds.
  appearFraction = std::min(appearFraction + Time::fixedDeltaTime * appearRate, 1.f);
  if (isStunned && stunEndTime_ != 0 && !heldDown_ && Time::time > stunEndTime_) EndStun();
  StayInReach();

  if (CheatCommands::bodiesFrozen || !flyingAgent) return;
  const auto player = PlayerCharacter::Instance();
  if (!player || !player->HasCurrentRoom()) return;
  const auto next = flyingAgent->FirstTarget();
  if (!isAsleep) {
    // Sleep needs each of these tests, and whatever wakes it fails one of them. So it can't fall
    // asleep and wake by turns while nothing changes. Without a next node it stays awake.
    if (next && MaySleep(*next) && !IsAwakeAt(*transform)) Sleep();
  } else if (IsAwakeAt(*transform) || (next && IsWorthWaking(*next))) {
    Wake();
  }
}

bool StunnableBody::IsWorthWaking(const NavNode& next) const {
  if (LeadsToPlayer(next)) return true;
  const auto& near = PlayerCharacter::Instance()->GetCurrentRoom()->neighbours;
  // A passage close by isn't enough; the next node must also belong to a neighbour of the player's
  // room.
  return std::count(near.begin(), near.end(), next.owner) && IsNearPassage();
}

bool StunnableBody::MaySleep(const NavNode& next) const {
  // A node without an owner never lets it sleep, as nobody could tell where it leads.
  return next.owner && !LeadsToPlayer(next) && !IsNearPassage();
}

bool StunnableBody::IsNearPassage() const {
  const float wakeDistance = GameSettings::Instance()->useRangeMax;
  for (const InteractableDevice& device : Alive(LevelManager::Instance()->passageDevices))
    if (Vector3::Distance(device.transform->Position(), transform->Position()) < wakeDistance)
      return true;
  return false;
}

void StunnableBody::ResumeRoomBehaviours() { SwitchRoomBehaviours(true); }
void StunnableBody::SuspendRoomBehaviours() { SwitchRoomBehaviours(false); }

void StunnableBody::SwitchRoomBehaviours(bool on) {
  // Once the state is reached, further calls do nothing, so a behaviour that somebody else has
  // switched since is left alone.
  if (dormancyDisabled || CheatCommands::stunBehaviourSwitchDisabled || roomBehavioursOn == on)
    return;
  roomBehavioursOn = on;
  for (Behaviour& behaviour : Alive(roomBehaviours)) behaviour.SetEnabled(on);
}

// ---- Noise -------------------------------------------------------------------------------------

void StunnableBody::AlertNearby() {
  const auto player = PlayerCharacter::Instance();
  // Only the player's own noise is scaled: with an alertRadius of 20 and a factor of 0.5 he is
  // heard within 10 metres.
  const float loudness = isPlayerBody && player ? player->NoiseFactor() : 1;
  AlertActorsWithin(this, GameSettings::Instance()->alertRadius * loudness);
}

void StunnableBody::AlertActorsWithin(Ref<StunnableBody> source, float radius) {
  const auto level = LevelManager::Instance();
  if (!level || !source) return;
  const Vector3 place = source->transform->Position();
  // Measured straight, so walls don't dampen it.
  for (TargetTracker& tracker : Alive(level->trackers))
    if (Vector3::Distance(tracker.transform->Position(), place) < radius) tracker.SetTarget(source);
}

}  // namespace halvorn
