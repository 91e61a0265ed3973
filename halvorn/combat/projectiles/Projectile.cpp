#include "halvorn/combat/projectiles/Projectile.h"

#include <algorithm>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/AttachedPushForce.h"
#include "halvorn/combat/projectiles/ProjectileParts.h"
#include "halvorn/combat/projectiles/ProjectileSpawner.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BounceSurface)
DESCRIBE(NoStickMarker)
DESCRIBE(Projectile, FIELDS(radius, ignoresPlayer, noPooling, expireOnStick, trailPrefab,
                            stuckObjects, tintedParts))

constexpr float kBirthSize = 0.2f;  // of its size

// ---- Its life ----------------------------------------------------------------------------------

void Projectile::Awake() {
  body_ = GetComponent<Rigidbody>();
  colliders_ = GetComponentsInChildren<Collider>();
  driver_ = GetComponent<PidRotationDriver>();
  band_ = GetComponentInChildren<TrailRenderer>();
  listeners_ = GetComponentsInChildren<ProjectileExpiryListener>(true);
  scale_ = transform->LocalScale();
  layer_ = gameObject->layer;
  usesGravity_ = body_ && body_->useGravity;
  if (body_) body_->continuous = true;  // or it would be through a thin wall before it felt it
  if (auto own = GetComponent<DamageableBody>())
    own->AddDeathCallback(Bind<&Projectile::Expire>(this));
}

void Projectile::ResetState() {
  flight_ = {};
  generation = 0;
  transform->SetLocalScale(scale_);
  gameObject->layer = layer_;
  MeetAll();
  for (GameObject& object : Alive(stuckObjects)) object.SetActive(false);
  if (!body_) return;
  body_->SetConstraints(Rigidbody::kFreezeNone);
  body_->SetVelocity({});
  body_->SetAngularVelocity({});
  body_->useGravity = usesGravity_;
  SetSolid(true);
  if (driver_) driver_->ResetAim();
}

void Projectile::Setup(Ref<WeaponItem> weapon, Ref<WeaponController> controller) {
  weapon_ = weapon;
  if (!weapon) return;
  float lifetime = weapon->projectileLifetime;
  if (weapon->projectileLifetimeMax != 0)
    lifetime = Random::Range(weapon->projectileLifetimeMin, weapon->projectileLifetimeMax);
  if (lifetime != 0) flight_.expiryTime = Time::time + lifetime;
  if (body_ && weapon->projectileNoGravity) body_->useGravity = false;
  if (weapon->attachedForce)
    if (const auto rider = GetComponent<AttachedPushForce>()) rider->Configure(*weapon);
  if (weapon->stickOnlyIfSurvives)
    if (const auto pickup = GetComponentInChildren<ReturnPickup>(true)) pickup->Arm(controller);
}

void Projectile::Launch() {
  const WeaponItem& weapon = *weapon_;
  if (Time::inFixedStep) flight_.firedAt = Time::time;
  flight_.muzzle = transform->Position();
  if (flight_.speedOverride == -1 && weapon.projectileSpeedMax > 0)
    flight_.speedOverride = Random::Range(weapon.projectileSpeedMin, weapon.projectileSpeedMax);
  flight_.rampSpeed = weapon.rampStartSpeed + (weapon.Ripens() ? 0 : SpeedOfOwner());
  flight_.speed = weapon.accelerate ? flight_.rampSpeed : LaunchSpeed();
  if (weapon.accelerate && !weapon.Ripens()) BeginRide();
  flight_.launchVelocity = flight_.lastVelocity = transform->Forward() * LaunchSpeed();
  SetVelocity(transform->Forward() * flight_.speed);
  if (body_) body_->drag = weapon.projectileDrag;
  if (weapon.randomRotation) {
    transform->SetRotation(Random::rotation());
    flight_.spinAxis = Random::onUnitSphere();
    flight_.spins = weapon.spinRate != 0;
  }
  if (weapon.randomScale)
    transform->SetLocalScale(Vector3::One *
                             Random::Range(weapon.scaleRange.x, weapon.scaleRange.y));
  flight_.scale = transform->LocalScale();
  transform->SetLocalScale(flight_.scale * kBirthSize);
  if (weapon.spiral) flight_.spiralAxis = Random::onUnitSphere();
  if (driver_ && weapon.homing) {
    driver_->SetEnabled(true);
    driver_->proportionalGain = weapon.homingPidGains.x;
    driver_->integralGain = weapon.homingPidGains.y;
    driver_->derivativeGain = weapon.homingPidGains.z;
  }
  if (trailPrefab) trail_ = ObjectPool::Spawn(trailPrefab, transform);
}

