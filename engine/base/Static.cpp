#include "engine/base/Static.h"

#include <mutex>
#include <vector>

namespace engine {
namespace {

struct Entry {
  void* value;
  void (*reset)(void*);
};

std::vector<Entry>& Entries() {
  static auto* entries = new std::vector<Entry>;  // outlives the statics of every library
  return *entries;
}

}  // namespace

void EnrolStatic(void* value, void (*reset)(void*)) {
  // One within a function is made when that first runs, be it on the thread that stores files.
  static std::mutex lock;
  const std::lock_guard guard(lock);
  Entries().push_back({value, reset});
}

void ResetStatics() {
  for (const Entry& entry : Entries()) entry.reset(entry.value);
}

}  // namespace engine
