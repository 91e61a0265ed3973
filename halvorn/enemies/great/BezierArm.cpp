#include "halvorn/enemies/great/BezierArm.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/LevelAlertManager.h"
#include "halvorn/util/splines/Bezier.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BezierArm,
         FIELDS(root, head, tip, groundRef, links, restLinks, turnRate, reachScale, controlDistance,
                retractTime, spinning, maxSpin, spinAcceleration),
         CALLS(BeginRetract))

static Vector3 Level(Vector3 way) { return {way.x, 0, way.z}; }

void BezierArm::Start() {
  if (root && tip) reach_ = Level(tip->Position() - root->Position()).Magnitude();
}

void BezierArm::BeginRetract() {
  retracting_ = true;
  retracted_ = 0;
  from_.clear();
  for (const Ref<Transform>& link : links)
    from_.push_back(link ? link->LocalRotation() : Quaternion::Identity);
}

void BezierArm::FixedUpdate() {
  if (!root || !head || Time::timeScale == 0) return;
  if (retracting_) return Retract();
  if (LevelAlertManager::IsPlayerSafe()) return;
  TurnHead();
  Lay();
}

void BezierArm::Retract() {
  retracted_ += Time::fixedDeltaTime;
  const float part = retractTime > 0 ? Mathf::Clamp01(retracted_ / retractTime) : 1;
  retracting_ = part < 1;
  const float turn = TweenUtility::Ease01(part, Easing::InQuad);
  for (std::size_t i = 0; i < std::min(restLinks.size(), from_.size()); ++i)
    if (links[i] && restLinks[i])
      links[i]->SetLocalRotation(Quaternion::Slerp(from_[i], restLinks[i]->LocalRotation(), turn));
}

void BezierArm::TurnHead() {
  const float change = spinAcceleration * Time::fixedDeltaTime;
  spin_ = Mathf::MoveTowards(spin_, spinning ? maxSpin : 0, change);
  head->Rotate({0, spin_ * Time::fixedDeltaTime, 0});
  const auto player = PlayerCharacter::Instance();
  if (spinning || !player) return;
  const Vector3 way = player->transform->Position() - (tip ? tip : head)->Position();
  head->SetRotation(Quaternion::RotateTowards(head->Rotation(), Quaternion::LookRotation(way),
                                              turnRate * Time::fixedDeltaTime));
}

void BezierArm::Lay() {
  constexpr float kAhead = 0.05f;  // of the curve; where a link looks
  const Vector3 way = Level(head->Forward()).Normalized();
  const Vector3 start = root->Position();
  Vector3 end = start + way * (reach_ * reachScale);
  if (groundRef) end.y = groundRef->Position().y;
  const Vector3 bendStart = start + root->Forward() * controlDistance;
  const Vector3 bendEnd = end - way * controlDistance;
  const auto at = [&](float t) { return Bezier::GetCubicPoint(start, bendStart, bendEnd, end, t); };
  for (std::size_t i = 1; i < links.size(); ++i) {
    if (!links[i]) continue;
    const float t = static_cast<float>(i) / static_cast<float>(links.size() - 1);
    const Vector3 look = t + kAhead <= 1 ? at(t + kAhead) - at(t) : at(t) - at(t - kAhead);
    links[i]->SetPosition(at(t));
    if (look != Vector3::Zero) links[i]->SetRotation(Quaternion::LookRotation(look));
  }
  if (tip) tip->SetPosition(end);
}

}  // namespace halvorn