void Projectile::CountAsUse() {
  flight_.countsAsUse = true;
  ++LevelManager::Instance()->liveShotCounts[weapon_];
}

void Projectile::Explode() {
  if (!LevelManager::CanAct()) return;
  const auto blast = weapon_->SpawnDetonationEffect(*transform);
  if (!blast) return;
  Introduce(*blast);
  SetUpSpawner(*blast);
}

void Projectile::Expire() {
  if (std::exchange(flight_.expired, true)) return;
  for (ProjectileExpiryListener& listener : Alive(listeners_)) listener.OnProjectileExpired();
  LeaveTrail();
  Explode();
  if (noPooling)
    Destroy(gameObject);
  else
    ObjectPool::DespawnObject(gameObject);
}

/// It fades where it is, and ends by itself.
void Projectile::LeaveTrail() {
  if (!trail_) return;
  trail_->transform->SetParent({});
  if (auto particles = trail_->GetComponent<ParticleSystem>()) particles->Stop();
  trail_ = {};
}

void Projectile::SetOff() {
  constexpr float kClear = 0.12f;  // seconds of its flight
  if (flight_.isStuck || flight_.age >= kClear) return Expire();
  flight_.expiryTime = Time::time + kClear - flight_.age;
}

void Projectile::Outlast(float seconds) {
  if (flight_.expiryTime != 0)
    flight_.expiryTime = std::max(flight_.expiryTime, Time::time + seconds);
}

/// What it sticks in may sleep and wake, and it goes on with that.
void Projectile::OnEnable() {
  if (!flight_.isStuck) ResetState();
}

void Projectile::OnDespawned() {
  LeaveTrail();  // not everybody lets it expire
  // What others have shot at it, and their marks, would fly along when it is fired again.
  for (const auto& rider : GetComponentsInChildren<Projectile>())
    if (rider != Ref(this)) rider->FallOff();
  for (const auto& mark : GetComponentsInChildren<PooledObject>())
    if (mark->gameObject != gameObject) ObjectPool::End(mark->gameObject);
  flight_.isStuck = false;
  if (stuckVisual_) stuckVisual_->SetActive(false);  // the next shot may leave in this frame
  Destroy(std::exchange(stuckVisual_, {}));
}

void Projectile::OnDisable() {
  const auto level = LevelManager::Instance();
  if (!std::exchange(flight_.countsAsUse, false) || !level) return;
  int& count = level->liveShotCounts[weapon_];
  count = Mathf::Max(0, count - 1);
}

void Projectile::ClearTrail() {
  if (band_) band_->Clear();
}

/// Tells an effect of the shot whose it is.
void Projectile::Introduce(GameObject& effect) const {
  const auto sinks = effect.GetComponentsInChildren<ProjectileSourceSink>();
  for (ProjectileSourceSink& sink : Alive(sinks)) {
    sink.SetSource(owner_, weapon_);
    sink.SetDirection(Velocity());
  }
}

/// Lets what it leaves send out its weapon's further shots.
void Projectile::SetUpSpawner(GameObject& rest) const {
  if (auto spawner = rest.GetComponent<ProjectileSpawner>()) spawner->Configure(*weapon_, *this);
}

