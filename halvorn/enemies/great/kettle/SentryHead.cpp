/*
 * Turns a head towards the player once it has had him in sight long enough, and lets it look about
 * until then. FixedUpdate does the turning: a scan comes before everything else, and otherwise
 * LockOn decides whether Follow or Wander runs. Update does nothing but blend the eye's colour
 * towards the one last given to FadeTo. The machine steers all this through the pulse and scan
 * calls, which set the flags that the next fixed step reads.
 */
#include "halvorn/enemies/great/kettle/SentryHead.h"

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(SentryHead,
         FIELDS(active, colourRenderer, mount, wanderMarker, tracker, coneLimit, trackTurnRate,
                idleTurnRate, pulseTurnRate, freezeDuration, scanRollRate, scanJitter, lockOnTime,
                idleColour, alertColour, resetColour, fadeDuration),
         CALLS(BeginPulse, EndPulse, ResetForScan, EndScan, FreezeTurn), MUST_HAVE(mount))
DESCRIBE(HeadTurnFreeze, FIELDS(head, weapon), CALLS(Trigger))

constexpr float kSight = 66;  // degrees to each side

void HeadTurnFreeze::Start() { weapon->AddFiredListener(Bind<&HeadTurnFreeze::Trigger>(this)); }

void SentryHead::Start() {
  tiltChild_ = transform->GetChild(0);
  if (colourRenderer && !colourRenderer->materials().empty())
    eye_ = colourRenderer->materials().back();
  if (eye_) eye_->SetColor(idleColour);
  // The fade timer starts at zero, so Update runs a first fade at once; with both ends idle it
  // shows nothing.
  fadeFrom_ = fadeTo_ = idleColour;
}

// ---- What its machine asks of it ---------------------------------------------------------------

void SentryHead::BeginPulse() {
  // Locks on without waiting for lockOnTime, and LockOn then takes him as seen for as long as
  // pulsing_ is set.
  pulsing_ = lockedOn_ = true;
  frozenUntil_ = 0;
  FadeTo(alertColour);
}

/// Whom it sees stays locked on, and its eye goes on telling so.
void SentryHead::EndPulse() {
  pulsing_ = false;
  frozenUntil_ = 0;
}

void SentryHead::ResetForScan() {
  scanning_ = true;
  lockedOn_ = false;
  FadeTo(resetColour);
}

void SentryHead::EndScan() {
  // Without a scan to end, this must not fade an alert eye back to idle or restart the lock timer.
  if (!std::exchange(scanning_, false)) return;
  lockTimer_ = 0;
  FadeTo(idleColour);
}

void SentryHead::FreezeTurn() { frozenUntil_ = Time::time + freezeDuration; }

void SentryHead::FadeTo(Color colour) {
  // Starts from the colour that the eye has now, so a fade broken off half-way goes on without a
  // jump.
  if (eye_) fadeFrom_ = eye_->color();
  fadeTo_ = colour;
  fadeTimer_ = 0;
}

void SentryHead::Update() {
  if (!active || !eye_ || fadeTimer_ >= fadeDuration) return;
  fadeTimer_ += Time::deltaTime;
  eye_->SetColor(Color::Lerp(fadeFrom_, fadeTo_, Mathf::Clamp01(fadeTimer_ / fadeDuration)));
}

// ---- Looking -----------------------------------------------------------------------------------

void SentryHead::FixedUpdate() {
  const auto player = PlayerCharacter::Instance();
  if (!active || !player || !mount) return;
  if (scanning_) return Scan();
  // Lifts the head again after a scan. From the 35 degrees that Scan tilts it, at 30 degrees a
  // second, that takes a little over a second.
  if (tiltChild_)
    tiltChild_->SetLocalRotation(Quaternion::RotateTowards(
        tiltChild_->LocalRotation(), Quaternion::Identity, scanRollRate * Time::deltaTime));
  const Vector3 way = player->transform->Position() + Vector3::Up - transform->Position();
  LockOn(way);
  lockedOn_ ? Follow(way) : Wander();
}

void SentryHead::Scan() {
  const float step = Time::deltaTime;
  if (tiltChild_)
    tiltChild_->SetLocalRotation(Quaternion::RotateTowards(
        tiltChild_->LocalRotation(), Quaternion::Euler(35, 0, 0), scanRollRate * step));
  // Less a half, each value lies between -0.5 and 0.5, so a scanJitter of 50 shakes each axis by
  // up to 25 degrees a second either way.
  const Vector3 jitter(chance_.value(), chance_.value(), chance_.value());
  transform->SetLocalRotation(transform->LocalRotation() *
                              Quaternion::Euler(0, scanRollRate * step, 0) *
                              Quaternion::Euler((jitter - Vector3::One / 2) * (scanJitter * step)));
}

void SentryHead::LockOn(Vector3 way) {
  // Great machines know where he is; this one has to see him.
  const auto isHidden = [&] {
    return tracker &&
           SceneObjectUtility::IsLineBlocked(tracker->eye->Position(), transform->Position() + way);
  };
  // The angle is taken from the mount, not from the turning head, and to a direction without
  // height. The line of sight is tested last, and not at all during a pulse.
  const bool isSeen =
      pulsing_ || (Vector3::Angle(mount->Forward(), {way.x, 0, way.z}) < kSight && !isHidden());
  if (!isSeen) {
    // Fades only at the moment of losing him; a FadeTo in every step would set the fade back to
    // its start each time. The timer starts over too, so 1.9 s in sight followed by a moment
    // behind a wall count for nothing.
    if (std::exchange(lockedOn_, false)) FadeTo(idleColour);
    lockTimer_ = 0;
    return;
  }
  if (lockedOn_) return;
  lockTimer_ += Time::deltaTime;
  if (lockTimer_ <= lockOnTime) return;
  lockTimer_ = 0;
  lockedOn_ = true;
  FadeTo(alertColour);
}

void SentryHead::TurnTo(Vector3 way, float rate) {
  transform->SetRotation(Quaternion::RotateTowards(
      transform->Rotation(), Quaternion::LookRotation(way), rate * Time::deltaTime));
}

float SentryHead::CurrentTurnRate() const {
  // FreezeTurn has an effect only during a pulse; without one the head tracks on through its
  // shots.
  if (!pulsing_) return trackTurnRate;
  return Time::time < frozenUntil_ ? 0 : pulseTurnRate;
}

void SentryHead::Follow(Vector3 way) {
  // Swings from the mount's forward towards him by coneLimit at most: with a limit of 40 and the
  // player 60 degrees off, the head aims at 40.
  if (coneLimit != 0)
    way =
        Vector3::RotateTowards(mount->Forward(), way.Normalized(), coneLimit * Mathf::kDeg2Rad, 0);
  TurnTo(way, CurrentTurnRate());
}

void SentryHead::Wander() {
  constexpr float kThere = 0.5f;
  if (!wanderMarker) return;
  const Vector3 way = wanderMarker->Position() - transform->Position();
  // The length between two unit vectors: 0.5 is about 29 degrees, so the head picks a new spot
  // before it quite faces the old one.
  if ((transform->Forward() - way.Normalized()).Magnitude() < kThere) {
    const float angle = chance_.value() * 2 * Mathf::kPi;
    // One ahead, up to one to either side but only 0.2 up or down, so it looks about mostly
    // sideways.
    wanderMarker->SetLocalPosition({std::sin(angle), std::cos(angle) * 0.2f, 1});
  }
  TurnTo(way, idleTurnRate);
}

}  // namespace halvorn
