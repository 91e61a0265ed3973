#pragma once

#include <vector>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace engine {
class Transform;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;
class Room;
class StunnableBody;

/// Knows where the player can walk to, and through which door he leaves his hall to get there. What
/// is sealed off he reaches from outside.
///
/// Whoever stands between two ways is led by the `last` one until another is clearly shorter.
class WaysOn {
 public:
  void Find(const PlayerCharacter& player, const Ref<Transform>& last);

  /// Whether he can walk there.
  bool LeadTo(const Ref<StunnableBody>& machine) const { return HallOf(machine) != nullptr; }
  /// To walk to, of those that are alive; none if there are none.
  Ref<StunnableBody> Nearest(const std::vector<Ref<StunnableBody>>& machines) const;
  /// The door that he has to take first; none in his own hall. Where that is sealed, what opens it
  /// comes before.
  Ref<Transform> To(const Ref<StunnableBody>& machine, const Ref<Transform>& last) const;

 private:
  struct Hall {
    Ref<Room> room;
    Vector3 entry;       ///< where he comes in; in his own one, where he stands
    float length = 0;    ///< metres to there
    Ref<Transform> way;  ///< the first door to take; none for his own one
  };
  using Halls = std::vector<Hall>;

  void AddHallsFromOutside(Halls& halls, bool hasKeys, const Ref<Transform>& last) const;
  static void AddHallsInReach(Halls& halls, bool hasKeys, const Ref<Transform>& last);
  const Hall* HallOf(const Ref<StunnableBody>& machine) const;
  static Ref<Transform> NearestExit(const Halls& halls, const Ref<Transform>& last);
  Ref<Transform> WayRound(const StunnableBody& machine, const Ref<Transform>& last) const;
  static Ref<Transform> ToKey(const Halls& halls, const Ref<Transform>& last);

  Vector3 place_;         ///< where he stands
  Halls halls_;           ///< the nearest first
  bool hasKeys_ = false;  ///< in his pocket
  bool isOutside_ = false;
};

}  // namespace halvorn
