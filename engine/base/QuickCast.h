#pragma once

#include <cstddef>
#include <cstdint>
#include <typeinfo>

namespace engine {

/// dynamic_cast for hot paths: it remembers, for each class that it has met, where the T lies in
/// it. Main thread only.
template <class T, class From>
T* QuickCast(From& object) {
  static constexpr std::ptrdiff_t kNone = PTRDIFF_MIN;
  struct Known {
    const std::type_info* type;
    std::ptrdiff_t offset;
  };
  static constinit Known known[64] = {};

  const std::type_info* type = &typeid(object);
  Known& entry = known[reinterpret_cast<std::uintptr_t>(type) / 16 % 64];
  char* const start = reinterpret_cast<char*>(&object);
  if (entry.type != type) {
    T* const found = dynamic_cast<T*>(&object);
    entry = {type, found ? reinterpret_cast<char*>(found) - start : kNone};
  }
  return entry.offset == kNone ? nullptr : reinterpret_cast<T*>(start + entry.offset);
}

}  // namespace engine