float Projectile::Damage() const { return weapon_->DamageOf(owner_) * flight_.strength; }

float Projectile::LaunchSpeed() const {
  return flight_.speedOverride != -1 ? flight_.speedOverride : weapon_->projectileSpeed;
}

// ---- Its way -----------------------------------------------------------------------------------

Vector3 Projectile::Velocity() const { return body_ ? body_->Velocity() : flight_.velocity; }

void Projectile::SetVelocity(Vector3 velocity) {
  if (body_)
    body_->SetVelocity(velocity);
  else
    flight_.velocity = velocity;
}

void Projectile::Turn(Quaternion rotation) {
  if (body_)
    body_->MoveRotation(rotation);
  else
    transform->SetRotation(rotation);
}

/// It always flies where its nose points.
bool Projectile::IsSteered() const {
  return weapon_->homing || weapon_->accelerate || weapon_->spiral;
}

bool Projectile::HasRunOut() const {
  return flight_.expiryTime != 0 && Time::time > flight_.expiryTime && generation < 3;
}

void Projectile::FixedUpdate() {
  if (!LevelManager::Instance()) return ObjectPool::DespawnObject(gameObject);
  if (!weapon_ || flight_.expired) return;
  if (const Vector3 velocity = Velocity(); velocity != Vector3::Zero)
    flight_.lastVelocity = velocity;
  if (body_) {
    flight_.lastRotation = body_->Rotation();
    flight_.lastSpin = body_->AngularVelocity();
  }
  if (HasRunOut()) {
    if (const auto rest =
            Instantiate(weapon_->expirySpawnPrefab, transform->Position(), transform->Rotation()))
      SetUpSpawner(*rest);
    return Expire();
  }
  if (weapon_->expireInAreas && RoomArea::FindContaining(transform)) return Expire();
  if (weapon_->projectileGravity != 0 && !flight_.isStuck)
    SetVelocity(Velocity() + Vector3::Down * ((body_ ? body_->Mass() : 1) *
                                              weapon_->projectileGravity * Time::deltaTime));
  if (body_ && weapon_->homing && !flight_.isStuck) Steer(Time::deltaTime);
}

void Projectile::Steer(float seconds) {
  const auto goal = flight_.homing.Goal(*this, flight_.age, seconds);
  if (!goal) return;
  const WeaponItem& weapon = *weapon_;
  const Vector3 heading =
      Vector3::RotateTowards(transform->Forward(), *goal - transform->Position(),
                             weapon.homingTurnRate * seconds, weapon.homingTurnRate);
  const Quaternion rotation = Quaternion::LookRotation(heading);
  if (driver_)
    driver_->targetRotation =
        Quaternion::Slerp(transform->Rotation(), rotation, weapon.homingBlend);
  else
    Turn(rotation);
}

void Projectile::Update() {
  if (!weapon_ || flight_.expired) return;
  // Machines fire in the middle of a frame, and it flies for the rest of that.
  const float seconds = Mathf::Min(Time::deltaTime, Time::time - flight_.firedAt);
  flight_.age += seconds;
  if (flight_.isStuck) return;
  Grow();
  if (flight_.spins)
    Turn(transform->Rotation() *
         Quaternion::Euler(flight_.spinAxis * (weapon_->spinRate * seconds)));
  if (!IsSteered()) {
    if (!body_) Fly(seconds);
    return;
  }
  // In a long frame it would fly past whom it follows before it looks again.
  constexpr float kLongest = 0.02f;  // seconds
  const int parts = body_ ? 1 : Mathf::Max(1, Mathf::CeilToInt(seconds / kLongest));
  for (int i = 0; i < parts && !flight_.expired && !flight_.isStuck; ++i)
    FlySteered(seconds / static_cast<float>(parts));
}

