/*
 * Decides when a walker needs a path round something, and watches whether it gets on. IsNeeded
 * judges that and drops an outdated path, Take stores a new one, and Pass removes places already
 * reached. Way and LeadsOn look at the first place left, so they must not be called when there is
 * none.
 */
#include "halvorn/enemies/ground/Detour.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

bool Detour::IsNeeded(Vector3 way, bool isHidden) {
  constexpr float kMoved = 4;  // metres
  const bool getsOn = GetsOn(way);
  const bool hasMoved = Vector3::Distance(end_, feet_->Position() + way) > kMoved;
  if (!getsOn || (hasMoved && !isHidden)) Drop();
  // Being stuck asks for a path even in plain sight; being hidden does so only if the goal has
  // moved over 4 m or no path is on.
  return (!getsOn || (isHidden && (hasMoved || !IsOn()))) && Time::time >= seeksAt_;
}

void Detour::Take(std::vector<Vector3> places) {
  constexpr float kPause = 0.5f, kLongPause = 2;  // seconds
  places_ = std::move(places);
  seeksAt_ = Time::time + (IsOn() ? kPause : kLongPause);
  WatchProgress();
}

void Detour::GoStraight() {
  Drop();
  WatchProgress();
}

void Detour::WatchProgress() {
  watchedSince_ = Time::time;
  watchedFrom_ = feet_->Position();
}

/// Along its path, or else nearer to where he is now.
bool Detour::GetsOn(Vector3 way) {
  constexpr float kPatience = 0.7f, kLeast = 1.5f;  // seconds; metres
  const float passed = Time::time - watchedSince_;
  if (passed < kPatience) return true;
  const Vector3 since = feet_->Position() - watchedFrom_;
  // Without a path the gain is measured toward his present place: if that is 10 m from the old
  // spot and 8 m from the new one, the gain is 2 m.
  const float gain = IsOn() ? since.Magnitude() : (since + way).Magnitude() - way.Magnitude();
  // Past 1.4 s the watch is too old to judge by, so it starts anew whatever the gain.
  const bool wasBusy = passed > 2 * kPatience;
  if (gain < kLeast && !wasBusy) return false;
  WatchProgress();
  return true;
}

void Detour::Pass() {
  constexpr float kPassed = 1.2f;  // metres
  places_.erase(places_.begin(), std::ranges::find_if_not(places_, [this](Vector3 place) {
                  const Vector3 way = place - feet_->Position();
                  return SpatialMath::Flatten(way).Magnitude() < kPassed && way.y > -kBelow;
                }));
}

Vector3 Detour::Way() const { return places_.front() - feet_->Position(); }

/// A lift may have left, or a blow thrown it elsewhere.
bool Detour::LeadsOn() const {
  constexpr float kNext = 3, kUneven = 0.5f;  // metres
  // The ray runs from 0.5 m above the place to 0.5 m below it, so ground that has moved further
  // off no longer counts.
  return SpatialMath::Flatten(Way()).Magnitude() < kNext &&
         Physics::Raycast(places_.front() + Vector3::Up * kUneven, Vector3::Down, 2 * kUneven,
                          kFirmLayers);
}

}  // namespace halvorn
