#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/GameObject.h"

namespace engine {

/// A part of a game object.
class Component : public Object {
 public:
  static const TypeInfo& Info();
  const TypeInfo& Type() const override { return Info(); }

  // Set by the engine; they live as long as the component does.
  GameObject* gameObject = nullptr;
  Transform* transform = nullptr;

  const std::string& Name() const override { return gameObject->Name(); }
  void SetName(std::string name) override { gameObject->SetName(std::move(name)); }

  // The same lookups as on the game object.
  template <class T>
  Ref<T> GetComponent() const {
    return gameObject->GetComponent<T>();
  }
  template <class T>
  Ref<T> GetComponentInChildren(bool includeInactive = false) const {
    return gameObject->GetComponentInChildren<T>(includeInactive);
  }
  template <class T>
  Ref<T> GetComponentInParent(bool includeInactive = false) const {
    return gameObject->GetComponentInParent<T>(includeInactive);
  }
  template <class T>
  std::vector<Ref<T>> GetComponents() const {
    return gameObject->GetComponents<T>();
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(bool includeInactive = false) const {
    return gameObject->GetComponentsInChildren<T>(includeInactive);
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInParent(bool includeInactive = false) const {
    return gameObject->GetComponentsInParent<T>(includeInactive);
  }
  template <class... Argument>
  void SendMessage(std::string_view name, const Argument&... argument) const {
    gameObject->SendMessage(name, argument...);
  }

  /// Where it is described, such as "assets/props/bell.prefab: line 12"; empty if made in code.
  std::string Origin() const;

  /// Its configured fields were written from outside: read from data, copied or tuned by name.
  /// Whoever writes them calls this.
  virtual void OnFieldsChanged() {}

 protected:
  /// It is a fresh copy of `original`: take over what is no field but belongs to it.
  virtual void OnCopied(const Component& /*original*/) {}

 private:
  friend class Behaviour;
  friend class Messenger;
  friend class GameObject;
  friend struct Life;
  friend struct Copier;
  friend class ObjectReader;
  std::uint64_t messages_ = 0;  ///< of its class; see TypeInfo
  std::uint64_t serial_ = 0;    ///< order of creation
  std::uint32_t place_ = 0;     ///< in the list of all components
  int line_ = 0;                ///< of its file
  const std::string* file_ = nullptr;
  bool isBehaviour_ = false;
};

}  // namespace engine