void Projectile::FlySteered(float seconds) {
  if (!body_ && weapon_->homing) Steer(seconds);
  UpdateSpeed(seconds);
  if (weapon_->spiral) Spiral(seconds);
  const Vector3 ride = Ride();
  SetVelocity(transform->Forward() * flight_.speed + ride);
  if (!body_) Fly(seconds);
}

/// Or it would fill the picture of who has just fired it, or whom it flies at.
void Projectile::Grow() {
  const bool isMachines = !body_ && owner_ && !owner_->isPlayerBody;
  if (flight_.isGrown && !isMachines) return;
  float size = flight_.isGrown ? 1 : Ripen();
  // Half as wide as single things may be, as many fly at once.
  if (isMachines) size = Mathf::Min(size, Looks::MostSizeAt(transform->Position()) / (4 * radius));
  transform->SetLocalScale(flight_.scale * size);
}

/// The part of its size that it has by now. On his weapon it swells until it leaves.
float Projectile::Ripen() {
  constexpr float kTime = 0.15f, kRipe = 0.4f;  // seconds; of its size
  if (!weapon_->Ripens()) {
    flight_.isGrown = flight_.age >= kTime;
    return Mathf::Lerp(kBirthSize, 1, flight_.age / kTime);
  }
  if (!flight_.rampStarted)
    return Mathf::Lerp(kBirthSize, kRipe, flight_.rampTime / Mathf::Max(weapon_->rampDelay, kTime));
  const float time = kTime + weapon_->rampDuration;
  flight_.isGrown = flight_.rampTime >= time;
  return Mathf::Lerp(kRipe, 1, flight_.rampTime / time);
}

/// That the player goes its way himself. Machines stand, or are slow.
float Projectile::SpeedOfOwner() const {
  const auto player = PlayerCharacter::Instance();
  return player && owner_ == player->body ? player->SpeedAlong(transform->Forward()) : 0;
}

/// A lift that he stands on would rise into what is still slow.
void Projectile::BeginRide() {
  const auto player = PlayerCharacter::Instance();
  if (!player || owner_ != player->body || generation > 0) return;
  flight_.lift = player->Lift();
  if (flight_.lift) flight_.aim = Homing::AimPoint();
}

/// How fast the lift still takes it along. What leaves a weapon flies where he aimed all the same.
Vector3 Projectile::Ride() {
  const float slowness = 1 - Mathf::InverseLerp(0, LaunchSpeed(), flight_.speed);
  if (!flight_.lift || slowness <= 0) return Vector3::Zero;
  constexpr float kThere = 1;  // metres; past what he aimed at it would turn round and come back
  const Vector3 place = transform->Position(), way = flight_.aim - place;
  if (weapon_->Ripens() && !flight_.homing.HasTarget() &&
      Vector3::Dot(way, transform->Forward()) > kThere)
    Turn(Quaternion::LookRotation(way));
  return flight_.lift->GetPointVelocity(place) * slowness;
}

void Projectile::UpdateSpeed(float seconds) {
  const WeaponItem& weapon = *weapon_;
  if (!weapon.accelerate) return;
  flight_.rampTime += seconds;
  if (!flight_.rampStarted && weapon.rampDelay > 0) {
    if (flight_.rampTime <= weapon.rampDelay) return;
    flight_.rampStarted = true;
    flight_.rampTime = 0;
    if (weapon.Ripens()) LeaveHand();
  }
  flight_.speed =
      flight_.rampStarted && flight_.rampTime < weapon.rampDuration
          ? TweenUtility::EaseInOutCubic(flight_.rampTime, flight_.rampSpeed,
                                         LaunchSpeed() - flight_.rampSpeed, weapon.rampDuration)
          : LaunchSpeed();
}

void Projectile::RipenOn(Ref<Transform> hand, Vector3 muzzle) {
  transform->SetParent(hand);
  flight_.start = hand->InverseTransformPoint(transform->Position());
  transform->SetPosition(muzzle);
}

