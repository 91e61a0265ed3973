/*
 * Keeps named callbacks for objects in one shared table and helps to find whom to call. On gives
 * the list of an object as it stands, which may hold callbacks that are no longer alive. Dead ones
 * are cleared out by Add, and Remove and UnregisterAll drop an object whose list they leave empty.
 * Answers tells whether a target takes part in a call, and Above where to go on from it.
 */
#include "halvorn/core/router/NamedHandlerRegistry.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

static Static<std::size_t> mostKnown{64};  ///< objects with handlers; more are looked through first

void NamedHandlerRegistry::Add(Ref<Object> target, std::string_view name,
                               const AnyDelegate& handler) {
  if (!target || name.empty() || !handler)
    return Log::Warning(Text("A handler needs an object, a name and something to call: \"", name,
                             "\" is not registered by ", FrameworkUtility::DescribeCallStack(1)),
                        target.Get());
  // The limit grows with what is left, so that the whole table isn't searched at every call. If 25
  // of 65 objects are still there, the next search comes at more than 2 * 25 + 64 = 114.
  if (handlers_->size() > *mostKnown) {
    std::erase_if(*handlers_, [](const auto& known) { return !known.first; });
    mostKnown = 2 * handlers_->size() + 64;
  }
  Handlers& handlers = (*handlers_)[target];
  std::erase_if(handlers, [](const NamedHandler& it) { return !it.handler.IsAlive(); });
  // The same handler can be added twice and then stands in the list twice; Remove takes off one at
  // a time, the latest first.
  handlers.push_back({std::string(name), handler});
}

void NamedHandlerRegistry::Remove(Ref<Object> target, std::string_view name,
                                  const AnyDelegate& handler) {
  const auto found = handlers_->find(target);
  if (found == handlers_->end()) return;
  Handlers& handlers = found->second;
  const auto last = std::find_if(handlers.rbegin(), handlers.rend(), [&](const NamedHandler& it) {
    return it.name == name && it.handler == handler;
  });
  // base() points one place behind the element that the reverse search found, hence the step back.
  if (last != handlers.rend()) handlers.erase(std::prev(last.base()));
  if (handlers.empty()) handlers_->erase(found);
}

void NamedHandlerRegistry::UnregisterAll(Ref<Component> target) {
  Unregister(target);
  if (!target) return;
  // Others may have handlers on the same transform, so only those that this component receives are
  // taken off.
  const auto found = handlers_->find(target->transform);
  if (found == handlers_->end()) return;
  std::erase_if(found->second, [&](const NamedHandler& it) {
    return it.handler.Receiver() == Ref<Tracked>(target);
  });
  if (found->second.empty()) handlers_->erase(found);
}

// Doesn't add an entry for an unknown object, as [] would. The reference leads into the table, so
// adding or removing handlers can change the list while a caller walks it.
const NamedHandlerRegistry::Handlers& NamedHandlerRegistry::On(Ref<Object> target) {
  static const Handlers none;
  const auto found = handlers_->find(target);
  return found == handlers_->end() ? none : found->second;
}

void NamedHandlerRegistry::ReportMissing(std::string_view name) {
  Log::Error(Text("Nobody answers \"", name, "\" to ", FrameworkUtility::DescribeCallStack(1)));
}

std::string NamedHandlerRegistry::Describe() {
  std::vector<std::string> lines;
  for (const auto& [target, handlers] : *handlers_)
    for (const NamedHandler& it : handlers)
      if (target && it.handler.IsAlive())
        lines.push_back(Text(target->Name(), ": ", it.name, " by ", it.handler.Name(), "\n"));
  // Sorted as whole lines, so the text doesn't depend on the order of the table.
  std::sort(lines.begin(), lines.end());
  std::string text;
  for (const std::string& line : lines) text += line;
  return text;
}

// A Behaviour must be enabled and its object active. Whatever is neither a GameObject nor a
// Behaviour answers in any case, and so does null.
bool NamedHandlerRegistry::Answers(Ref<Object> target, CallOptions options) {
  if (HasOption(options, CallOptions::IncludeInactive)) return true;
  if (const auto* object = dynamic_cast<GameObject*>(target.Get())) return object->activeSelf();
  const auto* behaviour = dynamic_cast<Behaviour*>(target.Get());
  return !behaviour || (behaviour->enabled() && behaviour->gameObject->activeSelf());
}

// One step up: from a component to its transform, from a transform to its parent. Transforms are
// tested first so that the climb goes on from them. Null for anything else, such as a GameObject,
// which ends it.
Ref<Object> NamedHandlerRegistry::Above(Object& target) {
  if (auto* transform = dynamic_cast<Transform*>(&target)) return transform->Parent();
  const auto* component = dynamic_cast<Component*>(&target);
  return component ? component->transform : nullptr;
}

}  // namespace halvorn
