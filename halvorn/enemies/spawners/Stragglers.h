#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class SpatialGridTag;
class StunnableBody;

/// Nobody shall search a level for its last machines. When few are left and neither side has hit
/// the other for a while, they leave their places and come to the player, one after the other. The
/// very last one, with which the level ends, waits until he fires a shot. Great machines stay.
///
/// While many are left, one comes when he has met nobody for long, or sooner where an alarm has
/// shut him in; unless he is badly hurt or stands before something that he could use. Nobody comes
/// while he works at a terminal. An alarm that none of them is left to answer soon ends.
class Stragglers : public Behaviour {
 public:
  float share = 0.2f;    ///< of those that the level began with; so many come, but one at least
  float patience = 8;    ///< seconds without a blow until one comes; half if shut in alone
  float standoff = 25;   ///< the same, for one that he could see from where he is
  float lull = 30;       ///< the same, while many are left
  float nearest = 12;    ///< metres from him at which one may appear; half of that in small halls
  float noticeTime = 5;  ///< seconds for which he is told of the last one

  using Bodies = std::vector<Ref<StunnableBody>>;
  static Bodies MachinesLeft();  ///< in any room; no great ones, nor what he holds

 protected:
  void Update() override;

 private:
  bool AreFew(const Bodies& left) const;
  void HeedBlows(const Bodies& left);
  void CallOffAlarm() const;
  bool IsHeard(const StunnableBody& last);
  bool CanCome(const StunnableBody& machine, bool evenInSight) const;
  Ref<SpatialGridTag> FindSpot(const StunnableBody& machine) const;
  bool Call(Ref<StunnableBody> machine) const;

  float nextLook_ = 0;    ///< game time
  float quiet_ = 0;       ///< seconds
  float health_ = 0;      ///< of both sides, when it looked last
  bool hasTold_ = false;  ///< of the last one

  TYPE(Stragglers, Behaviour)
};

}  // namespace halvorn
