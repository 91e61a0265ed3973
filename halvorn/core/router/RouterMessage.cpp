/*
 * Keeps the handlers behind each message. While they are constructed, a message enters itself in
 * its router and a slot enters itself in its message, which is how Unbind reaches every slot. A
 * change to a slot builds a new list and swaps the pointer, so whoever still holds the old list
 * goes on with it unchanged.
 */
#include "halvorn/core/router/RouterMessage.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "halvorn/core/router/MessageRouter.h"

namespace halvorn {

RouterMessage::RouterMessage(MessageRouter* router, std::string_view name) : name(name) {
  // The router keeps a bare pointer, so a message has to stay where it was built, as a field does.
  router->messages_.push_back(this);
}

void RouterMessage::Unbind(const Tracked& target) {
  for (HandlerSlot* slot : slots_) slot->Unbind(target);
}

HandlerSlot::HandlerSlot(RouterMessage& message, std::string_view word, Binding binding,
                         const Kind* parameter, const Kind* result)
    : message(message), word(word), binding(binding), parameter(parameter), result(result) {
  message.slots_.push_back(this);
}

bool HandlerSlot::Fits(const Operation& operation) const {
  // A null kind means none and matches only null: an operation without a parameter fits only a
  // slot without one.
  auto isSame = [](const Kind* a, const Kind* b) { return a == b || (a && b && a->Is(*b)); };
  const std::size_t count = operation.parameters.size();
  return count < 2 && isSame(operation.result, result) &&
         isSame(count ? operation.parameters[0] : nullptr, parameter);
}

bool HandlerSlot::IsBound() const {
  return std::any_of(handlers_->begin(), handlers_->end(),
                     [](const Handler& it) { return it.IsAlive(); });
}

void HandlerSlot::Bind(Component& target, const Operation& operation) {
  Add({&target, &operation, {}});
}

void HandlerSlot::Add(Handler handler) {
  auto next = std::make_shared<Handlers>();
  // Adding takes the living handlers along and drops the dead ones. The other bindings start from
  // an empty list, so the new handler ends up alone.
  if (binding == kAdds)
    std::copy_if(handlers_->begin(), handlers_->end(), std::back_inserter(*next),
                 [](const Handler& it) { return it.IsAlive(); });
  else if (binding == kReplacesReluctantly && IsBound())
    Log::Warning(Text("The query ", message.name, " is answered by somebody else from now on"));
  next->push_back(std::move(handler));
  handlers_ = std::move(next);
}

void HandlerSlot::Remove(const AnyDelegate& callback) {
  auto next = std::make_shared<Handlers>(*handlers_);
  // Handlers that were bound as an operation stay; only plain callbacks are compared.
  std::erase_if(*next, [&](const Handler& it) { return !it.operation && it.callback == callback; });
  handlers_ = std::move(next);
}

void HandlerSlot::Unbind(const Tracked& target) {
  auto isTheirs = [&](const Handler& it) { return it.target.Id() == target.Id(); };
  // Without a handler of theirs the list stays as it is, and no copy is made.
  if (std::none_of(handlers_->begin(), handlers_->end(), isTheirs)) return;
  auto next = std::make_shared<Handlers>(*handlers_);
  std::erase_if(*next, isTheirs);
  handlers_ = std::move(next);
}

// Gives "Motor.OnEvent_Stop" for an object whose type is named Motor, and only the operation for a
// target that is no Object.
static std::string NameOf(Ref<Tracked> target, std::string_view operation) {
  const auto* object = dynamic_cast<Object*>(target.Get());
  return Text(object ? object->Type().name : "", object ? "." : "", operation);
}

std::string HandlerSlot::Describe() const {
  std::string text;
  for (const Handler& it : *handlers_)
    text += Text(text.empty() ? "" : ", ",
                 NameOf(it.target, it.operation ? it.operation->name : it.callback.Name()));
  return text;
}

void HandlerSlot::Failed(const Handler& it) const {
  Log::Exception(NameOf(it.target, it.operation ? it.operation->name : it.callback.Name()),
                 dynamic_cast<Object*>(it.target.Get()));
}

}  // namespace halvorn
