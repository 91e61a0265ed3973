#include "halvorn/enemies/hazards/BeamEmitter.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/hazards/SpinningBeamRotor.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/beams/VolumetricLightSource.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(BeamEmitter,
         FIELDS(line, origin, baseWidth, maxLength, lengthScale, reversed, raisesAlert,
                ignorePlayerHierarchy, coneEnabled, spreadAngle, pulseSpread, spreadMin, spreadMax,
                pulsePeriod, beamCollider, colliderLengthScale, colliderInset, warnTime,
                impactPrefab, impactInterval, hum, staggered, updateEvery, updatePhase),
         CALLS(SwitchOn, SwitchOff, SetSuppressed), MUST_HAVE(line))

constexpr LayerMask kStopsBeams = kFirmLayers | 1 << Layer::Actor | 1 << Layer::Player;

/// Degrees to each side, at most so many, for which its light gets past the edges of walls: the air
/// behind those would show it, too. Nobody it finds sees what is below the floor.
static float SpreadPastWalls(const BeamEmitter& beam, float length, float spread) {
  constexpr int kSides = 8, kSteps = 4, kTries = 4;
  constexpr float kFloor = 0.7f;  // how much it faces up
  const Vector3 start = beam.transform->Position();
  const Quaternion way = beam.origin->transform->Rotation();
  for (int side = 0; side < kSides; ++side) {
    const auto isBehindWall = [&](float angle) {
      const Quaternion aside = Quaternion::Euler(0, 0, side * 360.f / kSides);
      const Vector3 end =
          start + way * aside * Quaternion::Euler(angle, 0, 0) * Vector3::Forward * length;
      const RaycastHit hit = Physics::Linecast(start, end, kSolidLayers);
      return hit && hit.normal.y < kFloor && SceneObjectUtility::IsLineBlocked(end, start);
    };
    for (int step = 1; step <= kSteps; ++step) {  // from its middle on, or thin posts would slip by
      float shut = spread * step / kSteps;
      if (!isBehindWall(shut)) continue;
      spread *= (step - 1.f) / kSteps;
      for (int i = 0; i < kTries; ++i) {
        const float half = (spread + shut) / 2;
        (isBehindWall(half) ? shut : spread) = half;
      }
      break;
    }
  }
  return spread;
}

/// The air shows it for so many metres, if it has a light for that. A cone then needs no line, and
/// as a tripwire it is as wide as it looks. Others open slowly, also behind a post: they fill his
/// view, and would flash as they come and as he runs past a row of posts.
void BeamEmitter::ShineThroughAir(float length) {
  constexpr float kThinnest = 1;  // degrees
  constexpr float kOpens = 30;    // degrees a second
  const auto air = GetComponent<VolumetricLightSource>();
  if (!air) return;
  const bool wasOn = std::exchange(air->range, length) > 0;
  if (line && coneEnabled) line->SetEnabled(length > 0 && !VolumetricLightCamera::IsSeen());
  if (length == 0) return;  // nor is there a width to look for
  if (airSpread_ == 0) airSpread_ = air->spotAngle / 2;
  const float spread = IsLinked() ? spreadAngle : SpreadPastWalls(*this, length, airSpread_);
  const float before = wasOn ? air->spotAngle : 0;
  const float most = IsLinked() ? 180 : before + kOpens * Time::deltaTime;
  air->spotAngle = std::max(std::min(2 * spread, most), kThinnest);
}

void BeamEmitter::Start() {
  if (!origin) origin = gameObject;
  ownerBody_ = transform->Root()->GetComponentInChildren<StunnableBody>(true);
  rotor_ = GetComponentInParent<SpinningBeamRotor>();
  carrier_ = GetComponentInParent<SmoothMotion>();
  if (isOn_) return;
  if (line) line->SetEnabled(false);
  if (beamCollider) beamCollider->SetEnabled(false);
  if (IsLinked() && !rotor_) SwitchOn();
}

static void LogBeam(const BeamEmitter& beam, std::string_view state) {
  if (GameSettings::Debug().logBeamsAndScreens)
    SharedHelpers::LogWithPrefix(
        Text("The beam of ", beam.transform->Root()->Name(), " is ", state));
}

void BeamEmitter::SwitchOn() {
  const auto alerts = LevelAlertManager::Instance();
  if (isOn_ || (IsLinked() && alerts && alerts->hasKindThreeItems)) return;
  isOn_ = true;
  onSince_ = Time::time;
  lastWay_ = {};
  LogBeam(*this, "on");
  if (!origin) origin = gameObject;
  if (line) line->SetEnabled(true);
  UpdateBeam();
}

