/*
 * Puts one room prefab after the other at the origin, destroys the one before it, and can switch
 * off a group of its objects.
 */
#include "halvorn/developer/RoomCycler.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

ENUM(RoomCycleHideMode, None, HiddenObjects, SleepObjects)
DESCRIBE(RoomCycler, FIELDS(roomPrefabs, hideMode, interval))

void RoomCycler::Start() {
  if (roomPrefabs.empty()) roomPrefabs = Room::Prefabs();
}

void RoomCycler::Update() {
  // Unscaled, so the rooms go on changing while game time stands still.
  const double now = Time::unscaledTime;
  if (now <= nextTime_ || roomPrefabs.empty()) return;
  nextTime_ = now + interval;

  if (current_) HierarchyUtility::DestroyUnseen(current_->gameObject);
  // Back to the start after the last: three rooms give 0, 1, 2, 0. Checked before use, so the list
  // may also have become shorter.
  if (index_ >= std::ssize(roomPrefabs)) index_ = 0;
  current_ = Instantiate(roomPrefabs[index_++], Vector3::Zero, Quaternion::Identity);

  if (hideMode == RoomCycleHideMode::None) return;
  const bool outside = hideMode == RoomCycleHideMode::HiddenObjects;
  for (GameObject& object : Alive(outside ? current_->exteriorObjects : current_->awakeObjects))
    object.SetActive(false);
}

}  // namespace halvorn
