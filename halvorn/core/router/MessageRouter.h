#pragma once

#include <unordered_map>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/core/router/RouterMessage.h"

namespace halvorn {

/// Connects the components of one object, or of a whole tree, by name. A subclass lists its
/// messages; a component that registers is called for each message that it has an operation for:
///
///   class PlayerEventHub : public MessageRouter {
///    public:
///     RouterEvent<float> FallImpact{this, "FallImpact"};
///   };
///
///   void CameraRig::OnEvent_FallImpact(float speed) { ... }
///   DESCRIBE(CameraRig, CALLS(OnEvent_FallImpact))
///
/// Words.h has the beginnings of the names. Types must match exactly. Components register when they
/// are enabled and unregister when they are disabled.
class MessageRouter : public Behaviour {
 public:
  void Register(Ref<Component> component);
  void Unregister(Ref<Component> component);

  const std::vector<RouterMessage*>& Messages() const { return messages_; }
  /// Who handles what, for people; one line a message that has handlers.
  std::string Describe() const;

 protected:
  /// From here on components are bound at once; those that registered before are now.
  void Awake() override;

 private:
  friend class RouterMessage;

  void BindHandlers(Component& component);
  bool CheckHandlerSignature(const Component& component, const Operation& operation,
                             const HandlerSlot& slot) const;

  std::vector<RouterMessage*> messages_;                 ///< its own fields
  std::unordered_map<std::string, HandlerSlot*> slots_;  ///< by the name of their operations
  std::vector<Ref<Component>> pending_;
  bool initialised_ = false;

  TYPE(MessageRouter, Behaviour)
};

}  // namespace halvorn
