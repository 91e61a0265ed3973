/*
 * Spawns and destroys objects with or without a pool, searches the hierarchy by name, hands out
 * ids and names the functions on the call stack. Instantiate and Destroy ask HasPool anew on each
 * call, so they follow a pool that comes or goes. Both name searches share Matches, and the ids
 * given out are remembered until ClearUniqueIds.
 */
#include "halvorn/util/objects/FrameworkUtility.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <cmath>
#include <cstdlib>
#include <unordered_set>

#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/input/Input.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/events/NamedEventRegistry.h"
#include "halvorn/util/pools/FrameworkPool.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

// A pool that is there but switched off counts as none.
static bool HasPool() {
  const auto pool = FrameworkPool::Instance();
  return pool && pool->isActiveAndEnabled();
}

Ref<GameObject> FrameworkUtility::Instantiate(Ref<GameObject> prefab, Vector3 position,
                                              Quaternion rotation) {
  if (!HasPool()) return Object::Instantiate(prefab, position, rotation);
  return NamedEventRegistry::Send<FrameworkPool::SpawnEvent>(EventNames::kSpawn, prefab, position,
                                                             rotation);
}

void FrameworkUtility::Destroy(Ref<GameObject> object, float delay) {
  // Without a pool, only a delay above 0 goes to Object::Destroy; otherwise ObjectPool::End takes
  // the object.
  if (!HasPool()) return delay > 0 ? Object::Destroy(object, delay) : ObjectPool::End(object);
  NamedEventRegistry::Send<FrameworkPool::DespawnEvent>(EventNames::kDespawn, object, delay);
}

bool FrameworkUtility::IsDescendantOf(Ref<Transform> transform, Ref<Transform> ancestor) {
  return transform && ancestor && transform != ancestor && transform->IsChildOf(*ancestor);
}

Ref<Transform> FrameworkUtility::TransformOrParent(Ref<Component> component) {
  if (!component) return {};
  const auto* transform = dynamic_cast<Transform*>(component.Get());
  return transform ? transform->Parent() : component->transform;
}

// For a prefix the own name is cut to the length of the wanted one: "Wheel_Left" is compared as
// "Wheel" with "wheel". A shorter own name stays whole and fails; an empty prefix fits every name.
static bool Matches(const Transform& transform, std::string_view name, bool prefixMatch) {
  const std::string_view own = transform.Name();
  return IsSameIgnoringCase(prefixMatch ? own.substr(0, name.size()) : own, name);
}

// Depth first: whatever lies below the first child is found before the second child itself. The
// root is not tested.
Ref<Transform> FrameworkUtility::FindChildByName(Ref<Transform> root, std::string_view name,
                                                 bool includeInactive, bool prefixMatch) {
  for (Transform* child : root->Children()) {
    const bool counts = includeInactive || child->gameObject->activeInHierarchy();
    if (counts && Matches(*child, name, prefixMatch)) return child;
    if (const auto below = FindChildByName(child, name, includeInactive, prefixMatch)) return below;
  }
  return {};
}

Ref<Transform> FrameworkUtility::FindParentByName(Ref<Transform> transform, std::string_view name,
                                                  bool includeInactive, bool prefixMatch) {
  // `transform` trails `parent` by one step, and its activity is the one that counts. An active
  // parent is therefore passed over when reached from an inactive child.
  for (auto parent = transform->Parent(); parent; transform = parent, parent = parent->Parent()) {
    const bool counts = includeInactive || transform->gameObject->activeInHierarchy();
    if (counts && Matches(*parent, name, prefixMatch)) return parent;
  }
  return {};
}

bool FrameworkUtility::CursorLocked() { return Cursor::IsLocked(); }
void FrameworkUtility::SetCursorLocked(bool locked) {
  Cursor::SetVisible(!locked);
  Cursor::SetLocked(locked);
}

static Static<std::unordered_set<int>> uniqueIds;

int FrameworkUtility::NewUniqueId() {
  for (;;) {
    const int id = Random::Range(0, 1000000000);
    // insert tells in `second` whether the id is new; one already given out is drawn again.
    if (uniqueIds->insert(id).second) return id;
  }
}
void FrameworkUtility::ClearUniqueIds() { uniqueIds->clear(); }

// Equal places give equal values, but different ones may too: (1, 0, 0), (-1, 0, 0) and (0, 10, 0)
// all give 10000.
int FrameworkUtility::PositionHash(Vector3 p) {
  return static_cast<int>(std::abs(p.y * 1000 + p.x * 10000 + p.z * 100));
}

/// "Door::Open" for a function of the game, nothing for others.
static std::string NameOfCode(void* address) {
  constexpr std::string_view kOurs = "halvorn::";
  Dl_info place{};
  if (!dladdr(address, &place) || !place.dli_sname) return {};
  // The demangled text comes from malloc, hence the free below. It is null for a name that can't
  // be demangled, which then counts as not ours.
  char* full = abi::__cxa_demangle(place.dli_sname, nullptr, nullptr, nullptr);
  const std::string name = full ? full : "";
  std::free(full);
  // "halvorn::Door::Open(int)" has its bracket at 19, so 19 - 9 = 10 characters remain:
  // "Door::Open".
  return name.starts_with(kOurs) ? name.substr(kOurs.size(), name.find('(') - kOurs.size()) : "";
}

std::string FrameworkUtility::DescribeCallStack(int skipFrames, bool innermostOnly) {
  void* frames[64];
  const int count = backtrace(frames, static_cast<int>(std::size(frames)));
  std::string text;
  // Frame 0 is this function itself, hence the + 1. Frames come innermost first, so each name is
  // put before the text. Skipped frames count whether or not they have a name of ours.
  for (int i = skipFrames + 1; i < count; ++i) {
    const std::string name = NameOfCode(frames[i]);
    if (name.empty()) continue;
    text = text.empty() ? name : name + " > " + text;
    if (innermostOnly) break;
  }
  return text;
}

}  // namespace halvorn
