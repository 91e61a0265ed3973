#pragma once

#include <list>
#include <memory>
#include <vector>

#include "engine/base/Static.h"
#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

class GroundPath;
class InteractableDevice;

/// Leads the player on foot to a door of his hall, storeys above him: to the foot of the stairs,
/// and not through the air. Whoever shows him that door asks in each frame; they all share one
/// search.
class WayUp {
 public:
  /// `closely`: whoever shows the whole way, and not only its foot, wants it to begin near him.
  static const WayUp& To(const InteractableDevice& door, bool closely = false);

  /// Floors a metre apart that he hasn't come to yet. None while they are looked for, where he
  /// needs no stairs, and where there are none.
  const std::vector<Vector3>& Places() const { return places_; }
  /// Nobody knows yet whether there are any.
  bool IsUnknown() const { return search_ && places_.empty(); }
  /// Where he has to go before he climbs; none where he does.
  const Vector3* Foot() const { return untilFoot_ > 0 ? &foot_ : nullptr; }

 private:
  static constexpr Vector3 kNowhere{Mathf::kInfinity, Mathf::kInfinity, Mathf::kInfinity};

  void Follow(bool closely);
  void Pass(Vector3 feet);
  void BeginSearch(Vector3 feet);
  void Search();
  void FindFoot();

  Ref<const InteractableDevice> door_;
  std::vector<Vector3> places_;
  std::shared_ptr<GroundPath> search_;  ///< while there is one
  Vector3 from_ = kNowhere, to_;        ///< of the last one, unless it found a way
  Vector3 foot_;
  std::size_t untilFoot_ = 0;  ///< places
  int askedFrame_ = -1;
  bool isClose_ = false;  ///< somebody has asked for it closely since then
  double askedTime_ = 0;  ///< game time

  static inline Static<std::list<WayUp>> all_;
};

}  // namespace halvorn