/// Whoever has carried it may have run up to a wall, and his hand reaches through.
void Projectile::LeaveHand() {
  if (const auto hand = transform->Parent())
    transform->SetPosition(hand->TransformPoint(flight_.start));
  transform->SetParent({});
  flight_.rampSpeed += SpeedOfOwner();
  BeginRide();
  if (!owner_) return;
  const Vector3 body = owner_->GetAimTransform()->Position();
  if (SceneObjectUtility::IsLineBlocked(body, transform->Position())) transform->SetPosition(body);
}

void Projectile::Spiral(float seconds) {
  const WeaponItem& weapon = *weapon_;
  const float time = flight_.age - weapon.spiralDelay;
  if (time <= 0) return;
  const float rate =
      time < weapon.spiralRampDuration
          ? TweenUtility::EaseInOutCubic(time, 0, weapon.spiralRate, weapon.spiralRampDuration)
          : weapon.spiralRate;
  Turn(Quaternion::AngleAxis(seconds * rate, flight_.spiralAxis) * transform->Rotation());
}

/// What it meets first of these. A sweep passes over what it starts in; but whoever has run into it
/// since the last frame, or stands right at the muzzle, is hit. Who came quickly has passed it
/// already, and is in its wake.
RaycastHit Projectile::Touched(Vector3 place, Vector3 wake, Vector3 way, LayerMask bodies,
                               LayerMask inTheWay) const {
  for (const auto& body : Physics::OverlapCapsule(place, place - wake, radius, bodies)) {
    if (body->transform->Root() == flight_.passedRoot ||
        std::find(flight_.passed.begin(), flight_.passed.end(), body) != flight_.passed.end())
      continue;
    RaycastHit hit;
    hit.collider = body;
    hit.transform = body->transform;
    hit.point = place;
    hit.normal = -way.Normalized();
    return hit;
  }
  return Physics::SphereCast(place, radius, way, way.Magnitude(), inTheWay);
}

/// In a long frame the player is in the way of a machine's shot only for a part of it. To him it
/// comes from where it would have to start if he stood still.
RaycastHit Projectile::Ahead(Vector3 place, Vector3 wake, Vector3 way, float seconds) const {
  constexpr std::uint32_t kPlayer = 1u << Layer::Player;
  constexpr LayerMask kInTheWay =
      ~(1u << Layer::IgnoreRaycast | 1u << Layer::Debris | 1u << Layer::ThrownWeapon |
        1u << Layer::HiddenSegment | 1u << Layer::Shell | 1u << Layer::FirstPerson);
  const auto player = PlayerCharacter::Instance();
  if (!player || !owner_ || owner_->isPlayerBody)
    return Touched(place, wake, way, kVictimLayers | (wake == Vector3::Zero ? kPlayer : 0u),
                   kInTheWay);
  const RaycastHit hit = Touched(place, wake, way, kVictimLayers, kInTheWay & ~kPlayer);
  const Vector3 run = (player->hub->Velocity.Get() + player->LiftVelocity()) * seconds;
  RaycastHit him = Touched(place + run, {}, way - run, kPlayer, kPlayer);
  him.distance *= way.Magnitude() / Mathf::Max((way - run).Magnitude(), 0.001f);
  return him && (!hit || him.distance < hit.distance) ? him : hit;
}

/// How far a lift has risen over it since the last frame. A sweep wouldn't feel what it starts in.
static float SunkBy(Vector3 place, float radius) {
  constexpr float kMost = 0.4f, kAbove = 0.005f;  // metres
  if (!Physics::CheckSphere(place, radius, kFirmLayers)) return 0;
  const RaycastHit top =
      Physics::SphereCast(place + Vector3::Up * kMost, radius, Vector3::Down, kMost, kFirmLayers);
  return top ? kMost - top.distance + kAbove : 0;
}

