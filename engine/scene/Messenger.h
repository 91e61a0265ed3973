#pragma once

#include <utility>

#include "engine/base/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Messages.h"

namespace engine {

/// For the engine's own systems: sends a message to components that override it, one guard a call.
///
///   Messenger::Send<&Messenger::OnTriggerEnter>(object, MessageIndex::OnTriggerEnter, other);
class Messenger : public Behaviour {
 public:
  // The protected messages, by name, for Send.
#define ENGINE_MESSAGE(name) using Behaviour::name;
  ENGINE_MESSAGES(ENGINE_MESSAGE)
#undef ENGINE_MESSAGE

  /// Whose message is running; the log names it where nobody else is named. Null in between.
  static inline const Component* running = nullptr;

  static bool Wants(const Component& component, MessageIndex message) {
    return component.messages_ & Bit(message);
  }

  /// To one component, if it overrides the message.
  template <auto Message, class... Arguments>
  static void SendTo(Component& component, MessageIndex index, Arguments&&... arguments) {
    if (!Wants(component, index)) return;
    const Component* const outer = std::exchange(running, &component);
    try {
      (static_cast<Behaviour&>(component).*Message)(std::forward<Arguments>(arguments)...);
    } catch (...) {
      Failed(component, index);
    }
    running = outer;
  }

  /// To every component of an active object, disabled ones included.
  template <auto Message, class... Arguments>
  static void Send(GameObject& object, MessageIndex index, Arguments&&... arguments) {
    for (std::size_t i = 0; i < object.Components().size() && object.activeInHierarchy(); ++i)
      SendTo<Message>(*object.Components()[i], index, std::forward<Arguments>(arguments)...);
  }

  /// Logs the exception being handled as that of a message.
  static void Failed(const Component& component, MessageIndex message);
};

}  // namespace engine
