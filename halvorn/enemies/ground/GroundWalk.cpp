#include "halvorn/enemies/ground/GroundWalk.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/Layers.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

void GroundWalk::Change(float rate, float most) {
  speed = Mathf::Clamp(speed + rate * Time::fixedDeltaTime, 0.f, most);
}

void GroundWalk::TurnTo(Vector3 way, float rate) {
  if (way.Magnitude() < 0.01f) return;
  body_->SetRotation(Quaternion::RotateTowards(body_->Rotation(), Quaternion::LookRotation(way),
                                               rate * Time::fixedDeltaTime));
}

/// Walls hold it, it falls as anything does, and what goes on pushing it is stronger than its legs.
/// Unless the way is known to be safe it stops at an edge.
void GroundWalk::Advance(Vector3 way, bool isSafe) {
  constexpr float kGrip = 60;  // metres a second that its legs give it in a second
  constexpr float kLift = 2;   // metres a second; or it would rub on each edge
  if (!leaps && ((!isSafe && !ground_.IsGroundAhead(way)) || WouldThrowDown(way))) speed = 0;
  const Vector3 wanted = SpatialMath::Flatten(way).Normalized() * speed;
  const bool isFree = !leaps && speed > 0;  // else it leaps, or digs its claws in
  given_ = isFree ? Vector3::MoveTowards(SpatialMath::Flatten(body_->Velocity()), wanted,
                                         kGrip * Time::fixedDeltaTime)
                  : wanted;
  const bool stepsUp = isFree && given_.Magnitude() < speed / 2 && ground_.IsStepUp(way);
  const float rise = body_->Velocity().y;
  body_->SetVelocity({given_.x, stepsUp ? std::max(rise, kLift) : rise, given_.z});
}

/// What of these it stands on, a step higher or lower than its feet.
RaycastHit GroundWalk::Below(LayerMask layers) const {
  constexpr float kDeepest = 0.45f;  // metres: the step, and its round belly
  return Physics::Raycast(feet_->Position() + Vector3::Up * kDeepest, Vector3::Down, 2 * kDeepest,
                          layers);
}

/// A turning floor takes it along, as it does everybody: its legs hold on to what they stand on.
void GroundWalk::RideAlong() {
  const auto floor = Below(1 << Layer::Platform).rigidbody;
  if (!floor) return;
  const float step = Time::fixedDeltaTime;
  const float turn = floor->AngularVelocity().y * Mathf::kRad2Deg * step;
  body_->SetPosition(body_->Position() +
                     SpatialMath::Flatten(floor->GetPointVelocity(feet_->Position())) * step);
  body_->SetRotation(Quaternion::Euler(0, turn, 0) * body_->Rotation());
}

/// Whether it goes where it didn't mean to: a wall only takes speed away, a blow gives some.
bool GroundWalk::IsPushed() {
  constexpr float kPush = 2, kSlow = 1, kLongest = 0.7f;  // metres a second; seconds
  const Vector3 way = SpatialMath::Flatten(body_->Velocity());
  const Vector3 gain = way - std::exchange(given_, way);
  if (Time::time >= pushedUntil_ && Vector3::Dot(way, gain.Normalized()) > kPush)
    pushedUntil_ = Time::time + kLongest;
  else if (way.Magnitude() < kSlow)
    pushedUntil_ = 0;
  return Time::time < pushedUntil_;
}

/// Whether it has come down on another machine, and would stay there.
bool GroundWalk::IsOnOthers() const {
  constexpr float kFalls = 1;  // metres a second
  return std::abs(body_->Velocity().y) < kFalls && !Below(kFirmLayers);
}

/// Whether it doesn't get on, as when several of them are in one door.
bool GroundWalk::IsHeldUp() {
  constexpr float kPatience = 0.5f;  // seconds
  const float real = SpatialMath::Flatten(body_->Velocity()).Magnitude();
  if (speed < kStill || real > speed / 4) heldSince_ = Time::time;
  if (Time::time > heldSince_ + kPatience) {
    yieldsUntil_ = heldSince_ = Time::time + Random::Range(0.2f, 0.8f);
    side = Random::value() < 0.5f ? -1 : 1;
  }
  return Time::time < yieldsUntil_;
}

/// Back and aside while it is held up.
bool GroundWalk::MakesRoom() {
  if (!IsHeldUp()) return false;
  Advance(body_->transform->Right() * side - body_->transform->Forward());
  return true;
}

/// Along what stands in its way, and past it always on the same side.
Vector3 GroundWalk::GoRound(Vector3 way) {
  constexpr float kFeeler = 2, kWidth = 0.3f;  // metres
  const RaycastHit hit = ground_.FindWall(eye_->Position(), way * kFeeler, kWidth);
  if (!hit) {
    side = 0;
    return way;
  }
  const Vector3 along = Vector3::Cross(hit.normal, Vector3::Up).Normalized();  // to its right
  if (side == 0) side = Vector3::Dot(along, way) < 0 ? -1 : 1;
  return along * side;
}

/// Along an abyss that lies between it and its goal, and at most so fast; always to the same side
/// as long as that leads on.
Vector3 GroundWalk::GoAlongEdge(Vector3 way, Vector3 goal, float most) {
  constexpr float kTry = 15, kFurthest = 135;  // degrees
  if (ground_.IsGroundAhead(way)) return way;
  speed = std::min(speed, most);
  const auto isFree = [&](Vector3 aside) {
    return ground_.IsGroundAhead(aside) && ground_.IsClear(aside, 1) && OthersAhead(aside).empty();
  };
  for (const float to : {edgeSide_, -edgeSide_})
    for (float turn = kTry; turn <= kFurthest; turn += kTry) {
      const Vector3 aside = Quaternion::Euler(0, to * turn, 0) * SpatialMath::Flatten(goal);
      if (!isFree(aside)) continue;
      edgeSide_ = to;
      return aside;
    }
  return way;
}

/// Whether another one stands in its way before an abyss. It waits behind it.
bool GroundWalk::WouldThrowDown(Vector3 way) const {
  constexpr float kSlide = 3;  // metres that the other would go
  const auto others = OthersAhead(way);
  return std::ranges::any_of(others, [this](const Ref<Rigidbody>& it) {
    const Vector3 push =
        SpatialMath::Flatten(it->transform->Position() - body_->transform->Position());
    const Vector3 whole = push + push.Normalized() * kSlide;
    return ground_.IsClear(whole, whole.Magnitude()) && !ground_.IsGround(eye_->Position() + whole);
  });
}

std::vector<Ref<Rigidbody>> GroundWalk::OthersAhead(Vector3 way) const {
  constexpr float kAhead = 2.5f, kWidth = 0.8f;  // metres
  const Vector3 place = eye_->Position() + SpatialMath::Flatten(way).Normalized() * kAhead;
  std::vector<Ref<Rigidbody>> others;
  for (const auto& it : Physics::OverlapSphere(place, kWidth, 1 << Layer::Actor))
    if (const auto other = it->GetComponentInParent<Rigidbody>(); other && other != body_)
      others.push_back(other);
  return others;
}

}  // namespace halvorn
