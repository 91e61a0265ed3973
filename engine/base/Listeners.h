#pragma once

#include <algorithm>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Log.h"

namespace engine {

/// Callbacks in order of addition. One ends with its receiver, and a failing one is logged and
/// keeps none of the others from being called. Changes made during a call count from the next on.
template <class... Arguments>
class Listeners {
 public:
  using Callback = Delegate<void(Arguments...)>;

  void Add(Callback callback) {
    std::erase_if(all_, [](const Callback& each) { return !each.IsAlive(); });
    all_.push_back(callback);
  }
  void Remove(const Callback& callback) {
    const auto found = std::find(all_.begin(), all_.end(), callback);
    if (found != all_.end()) all_.erase(found);
  }
  void Clear() { all_.clear(); }

  void operator()(Arguments... arguments) const {
    const std::vector<Callback> all = all_;
    for (const Callback& callback : all) {
      if (!callback.IsAlive()) continue;
      try {
        callback(arguments...);
      } catch (...) {
        Log::Exception(callback.Name());
      }
    }
  }

 private:
  std::vector<Callback> all_;
};

}  // namespace engine
