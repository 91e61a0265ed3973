#include "halvorn/enemies/great/walker/KeyframedLimb.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/great/walker/CubicTrajectory.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/bodies/StunnableBody.h"

namespace halvorn {

DESCRIBE(KeyframedLimb,
         FIELDS(owner, foot, stance, hanging, stride, stepTime, stepHeight, extendTime, waitTime,
                swingTime, holdTime, retractTime, raisedHeight, trembling, reach, strikePrefab,
                cable, spark),
         CALLS(StartAttack, RestartAttack, ResetAttack, BeginRaiseAndAim, EndRaiseAndAim,
               BeginRaiseAndSway, EndRaiseAndSway))

void KeyframedLimb::Start() {
  foot->SetParent(nullptr, true);
  foot->SetPosition(Stance());
}

void KeyframedLimb::OnDestroy() {
  if (foot) Destroy(Ref<Object>(foot->gameObject));
}

Vector3 KeyframedLimb::Stance() const {
  const Transform& hull = *owner->transform;
  const Vector3 place = hull.Position() + Quaternion::Euler(0, hull.EulerAngles().y, 0) * stance;
  return {place.x, owner->FloorHeight(), place.z};
}

void KeyframedLimb::Enter(Phase phase) {
  phase_ = phase;
  time_ = 0;
  from_ = foot->Position();
}

void KeyframedLimb::SetHanging(bool hangs) { Enter(hangs ? Phase::Hanging : Phase::Stepping); }

void KeyframedLimb::StartAttack() {
  const auto player = PlayerCharacter::Instance();
  if (!player || IsStriking()) return;
  const Vector3 home = Stance();
  mark_ = home + Vector3::ClampMagnitude(player->transform->Position() - home, reach);
  mark_.y = home.y;
  strike_ = GroundStrike::Place(strikePrefab, mark_, owner->GetComponent<StunnableBody>());
  engaged_ = true;
  Enter(Phase::Raising);
}

void KeyframedLimb::RestartAttack() {
  if (engaged_) StartAttack();
}

void KeyframedLimb::ResetAttack() {
  if (strike_ && !strike_->HasStruck()) Destroy(Ref<Object>(strike_->gameObject));
  engaged_ = false;
  if (IsStriking()) Enter(Phase::Stepping);
}

void KeyframedLimb::BeginRaiseAndAim() {
  if (!IsAiming()) Enter(Phase::Aiming);
}

void KeyframedLimb::EndRaiseAndAim() {
  if (IsAiming()) Enter(Phase::Stepping);
}

void KeyframedLimb::BeginRaiseAndSway() {
  if (!IsSwaying()) Enter(Phase::Swaying);
}

void KeyframedLimb::EndRaiseAndSway() {
  if (IsSwaying()) Enter(Phase::Stepping);
}

/// Its foot hangs out before the hull, towards the player, or rocks there.
void KeyframedLimb::Rise() {
  constexpr float kOut = 16, kRate = 5, kSwing = 3, kPeriod = 3;  // metres, a second, metres, s
  const auto player = PlayerCharacter::Instance();
  const Vector3 hull = owner->transform->Position();
  Vector3 way = foot->Position() - hull;
  if (IsAiming() && player) way = player->transform->Position() - hull;
  const float rock = IsSwaying() ? std::sin(time_ * 2 * Mathf::kPi / kPeriod) * kSwing : 0;
  const Vector3 goal = hull + way.Normalized() * kOut + Vector3::Up * rock;
  foot->SetPosition(
      Vector3::Lerp(foot->Position(), goal, Mathf::Clamp01(kRate * Time::fixedDeltaTime)));
}

/// On an arc; then comes the next phase.
void KeyframedLimb::MoveTo(Vector3 goal, float seconds, float lift, Phase next) {
  const float share = Mathf::Clamp01(time_ / seconds);
  Vector3 place = Vector3::Lerp(from_, goal, TweenUtility::Ease01(share, Easing::InOutQuad));
  place.y += std::sin(share * Mathf::kPi) * lift;
  foot->SetPosition(place);
  if (share >= 1) Enter(next);
}

void KeyframedLimb::RunSpark() {
  if (!cable || !spark) return;
  spark->SetActive(phase_ == Phase::Raising);
  if (phase_ == Phase::Raising)
    cable->StepOnCurve(spark->transform, cable->Length() * Mathf::Clamp01(time_ / extendTime));
}

void KeyframedLimb::FixedUpdate() {
  time_ += Time::fixedDeltaTime;
  RunSpark();
  const Vector3 raised = mark_ + Vector3::Up * raisedHeight;
  switch (phase_) {
    case Phase::Standing:
      if (Vector3::Distance(foot->Position(), Stance()) > stride && owner->MayStep(*this))
        Enter(Phase::Stepping);
      return;
    case Phase::Hanging: {
      constexpr float kSwing = 5;  // a second; it trails a little
      const Vector3 goal = owner->transform->TransformPoint(hanging);
      return foot->SetPosition(
          Vector3::Lerp(foot->Position(), goal, Mathf::Clamp01(kSwing * Time::fixedDeltaTime)));
    }
    case Phase::Stepping:
      return MoveTo(Stance(), stepTime, stepHeight, Phase::Standing);
    case Phase::Aiming:
    case Phase::Swaying:
      return Rise();
    case Phase::Raising:
      return MoveTo(raised, extendTime, 0, Phase::Waiting);
    case Phase::Waiting:
      foot->SetPosition(raised + Looks::Chance().insideUnitSphere() * trembling);
      if (time_ >= waitTime) Enter(Phase::Swinging);
      return;
    case Phase::Swinging:
      MoveTo(mark_, swingTime, 0, Phase::Held);
      if (phase_ == Phase::Held && strike_) strike_->Strike();
      return;
    case Phase::Held:
      if (time_ >= holdTime) Enter(Phase::Returning);
      return;
    case Phase::Returning:
      return MoveTo(Stance(), retractTime, stepHeight, Phase::Standing);
  }
}

}  // namespace halvorn
