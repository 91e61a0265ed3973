#include "halvorn/enemies/ground/GroundLeap.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/enemies/ground/GroundWalk.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

constexpr float kLeapsUp = 2.2f;  // metres, to whoever stands on something

void GroundLeap::Begin(GroundWalk& walk, Vector3 way, const Strength& strength) {
  strength_ = strength;
  hasBounced_ = false;
  const auto ledge = ground_.FindLedge(way, strength.reach);
  climbs_ = ledge.height > 0;
  edge_ = body_->transform->Position().y + ledge.height;
  direction_ =
      climbs_ ? ledge.into : SpatialMath::Flatten(body_->transform->Forward()).Normalized();
  const float push = Push(way), far = SpatialMath::Flatten(way).Magnitude();
  const float rise = push / body_->Mass();
  const float atHim = std::sqrt(std::max(0.f, rise * rise + 2 * Physics::gravity->y * way.y));
  const float inAir = (rise + atHim) / -Physics::gravity->y;  // seconds
  const bool aims = endsAtHim || way.y < -kStepDown || way.y > kLeapsUp;
  const float least =
      aims ? 0 : strength.speed * strength.push / push;  // a higher leap isn't longer
  speed_ = std::min(strength.speed, std::max(far / inAir, least));
  walk.speed = std::min(std::max(walk.speed, strength.speed / 2), speed_);
  if (climbs_) {  // or it would rub on the wall, and fall short
    walk.speed = 0;
    speed_ = strength.least;
  }
  walk.Advance(direction_);
  body_->AddForce(Vector3::Up * push, ForceMode::Impulse);
}

/// Upwards, in newton seconds. Whoever stands on something is reached, too.
float GroundLeap::Push(Vector3 way) const {
  constexpr float kOver = 0.4f, kOverEdge = 0.9f;  // metres
  const float height = climbs_ ? edge_ - body_->transform->Position().y : way.y;
  if (!climbs_ && (height < kOver || !ReachesUpTo(way))) return strength_.push;
  return std::max(strength_.push,
                  body_->Mass() * std::sqrt(-2 * Physics::gravity->y *
                                            (height + (climbs_ ? kOverEdge : kOver))));
}

/// Also whoever stands where only he fits, on a post for one.
bool GroundLeap::ReachesUpTo(Vector3 way) const {
  return way.y < kLeapsUp || ground_.IsOpenUpTo(way);
}

bool GroundLeap::GoOn(GroundWalk& walk) {
  constexpr float kFeet = 0.1f;  // metres
  if (climbs_) {
    RiseToEdge(walk);
    return true;
  }
  const bool hasMetSomething = SpatialMath::Flatten(body_->Velocity()).Magnitude() < walk.speed / 3;
  if (hasMetSomething) {  // and falls off it, or lies on somebody
    if (std::exchange(hasBounced_, true)) return false;
    direction_ = -direction_;
    walk.speed = speed_ = strength_.least;
  }
  walk.Change(strength_.acceleration, speed_);
  walk.Advance(direction_);
  return body_->Velocity().y > 0 || !Physics::CheckSphere(feet_->Position(), kFeet, kFirmLayers);
}

/// Straight up before it, and over it.
void GroundLeap::RiseToEdge(GroundWalk& walk) {
  const bool isOver = body_->transform->Position().y > edge_;
  walk.speed = isOver ? strength_.least : 0;
  climbs_ = !isOver && body_->Velocity().y > 0;
  walk.Advance(direction_);
}

}  // namespace halvorn
