#include "halvorn/enemies/great/ArmStrike.h"

#include <algorithm>
#include <utility>

#include "engine/audio/AudioSource.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/tints/RendererTint.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/PlayerNear.h"
#include "halvorn/enemies/great/BezierArm.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/splines/BezierSpline.h"

namespace halvorn {

DESCRIBE(ArmStrike,
         FIELDS(arm, height, glow, sting, spark, hum, coils, nearest, farthest, wakeDistance,
                warnTime, sweepTime, restTime, coilTime, warnSound, strikeSound, coilSound),
         MUST_HAVE(arm))

void ArmStrike::Start() {
  if (!arm) return;
  reach_ = arm->Reach();  // it goes on from there
  arm->LieAtRest();
  if (coils) coils->AddDamagedCallback(Bind<&ArmStrike::OnHurt>(this));
  sparkLight_ = spark ? spark->GetComponent<Light>() : nullptr;
  if (sparkLight_) sparkShine_ = sparkLight_->intensity;
}

float ArmStrike::PlayersDistance() const {
  const Vector3 prey = PlayerCharacter::Instance()->transform->Position();
  return SpatialMath::Flatten(prey - transform->Position()).Magnitude();
}

/// Past what stands between, straight on or over it.
bool ArmStrike::Reaches(const PlayerCharacter& prey) const {
  constexpr float kSweeps = 2;                       // metres further
  constexpr float kLowest = -1.8f, kHighest = 4.8f;  // the same, from its foot up to his
  const float up = prey.transform->Position().y - transform->Position().y;
  if (PlayersDistance() >= farthest + kSweeps || up < kLowest || up > kHighest) return false;
  const Vector3 foot = transform->Position(), chest = prey.body->GetAimTransform()->Position();
  const auto isFree = [](Vector3 from, Vector3 to) {
    return !SceneObjectUtility::IsLineBlocked(from, to);
  };
  if (isFree(foot + Vector3::Up, chest)) return true;
  const float top = foot.y + (height ? height->heightA : 0);
  const Vector3 over(foot.x, top, foot.z), above(chest.x, top, chest.z);
  return isFree(over, above) && isFree(above, chest);
}

void ArmStrike::OnHurt(float) {
  constexpr float kStartled = 0.4f;  // seconds in which it can still be hurt
  const auto player = PlayerCharacter::Instance();
  if (!isActiveAndEnabled() || Time::time < coilsUntil_ || !player || Reaches(*player)) return;
  coilsAt_ = Time::time + kStartled;
  coilsUntil_ = coilsAt_ + coilTime;
}

void ArmStrike::SetCoiled(bool on) {
  if (!coils || std::exchange(isCoiled_, on) == on) return;
  coils->invulnerable = on;
  if (on) SoundEventManager::PostEvent(coilSound, gameObject);
}

void ArmStrike::OnEnable() {
  if (hum) hum->mute = false;
  if (height) height->SetEnabled(true);
  Enter(State::Above, restTime / ActorTuning::Pace());
}

/// A stun leaves it where it is, and harmless.
void ArmStrike::FallStill() {
  if (hum) hum->mute = true;
  if (height) height->SetEnabled(false);  // or the arm would leap after it
  if (sting) sting->SetEnabled(false);
  if (spark) spark->SetActive(false);
  SetGlowing(false);
  SetCoiled(false);
}

/// A fade begins with the colours at its other end, so none may begin twice.
void ArmStrike::SetGlowing(bool on) {
  if (glow && std::exchange(isGlowing_, on) != on) on ? glow->FadeIn() : glow->FadeOut();
}

/// It is at the tip as that comes down. Its light lies on half a hall, so it swells and dies away.
void ArmStrike::MoveSpark() {
  const float way = 1 - Mathf::Clamp01((nextAt_ - Time::time) / std::max(warnTime, 0.01f));
  if (spark && arm->curvePoints) spark->transform->SetPosition(arm->curvePoints->GetPoint(way));
  constexpr float kSwells = 0.25f;  // of its way
  const float shine = Mathf::Clamp01(std::min(way, 1 - way) / kSwells);
  if (sparkLight_) sparkLight_->intensity = sparkShine_ * shine;
}

void ArmStrike::Enter(State state, float seconds) {
  state_ = state;
  nextAt_ = Time::time + seconds;
  if (sting) sting->SetEnabled(false);
  if (state == State::Warning) MoveSpark();  // it may shine where it was last
  if (spark) spark->SetActive(state == State::Warning);
  switch (state) {
    case State::Above:
      SetGlowing(false);
      if (height) height->BeginMove();
      break;
    case State::Warning:
      SetGlowing(true);
      SoundEventManager::PostEvent(warnSound, gameObject);
      break;
    case State::Down:
      if (height) height->Reverse();
      SoundEventManager::PostEvent(strikeSound, gameObject);
  }
}

void ArmStrike::FixedUpdate() {
  constexpr float kStretch = 7;   // metres a second
  constexpr float kBlade = 1.4f;  // metres; from its joint it would come down through his eyes
  const auto player = PlayerCharacter::Instance();
  if (!player || !arm) return;
  if (sting && arm->tip) {  // level with the joint: the blade itself points into the ground
    const Vector3 tip = arm->tip->Position();
    const Vector3 way = SpatialMath::Flatten(tip - transform->Position()).Normalized();
    sting->transform->SetPosition(tip + way * kBlade);
  }
  const Vector3 prey = player->transform->Position();
  const float distance = PlayersDistance();
  const bool reaches = Reaches(*player);
  if (distance < farthest && reaches) coilsUntil_ = 0;
  if (sting) sting->SetEnabled(state_ == State::Down && reaches);
  SetCoiled(Time::time > coilsAt_ && Time::time < coilsUntil_);
  if (state_ == State::Above) {
    if (!LevelAlertManager::IsPlayerSafe())
      reach_ = Mathf::MoveTowards(reach_, Mathf::Clamp(distance, nearest, farthest) - kBlade,
                                  kStretch * Time::fixedDeltaTime);
    arm->ReachFor(reach_);
    arm->spinning = IsPlayerHidden();
    const bool comes = distance < wakeDistance && Time::time > coilsUntil_;
    comes ? arm->Extend() : arm->BeginRetract();
  } else if (state_ == State::Warning) {
    MoveSpark();
  }
  if (Time::time < nextAt_) return;
  if (state_ == State::Warning) {
    Enter(State::Down, sweepTime);
  } else if (state_ == State::Down) {
    Enter(State::Above, restTime / ActorTuning::Pace());
  } else if (distance > nearest && !arm->IsRetracted() && reaches && HangsOver(prey) &&
             IsPlayerNear(*transform, farthest + 1) && !LevelAlertManager::IsPlayerSafe()) {
    Enter(State::Warning, warnTime);
  }
}

bool ArmStrike::HangsOver(Vector3 prey) const {
  constexpr float kBeside = 2;  // metres
  return arm->tip && SpatialMath::Flatten(prey - arm->tip->Position()).Magnitude() < kBeside;
}

}  // namespace halvorn
