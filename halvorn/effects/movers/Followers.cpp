/*
 * Turns and moves things after something else: a camera, a driving part, the player or a curve.
 * Each component works alone and reads its target anew at every update, so a target that vanishes
 * just leaves it still, except that the magnet removes itself. The dashing hunter carries a phase
 * and a heading from one update to the next, the curve mover its step, and the magnet the first
 * scale of what is seen.
 */
#include "halvorn/effects/movers/Followers.h"

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(CameraFacingRotation, FIELDS(target, eulerOffset))
DESCRIBE(LinkedYawSway, FIELDS(driver, chainA, chainB, yAxis, limit, maxAngle), MUST_HAVE(driver))
DESCRIBE(SmoothRandomFollower, FIELDS(anchors, smoothing, startDelay, maxSpeed, trackDirectly,
                                      accelTime, moveTime, pauseTime, drift))
DESCRIBE(LookAtTracked, FIELDS(source), MUST_HAVE(source))
DESCRIBE(CurveStepMover, FIELDS(trajectory, stepValue, stepSpeed, frameStep, physicsStep),
         CALLS(SaveStep, RestoreStep), MUST_HAVE(trajectory))
DESCRIBE(PlayerMagnet, FIELDS(pullRadius, pullSpeed), NEEDS(Rigidbody),
         MUST_HAVE(pullRadius, pullSpeed))

void CameraFacingRotation::Start() {
  const auto camera = Camera::main();
  if (!target && camera) target = camera->transform;
}

void CameraFacingRotation::Update() {
  if (!target) return;
  const Vector3 angles = target->EulerAngles() + eulerOffset;
  transform->SetLocalEulerAngles({angles.x, angles.y, 0});
}

void LinkedYawSway::Bend(const std::vector<Ref<Transform>>& chain, Vector3 angles) {
  // Each part gets the same local angles, so if they are nested the bend adds up: three parts at
  // 10 degrees turn the last by 30.
  for (Transform& part : Alive(chain)) part.SetLocalEulerAngles(angles);
}

void LinkedYawSway::Update() {
  if (!driver) return;
  const Vector3 turned = driver->LocalEulerAngles();
  const float yaw = turned.y + 90;
  Bend(chainA, yAxis ? Vector3(0, yaw, 0) : Vector3(0, 0, yaw));

  float pitch = yAxis ? turned.x + 90 : -turned.x;
  // Folded to the short way round first: a pitch of -350 counts as 10 and passes a limit of 90,
  // where a plain clamp would give -90.
  if (const float bent = Mathf::DeltaAngle(0, pitch); limit && Mathf::Abs(bent) > maxAngle)
    pitch = Mathf::Clamp(bent, -maxAngle, maxAngle);
  Bend(chainB, yAxis ? Vector3(0, 0, pitch) : Vector3(0, pitch, 0));
}

void SmoothRandomFollower::Start() {
  transform->SetParent(nullptr);
  if (!anchors.empty())
    if (const auto anchor = anchors[Looks::Chance().Range(0, anchors.size())])
      transform->SetPosition(anchor->Position());
  startAt_ = Time::time + startDelay;
}

void SmoothRandomFollower::Begin(Phase phase) {
  phase_ = phase;
  // Zero marks that no aim has been taken yet; the next step of moving takes it, at where the
  // player is then.
  heading_ = {};
  speed_ = elapsed_ = 0;
}

void SmoothRandomFollower::Update() {
  const auto player = PlayerCharacter::Instance();
  if (!player || Time::timeScale == 0 || Time::time < startAt_) return;
  if (phase_ == Phase::Waiting) Begin(Phase::Moving);
  const Vector3 place = transform->Position(), aim = player->transform->Position() + Vector3::Up;
  const float share = Time::deltaTime * smoothing;
  if (trackDirectly) return transform->SetPosition(Vector3::Lerp(place, aim, share));

  elapsed_ += Time::deltaTime;
  if (phase_ == Phase::Pausing) {
    if (elapsed_ > pauseTime) Begin(Phase::Moving);
    return;
  }
  if (heading_ == Vector3::Zero) heading_ = aim - place;
  // At 100 m/s, 0.3 s and steps of 0.02 s this adds 6.7 m/s a step, so full speed comes after 15.
  const float gain = accelTime > 0 ? Time::deltaTime / accelTime * maxSpeed : maxSpeed;
  speed_ = Mathf::Min(speed_ + gain, maxSpeed);
  heading_ = Vector3::Lerp(heading_.Normalized(), drift, share);
  transform->SetPosition(place + heading_ * (Time::deltaTime * speed_));
  if (elapsed_ > moveTime) Begin(Phase::Pausing);
}

void LookAtTracked::Update() {
  const Vector3 way = source ? source->Position() - transform->Position() : Vector3::Zero;
  if (way != Vector3::Zero) transform->SetRotation(Quaternion::LookRotation(way));
}

void CurveStepMover::Update() {
  if (frameStep) Step();
}
void CurveStepMover::FixedUpdate() {
  if (physicsStep) Step();
}

void CurveStepMover::Step() {
  if (!trajectory) return;
  stepValue += stepSpeed * Time::deltaTime;
  // A value that stands still is left alone, as wrapping would send one at the tip back to the
  // start. The floor of 0.1 keeps the divisor above zero for a curve without length.
  if (stepSpeed != 0) stepValue = Mathf::Repeat(stepValue, Mathf::Max(trajectory->Length(), 0.1f));
  trajectory->StepOnCurve(transform, stepValue);
}

void PlayerMagnet::FixedUpdate() {
  constexpr float kHaste = 5;  // metres a second for each metre
  const auto player = PlayerCharacter::Instance();
  const auto body = GetComponent<Rigidbody>();
  if (!player || !body) return Destroy(this);
  KeepSmall();
  const Vector3 place = transform->Position(), aim = player->transform->Position();
  const float distance = Vector3::Distance(place, aim);
  const auto level = LevelManager::Instance();
  const bool isWon = level && level->levelCleared;  // he has no time left to fetch it
  if (!isWon && distance >= pullRadius) return;
  // Once won, from 20 m away with a pullSpeed of 10 it comes at 110 m/s, and slows as it nears
  // him.
  const float speed = isWon ? pullSpeed + distance * kHaste : pullSpeed;
  body->MovePosition(Vector3::MoveTowards(place, aim, speed * Time::deltaTime));
}

/// It would hide the fight as it flies past him.
void PlayerMagnet::KeepSmall() {
  const auto seen = GetComponentInChildren<Renderer>();
  if (!seen || seen->gameObject == gameObject) return;
  // Taken once: read again later, the scale would already be shrunk, and it would dwindle step by
  // step.
  if (scale_ == Vector3::Zero) scale_ = seen->transform->LocalScale();
  const Vector3 size = Vector3::Scale(seen->localBounds().Size(), scale_);
  const float most = Looks::MostSizeAt(transform->Position());
  // Never grows beyond its first scale: a size of 2 where 0.5 is allowed gives a quarter, a size
  // of 0.3 stays.
  seen->transform->SetLocalScale(scale_ * Mathf::Min(1.f, most / size.Magnitude()));
}

}  // namespace halvorn