void BeamEmitter::SwitchOff() {
  if (!isOn_) return;
  isOn_ = seesPlayer_ = false;
  LogBeam(*this, "off");
  ShineThroughAir(0);
  if (line) line->SetEnabled(false);
  if (beamCollider) beamCollider->SetEnabled(false);
  if (hum) hum->Stop();
}

bool BeamEmitter::Warns() const { return Time::time < onSince_ + warnTime; }

static Vector3 PlayersPlace() {
  const auto player = PlayerCharacter::Instance();
  return player ? player->body->GetAimTransform()->Position() : Vector3::Zero;
}

void BeamEmitter::UpdateBeam() {
  if (Time::timeScale == 0 || !isOn_ || !line) return;
  if (hum) hum->mute = suppressed_ || Warns();
  if (hum && !hum->isPlaying()) hum->Play();  // also when its room wakes again
  if (suppressed_) {
    line->startWidth = line->endWidth = 0;
    ShineThroughAir(0);
    seesPlayer_ = false;
    lastWay_ = {};
    if (beamCollider) beamCollider->SetEnabled(false);
    pulseTime_ = 0;
    return;
  }
  PulseSpread();
  if (staggered && updateEvery > 0 && (Time::frameCount + updatePhase) % updateEvery != 0) return;

  const Vector3 start = transform->Position(), way = origin->transform->Forward();
  const RaycastHit hit = Cast(start, way, maxLength);
  length_ = hit ? hit.distance * lengthScale : maxLength;
  endPoint_ = start + way * length_;
  Draw(start, endPoint_);
  if (hum) PlaceHum();
  Vector3 touch = endPoint_;
  const bool goesOn = lastWay_ != Vector3::Zero;
  const Vector3 his = PlayersPlace() - std::exchange(lastPlace_, PlayersPlace());
  const Vector3 passed = WayPastPlayer(std::exchange(lastWay_, way), way);
  if (!seesPlayer_ && passed != Vector3::Zero) touch = Cast(start, passed, maxLength).point;
  if (!seesPlayer_ && goesOn) touch = WhereCrossed(his);
  if (seesPlayer_ && !Warns()) {
    touched_ = touch - PlayersPlace();
    touchesUntil_ = Time::time + Time::fixedDeltaTime;
  }
  if (beamCollider) beamCollider->SetEnabled(Time::time <= touchesUntil_);
  if (impactPrefab && hit && !Warns() && Time::time > nextImpactAt_) {
    nextImpactAt_ = Time::time + impactInterval;
    ObjectPool::SpawnAt(impactPrefab, endPoint_, Quaternion::LookRotation(hit.normal));
  }
  if (IsLinked() && PlayerCharacter::ContainsObject(ownerBody_) && !IsPlayerHidden() &&
      TouchesPlayer())
    TriggerLink();
}

static Ref<Transform> PlayersRoot() {
  const auto player = PlayerCharacter::Instance();
  return player ? player->transform->Root() : nullptr;
}

/// The first thing in its way; notes whether it is the player.
RaycastHit BeamEmitter::Cast(Vector3 from, Vector3 way, float length) {
  const RaycastHit hit = FirstInWay(from, way, length);
  seesPlayer_ = hit && hit.collider->transform->Root() == PlayersRoot();
  return hit;
}

RaycastHit BeamEmitter::FirstInWay(Vector3 from, Vector3 way, float length) const {
  const auto own = transform->Root(), ignored = ignorePlayerHierarchy ? PlayersRoot() : nullptr;
  // Rays only meet what they come at. Where it begins inside him, it gets no further.
  if (const auto him = PlayersRoot(); him && him != own && him != ignored)
    for (const auto& body : Physics::OverlapSphere(from, 0.01f, 1 << Layer::Player))
      if (body->transform->Root() == him) return {body, nullptr, body->transform, from, -way, 0};
  for (const RaycastHit& hit : Physics::RaycastAll(from, way, length, kStopsBeams)) {
    const auto root = hit.collider->transform->Root();
    if (root != own && root != ignored) return hit;
  }
  return {};
}

/// Where it came nearest to him as it swung from one way to the other; none if that is neither of
/// them. From far away or in few frames it would pass him between two.
Vector3 BeamEmitter::WayPastPlayer(Vector3 from, Vector3 to) const {
  const Vector3 axis = Vector3::Cross(from, to).Normalized();
  if (!PlayerCharacter::Instance() || axis == Vector3::Zero) return {};
  const Vector3 way = PlayersPlace() - transform->Position();
  const Vector3 nearest = (way - axis * Vector3::Dot(way, axis)).Normalized();
  const bool isBetween = Vector3::Dot(Vector3::Cross(from, nearest), axis) > 0 &&
                         Vector3::Dot(Vector3::Cross(nearest, to), axis) > 0;
  return isBetween ? nearest : Vector3::Zero;
}

