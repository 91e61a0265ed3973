#include "halvorn/enemies/ground/Stroll.h"

#include <utility>

#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/space/SpatialGridRegistry.h"

namespace halvorn {

/// Learns which nodes of its room it can see from here, or else which spots on the floor. Where
/// there are none, it keeps to those it knows.
bool Stroll::FindHome() {
  isGoing_ = false;
  const auto level = LevelManager::Instance();
  const auto grids = SpatialGridRegistry::Instance();
  const auto room = RoomArea::FindContaining(feet_);
  if (!room && level && !level->levelRooms.empty()) return false;
  constexpr float kReach = 60;  // metres
  std::vector<Ref<NavNode>> nodes;
  if (grids) grids->Query(feet_->Position(), kReach, true, false, nodes);
  std::vector<Ref<SpatialGridTag>> seen;
  const auto look = [&](const auto& spots) {
    for (const auto& spot : spots) {
      if (!spot || Ref<RoomArea>(spot->owner) != room) continue;
      const Vector3 way = SpatialMath::Flatten(spot->transform->Position() - eye_->Position());
      if (ground_.IsClear(way, way.Magnitude())) seen.push_back(spot);
    }
  };
  look(nodes);
  if (seen.empty() && level) look(level->actorSpawnPoints);
  if (seen.empty() && !places_.empty()) return true;
  places_ = std::move(seen);
  SettleHere();
  isGoing_ = true;
  return true;
}

void Stroll::SettleHere() { goal_ = home_ = feet_->Position(); }

Vector3 Stroll::Way() const { return SpatialMath::Flatten(goal_ - feet_->Position()); }

void Stroll::GoTo(Vector3 place, float least, bool knowsWay) {
  goal_ = place;
  const Vector3 way = Way();
  isGoing_ = way.Magnitude() > least && (knowsWay || ground_.IsClear(way, way.Magnitude()));
}

/// Where it has arrived it knows the way back, though a corner may hide that from a step beside.
bool Stroll::GoOn(float near) {
  constexpr int kDraws = 10;
  if (isGoing_ && Way().Magnitude() >= near) return false;
  const bool hasArrived = std::exchange(isGoing_, false);
  const auto draw = [&](bool knowsWay) {
    if (const auto place = SharedHelpers::RandomElement(places_))
      GoTo(place->transform->Position(), near, knowsWay);
  };
  if (std::exchange(turnsBack_, false)) GoTo(home_, near, false);
  for (int i = 0; i < kDraws && !isGoing_; ++i) draw(false);
  if (!isGoing_) GoTo(home_, near, hasArrived);  // some corners see nothing else
  if (!isGoing_ && hasArrived) draw(true);
  return isGoing_;  // else it stays where it is and tries again
}

void Stroll::TurnBack() {
  isGoing_ = false;
  turnsBack_ = goal_ != home_;
}

}  // namespace halvorn
