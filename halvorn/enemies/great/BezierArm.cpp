/*
 * Lays a chain of links along a cubic curve from root to where the head points, and blends it into
 * a rest pose when it is drawn back. Each fixed step runs in order: the head turns, Bend makes
 * curve_ from it, the links or the head go onto the curve, and DrawBack pulls the links towards
 * their rest links. retracted_ is the seconds of the way back already gone; BeginRetract and
 * Extend only choose which way it runs. turns_ lives through one such passage, so that no link
 * changes the side to which it turns.
 */
#include "halvorn/enemies/great/BezierArm.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/splines/Bezier.h"
#include "halvorn/util/splines/BezierSpline.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(BezierArm,
         FIELDS(root, head, tip, follower, upCentre, groundRef, restRef, links, linkParams,
                restLinks, curvePoints, chainMode, turnRate, reachScale, controlDistance,
                retractTime, spinning, maxSpin, spinAcceleration),
         CALLS(BeginRetract, Extend), MUST_HAVE(root, head))

void BezierArm::Start() {
  // The length as built, measured level. ReachFor divides by it: built 6 metres long, a reach of 9
  // gives a reachScale of 1.5. Without a tip it stays 1, and the scale is then in metres.
  if (root && tip) reach_ = SpatialMath::Flatten(tip->Position() - root->Position()).Magnitude();
}

// Sets the clock to its end as well as the pose, or the next step would begin the way back from
// the curve.
void BezierArm::LieAtRest() {
  BeginRetract();
  retracted_ = retractTime;
  DrawBack(1);
}

Vector3 BezierArm::GetVelocity(float t) const {
  // The length grows with how far apart the curve's points are, so use GetDirection where only the
  // way counts. It tells of the curve as Bend last left it.
  return Bezier::GetCubicDerivative(curve_[0], curve_[1], curve_[2], curve_[3], t);
}

void BezierArm::FixedUpdate() {
  constexpr float kTipRate = 400;  // degrees a second; it has groped about elsewhere
  if (!root || !head || Time::timeScale == 0) return;
  // Without rest links BeginRetract has no effect, and retracted_ runs to 0.
  const bool draws = retracting_ && !restLinks.empty();
  // A retractTime of 0 would divide by zero below; this way it takes one step.
  const float wayBack = std::max(retractTime, Time::fixedDeltaTime);
  // One clock for both ways: if it is told to extend after 0.7 of 1.4 seconds, it needs 0.7 to
  // come out again, without a leap.
  const float before = std::exchange(
      retracted_, Mathf::MoveTowards(retracted_, draws ? wayBack : 0, Time::fixedDeltaTime));
  if (!LevelAlertManager::IsPlayerSafe()) TurnHead();
  Bend();
  if (chainMode)
    LayLinks();
  else
    head->SetPosition(curve_[3]);
  if (follower && tip) {
    follower->SetPosition(tip->Position());
    TurnToPlayer(*follower, follower->Position());
    if (chainMode && !spinning)
      tip->SetRotation(Quaternion::RotateTowards(tip->Rotation(), follower->Rotation(),
                                                 kTipRate * Time::fixedDeltaTime));
  }
  // At either end the remembered turns are dropped, so the next passage chooses its sides anew.
  if (before == 0 || before == wayBack) turns_.clear();
  // Must come after LayLinks, which has just put the links back on the curve. The share is
  // therefore of the whole way and doesn't add up from step to step.
  if (retracted_ > 0 && chainMode)
    DrawBack(TweenUtility::Ease01(retracted_ / wayBack, Easing::InOutCubic));
}

void BezierArm::TurnToPlayer(Transform& piece, Vector3 from) const {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const Vector3 way = player->transform->Position() - from;
  // He is exactly at that point, and there is no direction to look in.
  if (way == Vector3::Zero) return;
  piece.SetRotation(Quaternion::RotateTowards(piece.Rotation(), Quaternion::LookRotation(way),
                                              turnRate * Time::fixedDeltaTime));
}

void BezierArm::TurnHead() {
  const float change = spinAcceleration * Time::fixedDeltaTime;
  // The spin dies away as gradually as it grew: from 30 at 30 a second it takes one second, in
  // which the head already turns to the player too.
  spin_ = Mathf::MoveTowards(spin_, spinning ? maxSpin : 0, change);
  head->Rotate({0, spin_ * Time::fixedDeltaTime, 0});
  // As a chain it takes aim from the root, where the curve begins, and not from the head's own
  // place.
  if (!spinning) TurnToPlayer(*head, (chainMode ? root : head)->Position());
}

