/*
 * Reads events wired in scenes and prefabs, and makes their calls when the event is invoked.
 * Reading turns each entry into a Call: the object or component that has the operation, the
 * operation's name, and perhaps a constant kept as number, text or object. Invoke looks the
 * operation up by name again, turns the constant back into the parameter's kind and calls it;
 * listeners added in code come last. ReadConstant and SetConstant have to agree on which field
 * holds which kind.
 */
#include "engine/scene/WiredEvent.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Suggestion.h"

namespace engine {

RECORD(WiredEvent::Call, target, operation, hasConstant, number, text, object)
RECORD(WiredEvent, calls)

namespace {

using Value = std::unique_ptr<void, void (*)(void*)>;

const Operation* FindOperation(const Object& target, std::string_view name, bool takesValue) {
  const auto& operations = target.Type().operations;
  // From the back, so the later of two entries with the same name wins. `takesValue` counts as 0
  // or 1, so an operation with more parameters is never found.
  for (auto it = operations.rbegin(); it != operations.rend(); ++it)
    if (it->name == name && it->parameters.size() == takesValue) return &*it;
  return nullptr;
}

/// The object itself or its first component that has the operation.
Object* FindReceiver(Object& target, std::string_view operation, bool takesValue) {
  // The object itself comes before its components, which are tried in their order.
  if (FindOperation(target, operation, takesValue)) return &target;
  if (const auto* object = dynamic_cast<GameObject*>(&target))
    for (Component* component : object->Components())
      if (FindOperation(*component, operation, takesValue)) return component;
  return nullptr;
}

/// Of the object and its components, as far as they can be wired that way.
std::vector<std::string> OperationsOf(const Object& target, bool takesValue) {
  std::vector<std::string> names;
  for (const Operation& operation : target.Type().operations)
    if (operation.parameters.size() == takesValue) names.emplace_back(operation.name);
  if (const auto* object = dynamic_cast<const GameObject*>(&target))
    for (const Component* component : object->Components())
      std::ranges::copy(OperationsOf(*component, takesValue), std::back_inserter(names));
  return names;
}

void ReadConstant(JsonReader& reader, const Json& from, const Kind& kind, WiredEvent::Call& call) {
  call.hasConstant = true;
  if (kind.shape == Kind::kReference) {
    // Value hands what was made to `destroy`, even when Read throws.
    const Value value(kind.make(), kind.destroy);
    reader.Read(from, kind, value.get());
    call.object = dynamic_cast<Object*>(Slots::Find(kind.getReference(value.get())));
  } else if (kind.shape == Kind::kNumber) {
    reader.Read(from, call.number);
  } else if (kind.shape == Kind::kText) {
    reader.Read(from, call.text);
  } else if (kind.getInteger || kind.shape == Kind::kBool) {
    // Integers and bools go through their kind's own reader and end up in `number`; true becomes
    // 1.
    const Value value(kind.make(), kind.destroy);
    reader.Read(from, kind, value.get());
    call.number = kind.getInteger ? static_cast<double>(kind.getInteger(value.get()))
                                  : *static_cast<bool*>(value.get());
  } else {
    throw JsonError(from, Text(call.operation, " takes no value that can be wired"));
  }
}

void ReadCall(JsonReader& reader, const Json& from, WiredEvent::Call& call) {
  const std::size_t size = from.items.size();
  if (from.shape != Json::kList || size < 2 || size > 3)
    throw JsonError(from, "A call looks like [\"#object\", \"Operation\"], perhaps with a value");
  Ref<Object> named;
  reader.Read(from.items[0], named);
  reader.Read(from.items[1], call.operation);
  if (!named) throw JsonError(from, "A call needs an object");
  // The third item decides which operation is meant: with it one that takes a value, without it
  // one that takes none, even if both have the same name.
  call.target = FindReceiver(*named, call.operation, size == 3);
  if (!call.target)
    throw JsonError(from, Text(from.items[0].Describe(), " has no operation \"", call.operation,
                               size == 3 ? "\" that takes a value" : "\" that takes no value",
                               Suggestion(call.operation, OperationsOf(*named, size == 3))));
  // Done when the GameObject itself receives the call, not when one of its components does.
  if (const auto* switched = dynamic_cast<const GameObject*>(call.target.Get()))
    for (const Ref<Transform>& part : switched->GetComponentsInChildren<Transform>(true))
      part->gameObject->isStatic = false;  // or it would be merged with what stays
  if (size == 3)
    ReadConstant(reader, from.items[2],
                 *FindOperation(*call.target, call.operation, true)->parameters[0], call);
}

void ReadWired(JsonReader& reader, const Json& from, WiredEvent& event) {
  if (from.shape != Json::kList)
    throw JsonError(from, "An event looks like [[\"#object\", \"Operation\"], ...]");
  reader.Read(from, event.calls);
}

/// Wiring belongs to scenes and prefabs; it is never saved.
template <class T>
Json WriteNothing(const T&) {
  return {};
}

AT_START(SpellAs<WiredEvent::Call, &ReadCall, &WriteNothing<WiredEvent::Call>>());
AT_START(SpellAs<WiredEvent, &ReadWired, &WriteNothing<WiredEvent>>());

// The way back from ReadConstant. `value` has to be a live object of this kind; what is no
// reference, number, text or bool is taken for an integer.
void SetConstant(const Kind& kind, void* value, const WiredEvent::Call& call) {
  if (kind.shape == Kind::kReference)
    kind.setReference(value, call.object.Get());
  else if (kind.shape == Kind::kNumber)
    kind.setNumber(value, call.number);
  else if (kind.shape == Kind::kText)
    *static_cast<std::string*>(value) = call.text;
  else if (kind.shape == Kind::kBool)
    *static_cast<bool*>(value) = call.number != 0;
  else
    kind.setInteger(value, static_cast<std::int64_t>(call.number));
}

void Make(const WiredEvent::Call& call) {
  // `hasConstant` picks the same number of parameters as when the call was read.
  const Operation* operation = FindOperation(*call.target, call.operation, call.hasConstant);
  if (!operation) throw std::runtime_error("There is no such operation");
  if (!call.hasConstant) return operation->invoke(*call.target, nullptr, nullptr);
  const Kind& kind = *operation->parameters[0];
  const Value value(kind.make(), kind.destroy);
  SetConstant(kind, value.get(), call);
  // The operation gets pointers to its arguments; `value` owns this one until the call is over.
  void* arguments[] = {value.get()};
  operation->invoke(*call.target, arguments, nullptr);
}

}  // namespace

// Takes over the wiring alone: listeners added to this event stay, and those of the other aren't
// copied.
WiredEvent& WiredEvent::operator=(const WiredEvent& other) {
  calls = other.calls;
  return *this;
}

void WiredEvent::Invoke() {
  const std::vector<Call> all = calls;  // a call may destroy the owner of this event
  // Copied for the same reason; from here on no member is touched.
  const Listeners<> listeners = listeners_;
  for (const Call& call : all) {
    // Its object has been destroyed, perhaps by an earlier call of this loop.
    if (!call.target) continue;
    try {
      Make(call);
    } catch (...) {
      // A call that throws is logged with its constant, and the next ones are still made. The
      // target is tested again because the call may have destroyed it before it threw.
      const std::string value = call.text.empty() ? Text(call.number) : call.text;
      Log::Exception(Text(call.target ? call.target->Type().name : "", ".", call.operation,
                          call.hasConstant ? Text(' ', value) : ""),
                     call.target.Get());
    }
  }
  listeners();
}

}  // namespace engine
