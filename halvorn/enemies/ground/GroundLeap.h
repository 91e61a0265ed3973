#pragma once

#include "halvorn/enemies/ground/GroundSense.h"

namespace halvorn {

class GroundWalk;

/// A creature's leap from the ground until it comes down: over to somebody, up onto an edge, or
/// back off what it has struck.
class GroundLeap {
 public:
  static constexpr float kStepDown = 1;  ///< metres; whoever stands lower it would leap over

  struct Strength {
    float push;          ///< newton seconds upwards
    float reach;         ///< metres, of an edge that it leaps onto
    float speed, least;  ///< metres a second over the ground; on an edge, or off a wall
    float acceleration;
  };

  bool endsAtHim = false;  ///< nothing but an abyss is behind him

  GroundLeap() = default;
  GroundLeap(Ref<Rigidbody> body, Ref<Transform> feet, GroundSense ground)
      : body_(body), feet_(feet), ground_(ground) {}

  void Begin(GroundWalk& walk, Vector3 way, const Strength& strength);
  bool GoOn(GroundWalk& walk);  ///< by a step; false once it has landed
  bool ReachesUpTo(Vector3 way) const;
  bool Climbs() const { return climbs_; }
  bool HasBounced() const { return hasBounced_; }  ///< the last time

 private:
  float Push(Vector3 way) const;
  void RiseToEdge(GroundWalk& walk);

  Ref<Rigidbody> body_;
  Ref<Transform> feet_;
  GroundSense ground_;
  Strength strength_{};
  Vector3 direction_;
  float speed_ = 0;
  bool hasBounced_ = false;
  bool climbs_ = false;  ///< it rises to an edge
  float edge_ = 0;       ///< how high that is, in the world
};

}  // namespace halvorn