void BezierArm::Bend() {
  const Vector3 way = SpatialMath::Flatten(head->Forward()).Normalized();
  const Vector3 start = root->Position();
  Vector3 end = start + way * (reach_ * reachScale);
  if (groundRef) end.y = groundRef->Position().y;
  const float back = std::min(controlDistance, Reach());  // behind its root it would get a kink
  curve_ = {start, start + root->Forward() * controlDistance, end - way * back, end};
  if (!curvePoints) return;
  curvePoints->points.clear();
  for (const Vector3 point : curve_)
    curvePoints->points.push_back(curvePoints->transform->InverseTransformPoint(point));
}

void BezierArm::LayLinks() {
  constexpr float kAhead = 0.05f;  // of the curve; where a link looks
  const auto at = [&](float t) {
    return Bezier::GetCubicPoint(curve_[0], curve_[1], curve_[2], curve_[3], t);
  };
  // They keep to one side where it rises straight up.
  const Vector3 side = Vector3::Cross(Vector3::Up, SpatialMath::Flatten(head->Forward()));
  // With five links and no linkParams the third has i = 2 and lies at 0.5. A single link never
  // gets here, so size() - 1 isn't zero.
  for (std::size_t i = 1; i < links.size(); ++i) {
    if (!links[i]) continue;
    const float even = static_cast<float>(i) / static_cast<float>(links.size() - 1);
    const float t = i < linkParams.size() ? linkParams[i] : even;
    const Vector3 place = at(t);
    // Near the end there is no curve left ahead: at 0.98 it looks from 0.93 to 0.98 instead, which
    // is still forwards.
    const Vector3 look = t + kAhead <= 1 ? at(t + kAhead) - place : place - at(t - kAhead);
    // For a level look this cross product points straight up; for a look straight up it points
    // back against the head's direction, where plain Up would give no turn at all.
    const Vector3 up =
        upCentre ? (place - upCentre->Position()).Normalized() : Vector3::Cross(look, side);
    links[i]->SetPosition(place);
    if (look != Vector3::Zero) links[i]->SetRotation(Quaternion::LookRotation(look, up));
  }
}

/// As Slerp, but on the side on which they are given: that may be the long way.
static Quaternion TurnOnSide(Quaternion from, Quaternion to, float share) {
  // Slerp takes the shorter way, so the long one is cut in two halves that are each short enough.
  // For a turn of 240 degrees a share of 0.25 is half of the first 120, so 60.
  const Quaternion half = (from + to).Normalized();
  return share < 0.5f ? Quaternion::Slerp(from, half, share * 2)
                      : Quaternion::Slerp(half, to, share * 2 - 1);
}

/// That share of its way to where it lies at rest. Each link goes on turning to the side to which
/// it began to: the arm swings round meanwhile, and then the other way may be shorter.
void BezierArm::DrawBack(float share) {
  // Begins with the rest turns, so the first comparison picks the shorter side. Empty entries get
  // a placeholder to keep the indices the same as in restLinks.
  if (turns_.empty())
    for (const Ref<Transform>& rest : restLinks)
      turns_.push_back(rest ? rest->Rotation() : Quaternion::Identity);
  for (std::size_t i = 1; i < std::min(links.size(), restLinks.size()); ++i) {
    if (!links[i] || !restLinks[i]) continue;
    Transform& link = *links[i];
    const Transform& rest = *restLinks[i];
    const Quaternion turn = link.Rotation();
    // A quaternion and its negative are the same turn, but they lie on different sides for
    // TurnOnSide. The sign nearer to the last step's is kept.
    turns_[i] = turn * (Quaternion::Dot(turn, turns_[i]) < 0 ? -1.f : 1.f);
    link.SetPosition(Vector3::Lerp(link.Position(), rest.Position(), share));
    link.SetRotation(TurnOnSide(turns_[i], rest.Rotation(), share));
  }
  if (tip && restRef)
    tip->SetRotation(Quaternion::Slerp(tip->Rotation(), restRef->Rotation(), share));
}

}  // namespace halvorn
