/*
 * Does the registry's work that needs no signature: finding an event by name, and removing or
 * looking up its handlers.
 */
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
  // Only the first match goes, so a handler subscribed twice stays once. The event keeps its
  // signature even without handlers.
  event.handlers.erase(found);
  return true;
}

bool NamedEventRegistry::Listens(const Event& event, const AnyDelegate& handler) {
  return handler.IsAlive() && std::count(event.handlers.begin(), event.handlers.end(), handler) > 0;
}

}  // namespace halvorn
