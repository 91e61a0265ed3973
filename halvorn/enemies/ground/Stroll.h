#pragma once

#include <vector>

#include "halvorn/enemies/ground/GroundSense.h"

namespace halvorn {

class SpatialGridTag;

/// Where a creature goes while it is after nobody: from its home to one place after another that it
/// has seen from there.
class Stroll {
 public:
  Stroll() = default;
  Stroll(Ref<Transform> feet, Ref<Transform> eye, GroundSense ground)
      : feet_(feet), eye_(eye), ground_(ground) {}

  bool FindHome();        ///< right here; false while it can't tell which room that is
  bool GoOn(float near);  ///< once it is so near; true when it has chosen where to
  void TurnBack();
  void SettleHere();  ///< as somebody else stands at its home

  bool IsGoing() const { return isGoing_; }
  Vector3 Goal() const { return goal_; }
  Vector3 Way() const;  ///< to there, as if all were level
  bool IsNearHome(float near) const { return goal_ == home_ && Way().Magnitude() < near; }

 private:
  void GoTo(Vector3 place, float least, bool knowsWay);

  Ref<Transform> feet_, eye_;
  GroundSense ground_;
  std::vector<Ref<SpatialGridTag>> places_;
  Vector3 home_;  ///< where it saw them all
  Vector3 goal_;
  bool isGoing_ = false;
  bool turnsBack_ = false;  ///< before a gap, or somebody in its way
};

}  // namespace halvorn
