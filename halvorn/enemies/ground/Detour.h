#pragma once

#include <vector>

#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A creature's way round what hides somebody from it, or holds it up: whether it needs one, and
/// what is left of it. GroundPath finds it.
class Detour {
 public:
  static constexpr float kBelow = 2;  ///< metres; it has to drop to places further down

  Detour() = default;
  explicit Detour(Ref<Transform> feet) : feet_(feet) {}

  /// Whether to look for one, or for a better one; `way` leads to him.
  bool IsNeeded(Vector3 way, bool isHidden);
  void Seek(Vector3 place) { end_ = place; }
  void Take(std::vector<Vector3> places);
  void Drop() { places_.clear(); }
  void GoStraight();  ///< it needs none

  bool IsOn() const { return !places_.empty(); }
  void Pass();           ///< the places where it is already
  Vector3 Way() const;   ///< to the next one
  bool LeadsOn() const;  ///< that is still near, and something to stand on

 private:
  bool GetsOn(Vector3 way);
  void WatchProgress();

  Ref<Transform> feet_;
  std::vector<Vector3> places_;  ///< that are left
  Vector3 end_;                  ///< where he was when it looked for that
  Vector3 watchedFrom_;          ///< where it was when it last got on
  float watchedSince_ = 0;       ///< game time; then
  float seeksAt_ = 0;            ///< game time; not before
};

}  // namespace halvorn
