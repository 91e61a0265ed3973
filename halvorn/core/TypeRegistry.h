#pragma once

#include <atomic>
#include <map>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/core/events/GameEventChannel.h"

namespace halvorn {

/// Base of all managers that exist once. Knows the living ones, and whether the game is ending.
class TypeRegistry : public Behaviour {
 public:
  /// True from the moment the game quits: no channel is raised any more and no manager creates
  /// itself.
  static bool IsShuttingDown() { return isShuttingDown_.load(std::memory_order_relaxed); }
  static void MarkShuttingDown() { isShuttingDown_ = true; }
  static void ResetShutdown() { isShuttingDown_ = false; }

  /// The scene singletons, each under its own class.
  static const std::map<const TypeInfo*, Ref<TypeRegistry>>& Instances() { return *instances_; }

  /// Raised with every scene singleton that wakes.
  static inline GameEventChannel<Ref<TypeRegistry>> Registered;

 protected:
  static void Register(TypeRegistry& instance);
  static void Unregister(TypeRegistry& instance);

  /// Reports and destroys the instance that this one takes the place of, if it is still in use.
  void Displace(Ref<TypeRegistry> existing) const;

 private:
  static inline std::atomic<bool> isShuttingDown_ = false;
  static inline Static<std::map<const TypeInfo*, Ref<TypeRegistry>>> instances_;
};

}  // namespace halvorn
