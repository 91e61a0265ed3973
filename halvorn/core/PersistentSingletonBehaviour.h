#pragma once

#include "engine/base/Application.h"
#include "halvorn/core/TypeRegistry.h"

namespace halvorn {

/// A manager that nobody has to place: it makes itself when it is first asked for, on an object
/// named after its class that survives scene changes.
template <class T>
class PersistentSingletonBehaviour : public TypeRegistry {
 public:
  /// None once the game is ending.
  static Ref<T> Instance() {
    if (!*instance_ && !IsShuttingDown() && Application::isPlaying) Create();
    return *instance_;
  }

 protected:
  void Awake() override {
    Displace(*instance_);
    instance_ = static_cast<T*>(this);
  }
  void OnDestroy() override {
    if (*instance_ == Ref<T>(static_cast<T*>(this))) instance_ = Ref<T>();
  }

 private:
  static void Create() {
    const auto object = GameObject::Create(std::string(T::Info().name));
    object->template AddComponent<T>();
    Object::DontDestroyOnLoad(object);
  }

  static inline Static<Ref<T>> instance_;
};

}  // namespace halvorn