/// In few frames a dash takes him right through it between two: looks where it was, seen from him.
Vector3 BeamEmitter::WhereCrossed(Vector3 way) {
  constexpr float kFarthest = 4;  // metres; else somebody has moved him
  const Vector3 start = transform->Position(), line = origin->transform->Forward();
  const Vector3 aside = Vector3::ProjectOnPlane(way, line), him = PlayersPlace() - start;
  const float part = Vector3::Dot(him, aside) / aside.SqrMagnitude();
  if (!(part > 0 && part < 1) || way.Magnitude() > kFarthest) return {};
  if (Vector3::Dot(him, line) > length_) return {};  // it ends before him
  return Cast(start + way * part, line, maxLength).point;
}

// ---- What is seen and felt ---------------------------------------------------------------------

void BeamEmitter::PulseSpread() {
  if (!pulseSpread || spreadMax <= 0 || pulsePeriod <= 0) return;
  pulseTime_ += Time::deltaTime;
  const float wave = 0.5f - 0.5f * std::cos(2 * Mathf::kPi * pulseTime_ / pulsePeriod);
  spreadAngle = Mathf::Lerp(spreadMin, spreadMax, wave);
}

void BeamEmitter::Draw(Vector3 start, Vector3 end) {
  const float length = Vector3::Distance(start, end);
  constexpr float kThin = 0.3f;
  const float narrow = baseWidth * (Warns() ? kThin : 1);
  const float wide =
      narrow + (coneEnabled ? std::tan(spreadAngle * Mathf::kDeg2Rad) * length * 2 : 0);
  ShineThroughAir(length);
  line->startWidth = reversed ? wide : narrow;
  line->endWidth = reversed ? narrow : wide;
  line->SetPosition(reversed ? 1 : 0, start);
  line->SetPosition(reversed ? 0 : 1, end);
}

void BeamEmitter::PlaceHum() const {
  const Vector3 start = transform->Position(), way = (endPoint_ - start).Normalized();
  const float along = Vector3::Dot(Ears::Now().position - start, way);
  hum->transform->SetPosition(start + way * Mathf::Clamp(along, 0, length_));
}

/// Whoever carries it is seen on his way between two steps, and so is it: up to what it meets from
/// there, or its far end would slip along the floor.
void BeamEmitter::LateUpdate() {
  if (!isOn_ || suppressed_ || !line || !carrier_) return;
  const Matrix4x4 back = carrier_->Back();
  const Vector3 start = back.MultiplyPoint3x4(transform->Position());
  const Vector3 way = back.MultiplyVector(origin->transform->Forward());
  const RaycastHit hit = FirstInWay(start, way, maxLength);
  Draw(start, start + way * (hit ? hit.distance * lengthScale : maxLength));
}

/// Until physics has felt it, it lies where he was touched, however far either has gone since.
/// It reaches a little into him, and is off otherwise: it is wider than it looks.
void BeamEmitter::FixedUpdate() {
  if (!isOn_ || !beamCollider || !beamCollider->enabled()) return;  // two may share it
  constexpr float kInto = 0.5f;                                     // metres
  const Vector3 way = PlayersPlace() + touched_ - transform->Position();
  const float reach = way.Magnitude() + kInto;
  Transform& laid = *beamCollider->transform;
  laid.SetPosition(transform->Position() + way.Normalized() * ((reach + colliderInset) / 2));
  if (way != Vector3::Zero) laid.SetRotation(Quaternion::LookRotation(way));
  beamCollider->SetHeight(std::max(reach - colliderInset, 0.f) * colliderLengthScale);
}

// ---- Tripwires ---------------------------------------------------------------------------------

/// With what he is aimed at, wherever in its cone that is.
bool BeamEmitter::TouchesPlayer() {
  if (seesPlayer_ || !coneEnabled) return seesPlayer_;
  const Vector3 way = PlayersPlace() - transform->Position();
  if (Vector3::Angle(origin->transform->Forward(), way) < spreadAngle)
    Cast(transform->Position(), way, length_);
  return seesPlayer_;
}

void BeamEmitter::TriggerLink() {
  if (rotor_) return rotor_->RequestAlert();
  if (const auto alerts = LevelAlertManager::Instance())
    alerts->TriggerAlert(transform->Position(), gameObject);
}

}  // namespace halvorn
