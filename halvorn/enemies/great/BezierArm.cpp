#include "halvorn/enemies/great/BezierArm.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/splines/Bezier.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BezierArm,
         FIELDS(root, head, tip, follower, upCentre, groundRef, restRef, links, linkParams,
                restLinks, chainMode, turnRate, reachScale, controlDistance, retractTime, spinning,
                maxSpin, spinAcceleration),
         CALLS(BeginRetract))

void BezierArm::Start() {
  if (root && tip) reach_ = SpatialMath::Flatten(tip->Position() - root->Position()).Magnitude();
}

Vector3 BezierArm::GetVelocity(float t) const {
  return Bezier::GetCubicDerivative(curve_[0], curve_[1], curve_[2], curve_[3], t);
}

void BezierArm::FixedUpdate() {
  if (!root || !head || Time::timeScale == 0) return;
  if (retracting_) return Retract();
  if (LevelAlertManager::IsPlayerSafe()) return;
  TurnHead();
  Bend();
  if (chainMode)
    LayLinks();
  else
    head->SetPosition(curve_[3]);
  if (!follower || !tip) return;
  follower->SetPosition(tip->Position());
  TurnToPlayer(*follower, follower->Position());
  if (chainMode && !spinning) tip->SetRotation(follower->Rotation());
}

void BezierArm::TurnToPlayer(Transform& piece, Vector3 from) const {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 way = player->transform->Position() - from;
  if (way == Vector3::Zero) return;
  piece.SetRotation(Quaternion::RotateTowards(piece.Rotation(), Quaternion::LookRotation(way),
                                              turnRate * Time::fixedDeltaTime));
}

void BezierArm::TurnHead() {
  const float change = spinAcceleration * Time::fixedDeltaTime;
  spin_ = Mathf::MoveTowards(spin_, spinning ? maxSpin : 0, change);
  head->Rotate({0, spin_ * Time::fixedDeltaTime, 0});
  if (!spinning) TurnToPlayer(*head, (chainMode ? root : head)->Position());
}

void BezierArm::Bend() {
  const Vector3 way = SpatialMath::Flatten(head->Forward()).Normalized();
  const Vector3 start = root->Position();
  Vector3 end = start + way * (reach_ * reachScale);
  if (groundRef) end.y = groundRef->Position().y;
  curve_ = {start, start + root->Forward() * controlDistance, end - way * controlDistance, end};
}

void BezierArm::LayLinks() {
  constexpr float kAhead = 0.05f;  // of the curve; where a link looks
  const auto at = [&](float t) {
    return Bezier::GetCubicPoint(curve_[0], curve_[1], curve_[2], curve_[3], t);
  };
  for (std::size_t i = 1; i < links.size(); ++i) {
    if (!links[i]) continue;
    const float even = static_cast<float>(i) / static_cast<float>(links.size() - 1);
    const float t = i < linkParams.size() ? linkParams[i] : even;
    const Vector3 place = at(t);
    const Vector3 look = t + kAhead <= 1 ? at(t + kAhead) - place : place - at(t - kAhead);
    const Vector3 up = upCentre ? (place - upCentre->Position()).Normalized() : Vector3::Up;
    links[i]->SetPosition(place);
    if (look != Vector3::Zero) links[i]->SetRotation(Quaternion::LookRotation(look, up));
  }
}

// ---- Drawing back ------------------------------------------------------------------------------

void BezierArm::BeginRetract() {
  retracting_ = true;
  retracted_ = 0;
  from_.clear();
  for (const Ref<Transform>& link : links)
    from_.push_back(link ? link->LocalRotation() : Quaternion::Identity);
}

void BezierArm::Retract() {
  retracted_ += Time::fixedDeltaTime;
  const float part = retractTime > 0 ? Mathf::Clamp01(retracted_ / retractTime) : 1;
  retracting_ = part < 1;
  const float turn = TweenUtility::Ease01(part, Easing::InQuad);
  for (std::size_t i = 0; i < std::min(restLinks.size(), from_.size()); ++i)
    if (links[i] && restLinks[i])
      links[i]->SetLocalRotation(Quaternion::Slerp(from_[i], restLinks[i]->LocalRotation(), turn));
  if (tip && restRef) tip->SetRotation(restRef->Rotation());
}

}  // namespace halvorn
