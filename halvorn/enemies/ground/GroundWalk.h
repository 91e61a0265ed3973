#pragma once

#include <vector>

#include "halvorn/enemies/ground/GroundSense.h"

namespace halvorn {

/// How a creature gets over the ground on its legs: how fast and how firmly, round what, and what
/// keeps it from going where it means to.
class GroundWalk {
 public:
  static constexpr float kStill = 1;  ///< metres a second; slower it counts as standing

  float speed = 0;     ///< metres a second that it wants
  float side = 0;      ///< on which it goes round something, 1 for right; 0 while nothing is there
  bool leaps = false;  ///< its legs have nothing to hold on to

  GroundWalk() = default;
  GroundWalk(Ref<Rigidbody> body, Ref<Transform> feet, Ref<Transform> eye, GroundSense ground)
      : body_(body), feet_(feet), eye_(eye), ground_(ground) {}

  void Change(float rate, float most);   ///< its speed
  void TurnTo(Vector3 way, float rate);  ///< in degrees a second
  void Advance(Vector3 way, bool isSafe = false);
  Vector3 GoRound(Vector3 way);
  Vector3 GoAlongEdge(Vector3 way, Vector3 goal, float most);

  void RideAlong();
  bool IsPushed();
  bool IsHeldUp();
  bool MakesRoom();
  bool IsOnOthers() const;

 private:
  RaycastHit Below(LayerMask layers) const;
  bool WouldThrowDown(Vector3 way) const;
  std::vector<Ref<Rigidbody>> OthersAhead(Vector3 way) const;

  Ref<Rigidbody> body_;
  Ref<Transform> feet_, eye_;
  GroundSense ground_;
  Vector3 given_;          ///< its speed over the ground when it last looked
  float pushedUntil_ = 0;  ///< game time
  float heldSince_ = 0;    ///< game time
  float yieldsUntil_ = 0;  ///< game time; it lets others pass
  float edgeSide_ = 1;     ///< to which it goes along an abyss
};

}  // namespace halvorn
