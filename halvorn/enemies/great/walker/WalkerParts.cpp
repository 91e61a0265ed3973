/*
 * Moves and lights the small things on and around the walker: an eye beam, an eye that rolls after
 * a given transform, a pull on a flying body and a cap on height. The beam is driven from two
 * places. The Burn coroutine, begun in OnEnable, chooses goal and angle, and for a swinging beam
 * Update applies the stored angle again each frame.
 */
#include "halvorn/enemies/great/walker/WalkerParts.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

RECORD(EyeBeamSettings, swing)
DESCRIBE(PartCues, FIELDS(onReveal, onEnd), CALLS(Reveal, End))
DESCRIBE(EyeBeam,
         FIELDS(settings, line, beam, chargeTime, swingTime, pauseTime, chargeSound,
                chargeSoundTime),
         MUST_HAVE(beam))
DESCRIBE(RollingEye, FIELDS(look, turnRate), MUST_HAVE(look))
DESCRIBE(PullToTarget,
         FIELDS(target, useFixedPoint, fixedPoint, pulledBody, pullForce, steerRate, stopDistance,
                idleDamping),
         MUST_HAVE(pulledBody))
DESCRIBE(HeightCapKeeper, FIELDS(owner, cappedBody, capping), CALLS(EnableCap, DisableCap),
         MUST_HAVE(owner))

// ---- Its eye -----------------------------------------------------------------------------------

void RollingEye::Update() {
  if (!look) return;
  // The exponential makes the turn independent of the frame rate: at 14 and 1/60 s the share is
  // about 0.21, and two such frames cover 0.37, the same as one of 1/30 s.
  const float part = 1 - std::exp(-turnRate * Time::deltaTime);
  transform->SetRotation(Quaternion::Slerp(transform->Rotation(), look->Rotation(), part));
}

bool EyeBeam::IsBurning() const { return beam && beam->IsOn(); }

void EyeBeam::OnEnable() { StartCoroutine(Burn()); }

// Burn may be stopped at a wait, so line and beam are both put out here. The rotation is reset as
// well, since with swing at 0 nothing else here turns the eye back.
void EyeBeam::OnDisable() {
  StopAllCoroutines();
  if (line) line->SwitchOff();
  SetBeam(false);
  transform->SetLocalRotation(Quaternion::Identity);
}

void EyeBeam::SetBeam(bool on) {
  if (!beam) return;
  on ? beam->SwitchOn() : beam->SwitchOff();
  if (const auto touch = beam->GetComponentInChildren<AreaDamageActor>(true)) touch->SetEnabled(on);
}

// With 1.1 s of charge and a sound of 0.9 s, the sound starts after 0.2 s. If chargeTime is the
// shorter, it starts at once and the charge still lasts chargeTime. The beam is left on for the
// caller to put out.
Routine EyeBeam::Charge() {
  line->SwitchOn();
  co_await Seconds(std::max(chargeTime - chargeSoundTime, 0.f));
  if (!chargeSound.empty()) SoundEventManager::PostEvent(chargeSound, gameObject);
  co_await Seconds(std::min(chargeTime, chargeSoundTime));
  line->SwitchOff();
  SetBeam(true);
}

Routine EyeBeam::Burn() {
  if (settings.swing == 0) {
    co_await Charge();
    co_return;
  }
  constexpr float kChest = 0.8f;  // metres above where he stands
  // The goal is taken anew for each swing. At 30 it goes from -30 to 30 degrees, then from 30 to
  // -30. Without a player the loop ends, and enabling this again restarts it.
  for (float side = settings.swing;; side = -side) {
    const auto player = PlayerCharacter::Instance();
    if (!player) co_return;
    goal_ = player->transform->Position() + Vector3::Up * kChest;
    LookAside(-side);
    co_await Charge();
    for (TweenClock clock(swingTime, false, Easing::InOutQuad); clock.IsRunning();
         clock.Advance()) {
      LookAside(Mathf::Lerp(-side, side, clock.Progress()));
      co_await NextFrame();
    }
    SetBeam(false);
    co_await Seconds(pauseTime);
  }
}

/// Its machine walks on, and would carry line and beam past him.
void EyeBeam::Update() {
  if (settings.swing != 0) LookAside(aside_);
}

void EyeBeam::LookAside(float degrees) {
  aside_ = degrees;
  transform->SetRotation(Quaternion::Euler(0, degrees, 0) *
                         Quaternion::LookRotation(goal_ - transform->Position()));
}

// ---- Lights that fly ---------------------------------------------------------------------------

void PullToTarget::FixedUpdate() {
  if (!pulledBody) return;
  const float dt = Time::fixedDeltaTime;
  const Vector3 velocity = pulledBody->Velocity();
  if (!target && !useFixedPoint)
    return pulledBody->SetVelocity(velocity * std::max(0.f, 1 - dt * idleDamping));
  const Vector3 way = (useFixedPoint ? fixedPoint : target->Position()) - transform->Position();
  if (way.Magnitude() <= stopDistance) return;
  const Vector3 goalDirection = way.Normalized();
  pulledBody->AddForce(goalDirection * (pullForce * TimeScaleUtility::kStep));
  // Turning costs speed: with steps of 0.02 s and a steerRate of 2 the share is 0.04, and this
  // blend leaves a body that flies straight away from the goal 0.92 of its speed.
  pulledBody->SetVelocity(Vector3::Lerp(velocity, goalDirection * velocity.Magnitude(),
                                        Mathf::Clamp01(dt * steerRate)));
}

void HeightCapKeeper::FixedUpdate() {
  if (!capping || !owner || !owner->Arena()) return;
  transform->SetLocalEulerAngles({0, transform->LocalEulerAngles().y, 0});
  // Keeping upright goes on during a grab or a hover assault; only the cap is given up then.
  if (owner->IsGrabbing() || owner->IsHoverAssault()) return;
  const float ceiling = owner->Arena()->ceilingRef->Position().y;
  const Vector3 place = cappedBody->Position();
  if (place.y > ceiling) cappedBody->SetPosition({place.x, ceiling, place.z});
}

}  // namespace halvorn
