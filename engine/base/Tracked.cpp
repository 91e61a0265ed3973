/*
 * Keeps the table in which a Handle finds its object by slot number and generation. Take() fills a
 * slot, and Release() empties it, raises its generation so that old handles no longer match, and
 * stacks its number for reuse.
 */
#include "engine/base/Tracked.h"

#include <cstdlib>
#include <functional>
#include <new>

#include "engine/base/Text.h"

namespace engine {
namespace {

// Slots are plain memory that is never given back: objects with static storage may be made before
// and die after everything else here. Slot 0 stays empty: it is "none".
constinit std::uint32_t slotCount = 1, slotRoom = 0;
constinit std::uint32_t* freeSlots = nullptr;
constinit std::uint32_t freeCount = 0;

template <class T>
T* Resized(T* list, std::uint32_t room) {
  void* grown = std::realloc(static_cast<void*>(list), room * sizeof(T));
  if (!grown) throw std::bad_alloc();
  return static_cast<T*>(grown);
}

}  // namespace

constinit Slots::Slot Slots::none_{nullptr, 0};
constinit Slots::Slot* Slots::all_ = &none_;

Handle Slots::Take(Tracked* target) {
  if (slotCount >= slotRoom) {
    const bool first = slotRoom == 0;
    slotRoom = first ? 1024 : slotRoom * 2;
    // At first `all_` points to `none_`, which realloc must not be given. Later calls may move the
    // table, so no pointer into it may be kept across Take().
    all_ = Resized(first ? nullptr : all_, slotRoom);
    if (first) all_[0] = none_;
    // Grows along with the table, so that Release(), which runs in destructors, has room without
    // allocating.
    freeSlots = Resized(freeSlots, slotRoom);
  }
  std::uint32_t slot;
  if (freeCount) {
    // A reused slot keeps the generation that Release() raised.
    slot = freeSlots[--freeCount];
  } else {
    slot = slotCount++;
    all_[slot].generation = 1;
  }
  all_[slot].target = target;
  return {slot, all_[slot].generation};
}

void Slots::Release(Handle handle) {
  all_[handle.slot].target = nullptr;
  ++all_[handle.slot].generation;
  freeSlots[freeCount++] = handle.slot;
}

Tracked* Slots::Before(const void* place) {
  Tracked* last = nullptr;
  for (std::uint32_t slot = 1; slot < slotCount; ++slot) {
    Tracked* const target = all_[slot].target;
    // std::less orders even unrelated pointers. Empty slots hold null, which is never greater than
    // `last`.
    if (std::less<const void*>()(target, place) && std::less<>()(last, target)) last = target;
  }
  return last;
}

void ThrowMissing(const void* place, Handle handle, const std::type_info& type) {
  throw MissingReference(Text(handle ? "The referred " : "No ", TypeName(type),
                              handle ? " has been destroyed" : " is referred to"),
                         &type, place);
}

}  // namespace engine
