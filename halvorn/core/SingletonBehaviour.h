#pragma once

#include "halvorn/core/TypeRegistry.h"

namespace halvorn {

/// A manager that stands in a scene, or is added to an object, and is found by its class:
///
///   class PauseController : public SingletonBehaviour<PauseController> { ... };
///   if (auto pause = PauseController::Instance()) pause->Apply();
///
/// The one that woke last counts. Subclasses with an Awake or OnDestroy of their own call these.
template <class T>
class SingletonBehaviour : public TypeRegistry {
 public:
  /// None while there is no such manager.
  static Ref<T> Instance() { return *instance_; }

 protected:
  void Awake() override {
    TakeOver();
    Register(*this);
  }
  void OnDestroy() override {
    if (*instance_ == Ref<T>(static_cast<T*>(this))) instance_ = Ref<T>();
    Unregister(*this);
  }
  void TakeOver() {
    Displace(*instance_);
    instance_ = static_cast<T*>(this);
  }

 private:
  static inline Static<Ref<T>> instance_;
};

}  // namespace halvorn
