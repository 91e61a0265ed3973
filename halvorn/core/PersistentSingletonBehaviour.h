#pragma once

#include "engine/base/Application.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// A manager that nobody has to place: it makes itself when it is first asked for, on an object
/// named after its class that survives scene changes. It isn't listed in the registry.
template <class T>
class PersistentSingletonBehaviour : public SingletonBehaviour<T> {
  using Base = SingletonBehaviour<T>;

 public:
  /// None once the game is ending.
  static Ref<T> Instance() {
    if (!Base::Instance() && !Base::IsShuttingDown() && Application::isPlaying) Create();
    return Base::Instance();
  }

 protected:
  void Awake() override { Base::TakeOver(); }

 private:
  static void Create() {
    const auto object = GameObject::Create(std::string(T::Info().name));
    object->template AddComponent<T>();
    Object::DontDestroyOnLoad(object);
  }
};

}  // namespace halvorn
