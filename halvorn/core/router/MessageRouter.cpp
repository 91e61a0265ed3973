/*
 * Binds the operations of components to the slots of a router's messages by name. Awake makes the
 * table from full names, such as OnEvent_FallImpact, to slots; a component that registers earlier
 * waits in pending_, a later one is bound at once. Binding walks the operations that HandlersOf
 * has picked for the class, looks each up in the table and checks its signature before the slot
 * takes it.
 */
#include "halvorn/core/router/MessageRouter.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(MessageRouter)

/// The operations of a class that may be meant for a router: those of derived classes first, and of
/// several with the same name only the first.
static const std::vector<const Operation*>& HandlersOf(const TypeInfo& type) {
  // Found once for a class and then kept; references to the lists stay good when the map grows.
  static std::unordered_map<const TypeInfo*, std::vector<const Operation*>> known;
  const auto [entry, isNew] = known.try_emplace(&type);
  std::vector<const Operation*>& handlers = entry->second;
  if (!isNew) return handlers;

  auto isHandler = [](std::string_view name) {
    return std::any_of(std::begin(HandlerWords::kAll), std::end(HandlerWords::kAll),
                       [&](std::string_view word) { return name.starts_with(word); });
  };
  std::size_t end = type.operations.size();
  // The operations of a base stand first in the list of a class. With 2 inherited out of 5, the
  // first round takes places 2 to 4 and the next goes on below 2. An override is thus seen before
  // the one it hides, and the handler isn't bound twice.
  for (const TypeInfo* base = type.base;; base = base->base) {
    const std::size_t begin = base ? base->operations.size() : 0;
    for (std::size_t i = begin; i < end; ++i) {
      const Operation& it = type.operations[i];
      const bool isHidden = std::any_of(handlers.begin(), handlers.end(),
                                        [&](auto* other) { return other->name == it.name; });
      if (isHandler(it.name) && !isHidden) handlers.push_back(&it);
    }
    end = begin;
    if (!base) return handlers;
  }
}

void MessageRouter::Awake() {
  if (messages_.empty()) Log::Warning(Text("The router ", Type().name, " has no messages"), this);
  // Of two slots with the same full name the first stays in the table; the second can't be reached
  // by name.
  for (const RouterMessage* message : messages_)
    for (HandlerSlot* slot : message->Slots())
      if (!slots_.emplace(Text(slot->word, message->name), slot).second)
        Log::Error(Text("The router ", Type().name, " has two messages named ", message->name),
                   this);
  // Set before the waiting ones are bound, so that a component that registers meanwhile is bound
  // directly.
  initialised_ = true;

  while (!pending_.empty()) {
    // Taken off the list before it is bound, as binding may change the list. The last to register
    // comes first, and one that is gone by now is passed over.
    const Ref<Component> component = pending_.back();
    pending_.pop_back();
    if (component) BindHandlers(*component);
  }
}

void MessageRouter::Register(Ref<Component> component) {
  if (!component) return Log::Error("There is no component to register with the router", this);
  if (initialised_)
    BindHandlers(*component);
  else
    pending_.push_back(component);
}

void MessageRouter::Unregister(Ref<Component> component) {
  if (!component) return Log::Error("There is no component to take off the router", this);
  // Without this, a component that leaves before Awake would still be bound by it.
  std::erase(pending_, component);
  for (RouterMessage* message : messages_) message->Unbind(*component);
}

void MessageRouter::BindHandlers(Component& component) {
  for (const Operation* operation : HandlersOf(component.Type())) {
    const auto found = slots_.find(std::string(operation->name));
    // An operation that begins like a handler but has no message here is passed over without a
    // report.
    if (found == slots_.end()) continue;
    if (CheckHandlerSignature(component, *operation, *found->second))
      found->second->Bind(component, *operation);
  }
}

static std::string TypeNameOf(const Kind* kind) { return kind ? TypeName(*kind->type) : "void"; }

// An operation that doesn't fit is reported with both signatures and stays unbound; the
// component's other operations are still tried.
bool MessageRouter::CheckHandlerSignature(const Component& component, const Operation& operation,
                                          const HandlerSlot& slot) const {
  if (slot.Fits(operation)) return true;
  std::string parameters;
  for (const Kind* each : operation.parameters)
    parameters += Text(parameters.empty() ? "" : ", ", TypeNameOf(each));
  Log::Error(
      Text(component.Type().name, " has ", TypeNameOf(operation.result), " ", operation.name, "(",
           parameters, "); the router ", Type().name, " needs ", TypeNameOf(slot.result), " ",
           operation.name, "(", slot.parameter ? TypeNameOf(slot.parameter) : "", ")"),
      &component);
  return false;
}

std::string MessageRouter::Describe() const {
  std::string text;
  for (const RouterMessage* message : messages_) {
    // Goes through the messages and not the table, so the lines keep the order of the messages.
    for (const HandlerSlot* slot : message->Slots())
      if (const std::string handlers = slot->Describe(); !handlers.empty())
        text += Text(slot->word, message->name, ": ", handlers, "\n");
  }
  return text;
}

}  // namespace halvorn
