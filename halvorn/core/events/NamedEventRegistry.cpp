#include "halvorn/core/events/NamedEventRegistry.h"

#include <algorithm>

namespace halvorn {

NamedEventRegistry::Event* NamedEventRegistry::Find(std::string_view name) {
  const auto found = events_->find(name);
  return found == events_->end() ? nullptr : &found->second;
}

bool NamedEventRegistry::Remove(Event& event, const AnyDelegate& handler) {
  const auto found = std::find(event.handlers.begin(), event.handlers.end(), handler);
  if (found == event.handlers.end()) return false;
  event.handlers.erase(found);
  return true;
}

}  // namespace halvorn
