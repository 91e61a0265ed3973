#include "halvorn/bodies/spots/WayUp.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "halvorn/enemies/ground/GroundPath.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

const WayUp& WayUp::To(const InteractableDevice& door, bool closely) {
  constexpr double kForgotten = 1;  // seconds after which nobody shows it any more
  all_->remove_if([](const WayUp& it) { return Time::time > it.askedTime_ + kForgotten; });
  auto way = std::ranges::find(*all_, &door, [](const WayUp& it) { return it.door_.Get(); });
  if (way == all_->end()) {
    way = all_->emplace(way);
    way->door_ = &door;
  }
  way->askedTime_ = Time::time;
  // Whoever asks first in a frame asks for all who asked in the last one.
  if (std::exchange(way->askedFrame_, Time::frameCount) != Time::frameCount)
    way->Follow(std::exchange(way->isClose_, false) || closely);
  way->isClose_ |= closely;
  return *way;
}

void WayUp::Follow(bool closely) {
  constexpr float kHigh = 5, kAnew = 4, kAstray = 8;  // metres
  constexpr float kStroll = 20;  // the same, of somebody who need only be shown the foot
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const Vector3 feet = player.transform->Position();
  if (player.outOfPlay || door_->Threshold().y < feet.y + kHigh) {
    places_.clear();
    search_ = {};
    from_ = kNowhere;
    untilFoot_ = 0;
    return;
  }
  Pass(feet);
  const auto isFar = [&](Vector3 place, float far) { return Vector3::Distance(place, feet) > far; };
  const float astray = closely || !Foot() ? kAstray : kStroll;
  const bool isAstray = isFar(from_, kAnew) && (places_.empty() || isFar(places_.front(), astray));
  // In the midst of a leap there is no floor to begin at.
  if (!search_ && isAstray && player.motor->Grounded()) BeginSearch(feet);
  if (search_) Search();
}

void WayUp::Pass(Vector3 feet) {
  constexpr float kPassed = 3;  // metres
  const auto isPassed = [&](Vector3 place) { return Vector3::Distance(place, feet) < kPassed; };
  const auto last = std::ranges::find_if(places_.rbegin(), places_.rend(), isPassed);
  if (last == places_.rend()) return;
  const auto count = static_cast<std::size_t>(last.base() - places_.begin());
  places_.erase(places_.begin(), last.base());
  untilFoot_ -= std::min(count, untilFoot_);
  if (untilFoot_ == 0) FindFoot();
}

void WayUp::BeginSearch(Vector3 feet) {
  constexpr float kBefore = 3;  // metres; the door is closed
  const Vector3 ahead = door_->transform->Forward() * kBefore, threshold = door_->Threshold();
  from_ = feet;
  to_ = threshold + (Vector3::Dot(feet - threshold, ahead) < 0 ? -ahead : ahead);
  const auto hall = PlayerCharacter::Instance()->GetCurrentRoom();
  Bounds within = hall ? hall->Bounds() : GroundPath::kEverywhere;
  within.Expand(kBefore);  // he may stand in a door
  search_ = std::make_shared<GroundPath>(from_, to_, within);
}

/// He goes by the last way until there is another.
void WayUp::Search() {
  constexpr float kPace = 9600;  // places a second, also in slow time; most ways take half of one
  constexpr float kLongest = 0.1f;  // seconds; after a stutter there is enough to do
  const float time = std::min(Time::unscaledDeltaTime, kLongest);
  if (search_->Search(static_cast<int>(kPace * time))) return;
  constexpr float kThere = 3, kStorey = 4;  // metres
  std::vector<Vector3> places = search_->Places();
  search_ = {};
  const bool leadsThere = !places.empty() && Vector3::Distance(places.back(), to_) < kThere;
  // He may stand in a corner that is too narrow to begin in, or ride on a lift.
  if (!leadsThere && !places_.empty() && std::abs(places_.front().y - from_.y) < kStorey) return;
  places_ = leadsThere ? std::move(places) : std::vector<Vector3>();
  if (leadsThere) from_ = kNowhere;
  FindFoot();
}

/// Landings between two stairs are none.
void WayUp::FindFoot() {
  constexpr std::size_t kFar = 5, kAhead = 6;          // places
  constexpr float kRise = 1, kStep = 0.1f, kSame = 6;  // metres
  const auto rises = [&](std::size_t from, std::size_t places, float height) {
    const std::size_t to = std::min(from + places, places_.size() - 1);
    return places_[to].y > places_[from].y + height;
  };
  untilFoot_ = 0;
  std::size_t foot = 0;
  while (foot < places_.size() && !rises(foot, kAhead, kRise)) ++foot;
  if (foot == places_.size()) return;
  while (!rises(foot, 1, kStep)) ++foot;
  if (foot < kFar) return;
  untilFoot_ = foot;
  if (Vector3::Distance(places_[foot], foot_) > kSame) foot_ = places_[foot];
}

}  // namespace halvorn