/// By its weight and the air. Gives the way that it would go meanwhile.
Vector3 Projectile::ChangeVelocity(float seconds) {
  Vector3 fall;
  if (!weapon_->projectileNoGravity && !IsSteered()) fall = *Physics::gravity * seconds;
  const Vector3 before = flight_.lastVelocity = flight_.velocity;
  flight_.velocity = (before + fall) * Mathf::Max(0.f, 1 - weapon_->projectileDrag * seconds);
  return (before + flight_.velocity) * (seconds / 2);
}

void Projectile::RestOn(const Ref<Transform>& ground) {
  flight_.ground = ground;
  flight_.restingPlace = ground->InverseTransformPoint(transform->Position());
}

/// Without a Rigidbody it feels its way ahead.
void Projectile::Fly(float seconds) {
  constexpr int kMostTouches = 8;
  constexpr float kDeeper = 0.02f;  // metres into what it passes, which it then no longer meets
  constexpr float kAbove = 0.005f;  // metres over what it lies on, or it would fall through
  constexpr float kQuickest = 30;   // metres a second that a machine may come towards it
  if (seconds <= 0) return;
  const auto ground = std::exchange(flight_.ground, {});
  if (ground) transform->SetPosition(ground->TransformPoint(flight_.restingPlace));  // it may move
  Vector3 way = ChangeVelocity(seconds);

  Vector3 place = transform->Position();
  if (!ground && weapon_->stopOutsideMask) place += Vector3::Up * SunkBy(place, radius);
  const float length = way.Magnitude();
  float left = length;
  Vector3 wake = std::exchange(flight_.wake, {});
  for (int touches = 0; left > 0 && touches < kMostTouches; ++touches) {
    const Vector3 direction = way.Normalized();
    const RaycastHit hit =
        Ahead(place, std::exchange(wake, {}), direction * left, seconds * left / length);
    if (!hit) {
      if (touches == 0 && owner_ && owner_->isPlayerBody)
        flight_.wake = direction * Mathf::Min(left, kQuickest * seconds);
      transform->SetPosition(place + direction * left);
      if (ground && left < kAbove) RestOn(ground);  // it only settles
      return;
    }
    place += direction * hit.distance;
    left -= hit.distance;
    transform->SetPosition(place);
    switch (Meet({*hit.collider->gameObject, *hit.collider, hit.normal, hit.point})) {
      case After::Passes:
        flight_.passed.push_back(hit.collider);
        place += direction * kDeeper;
        break;
      case After::Bounces:
        way = flight_.lastVelocity = flight_.velocity;
        place += hit.normal * kAbove;  // or it would touch a body once more, and hurt it
        break;
      case After::Stops:
        flight_.velocity = Vector3::ProjectOnPlane(flight_.velocity, hit.normal);
        if (std::find(flight_.stops.begin(), flight_.stops.end(), hit.collider) ==
            flight_.stops.end())
          flight_.stops.push_back(hit.collider);
        transform->SetPosition(place + hit.normal * kAbove);
        RestOn(hit.collider->transform);
        return;
      case After::Sticks:
      case After::Ends:
        return;
    }
  }
}

void Projectile::LateUpdate() {
  // Who crosses his sights would be past them if his shot began to fly a frame later.
  if (flight_.age == 0 && owner_ && owner_->isPlayerBody) Update();
  // It follows where he looks.
  if (weapon_ && weapon_->homeOnAimPoint && owner_ && owner_->isPlayerBody)
    CrosshairOverlay::crosshairColor = Color::Red;
  constexpr float kHop = 0.1f;  // seconds that a machine's tread may throw it up
  if (flight_.ground) {
    flight_.carrier = flight_.ground;
    flight_.carriedUntil = Time::time + kHop;
  }
  if (flight_.carrier && Time::time < flight_.carriedUntil)
    SmoothMotion::ShowOn(*flight_.carrier, transform);
}

}  // namespace halvorn
