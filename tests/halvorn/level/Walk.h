#pragma once

#include <set>
#include <tuple>
#include <vector>

#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

inline constexpr float kStep = 0.8f;   ///< metres that the player climbs without a jump
inline constexpr float kChest = 1.2f;  ///< metres above the floor, where walls stop him

/// The floor under a place, at most so far below; none gives false.
inline bool FindFloor(Vector3& place, float reach) {
  const RaycastHit floor = Physics::Raycast(place, Vector3::Down, reach, kSolidLayers);
  if (floor) place = floor.point;
  return bool(floor);
}

inline bool HasRoomToStand(Vector3 floor) {
  return !Physics::CheckCapsule(floor + Vector3::Up * 0.9f, floor + Vector3::Up * 1.4f, 0.4f,
                                kSolidLayers);
}

/// All places that one can walk to, a metre apart.
class Walk {
 public:
  /// Falls so deep, in metres, are part of the way. With a goal it ends there.
  explicit Walk(Vector3 start, float deepest = kStep, const Vector3* goal = nullptr)
      : deepest_(deepest) {
    Visit(start);
    for (std::size_t i = 0; i < places_.size() && !(goal && Reaches(*goal)); ++i)
      for (Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left, Vector3::Right}) {
        Vector3 next = places_[i];
        if (!Physics::Raycast(next + Vector3::Up * kChest, way, 1, kSolidLayers) &&
            Step(next, way / 2) && Step(next, way / 2) && HasRoomToStand(next))
          Visit(next);
      }
  }
  bool Reaches(Vector3 place) const { return seen_.count(Key(place)); }
  const std::vector<Vector3>& Places() const { return places_; }

 private:
  static std::tuple<int, int, int> Key(Vector3 place) {
    return {Mathf::RoundToInt(place.x), Mathf::FloorToInt(place.y / 2 + 0.5f),
            Mathf::RoundToInt(place.z)};
  }
  bool Step(Vector3& place, Vector3 way) const {
    place += way + Vector3::Up * kStep;
    return FindFloor(place, kStep + deepest_);
  }
  void Visit(Vector3 place) {
    if (seen_.insert(Key(place)).second) places_.push_back(place);
  }
  float deepest_;
  std::vector<Vector3> places_;
  std::set<std::tuple<int, int, int>> seen_;
};

}  // namespace halvorn
