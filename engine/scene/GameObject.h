#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/QuickCast.h"
#include "engine/scene/Object.h"

namespace engine {

class Scene;

enum class ReceiverNeed { Optional, Required };

/// A thing in a scene: a name, a place and the components that make it what it is.
class GameObject final : public Object {
 public:
  static const TypeInfo& Info();
  const TypeInfo& Type() const override { return Info(); }

  /// A new, empty, active object in the active scene, or below `parent`.
  static Ref<GameObject> Create(std::string name = "GameObject", Ref<Transform> parent = {});

  /// The root of a prefab: outside any scene, without messages; to be copied with Instantiate.
  static Ref<GameObject> CreatePrefab(std::string name);

  const std::string& Name() const override { return name_; }
  void SetName(std::string name) override { name_ = std::move(name); }

  std::string tag = "Untagged";
  int layer = 0;  ///< 0 to 31; see Layers.h
  bool isStatic = false;
  Transform* transform = nullptr;  // set by the engine

  bool activeSelf() const { return activeSelf_; }
  bool activeInHierarchy() const { return activeInHierarchy_; }
  /// Messages that follow from it run before it returns.
  void SetActive(bool active);

  /// The scene it belongs to; none for prefabs.
  Ref<Scene> GetScene() const;
  /// Part of a prefab: outside any scene, without messages.
  bool IsPrefab() const { return isPrefab_; }

  template <class T>
  Ref<T> AddComponent() {
    static_assert(std::is_same_v<typename T::Self, T>, "its class has to end with TYPE");
    static_assert(!std::is_abstract_v<T>);
    return static_cast<T*>(AddComponent(T::Info()).Get());
  }
  /// By class; throws when the class is abstract or no component.
  Ref<Component> AddComponent(const TypeInfo& type);

  // T may be a class, a base of it or an interface. Own object first, then depth first by child
  // index, components in order of addition. Inactive objects are left out unless asked for; the
  // object itself always counts.
  template <class T>
  Ref<T> GetComponent() const {
    return static_cast<T*>(First(&Match<T>, kSelf, true));
  }
  template <class T>
  Ref<T> GetComponentInChildren(bool includeInactive = false) const {
    return static_cast<T*>(First(&Match<T>, kChildren, includeInactive));
  }
  template <class T>
  Ref<T> GetComponentInParent(bool includeInactive = false) const {
    return static_cast<T*>(First(&Match<T>, kParents, includeInactive));
  }
  template <class T>
  std::vector<Ref<T>> GetComponents() const {
    return Every<T>(kSelf, true);
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(bool includeInactive = false) const {
    return Every<T>(kChildren, includeInactive);
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInParent(bool includeInactive = false) const {
    return Every<T>(kParents, includeInactive);
  }
  const std::vector<Component*>& Components() const { return components_; }
  /// Bits of all engine messages that its components override, or did before they were removed.
  std::uint64_t Messages() const { return messages_; }

  /// Calls the operation of that name on each of its components that has one with such an argument
  /// (or with none). Disabled components are reached, inactive objects are not.
  void SendMessage(std::string_view name, ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, nullptr, nullptr, kSelf, need);
  }
  template <class T>
  void SendMessage(std::string_view name, const T& argument,
                   ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, &typeid(T), &argument, kSelf, need);
  }
  /// The same on itself and its parents.
  void SendMessageUpwards(std::string_view name, ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, nullptr, nullptr, kParents, need);
  }
  template <class T>
  void SendMessageUpwards(std::string_view name, const T& argument,
                          ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, &typeid(T), &argument, kParents, need);
  }
  /// The same on itself and all below it.
  void BroadcastMessage(std::string_view name, ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, nullptr, nullptr, kChildren, need);
  }
  template <class T>
  void BroadcastMessage(std::string_view name, const T& argument,
                        ReceiverNeed need = ReceiverNeed::Optional) {
    Send(name, &typeid(T), &argument, kChildren, need);
  }

  /// The first active object of that name, searched by order of creation.
  static Ref<GameObject> Find(std::string_view name);

 private:
  friend class Object;
  friend class Transform;
  friend class Scene;
  friend struct Life;
  friend struct Copier;

  GameObject() = default;

  enum Reach { kSelf, kChildren, kParents };
  using Matcher = void* (*)(Component&);

  template <class T>
  static void* Match(Component& component) {
    return QuickCast<T>(component);
  }
  template <class T>
  std::vector<Ref<T>> Every(Reach reach, bool includeInactive) const {
    std::vector<void*> matches;
    Collect(&Match<T>, reach, includeInactive, false, matches);
    std::vector<Ref<T>> found;
    found.reserve(matches.size());
    for (void* match : matches) found.push_back(static_cast<T*>(match));
    return found;
  }
  void* First(Matcher match, Reach reach, bool includeInactive) const;
  void Collect(Matcher match, Reach reach, bool includeInactive, bool onlyFirst,
               std::vector<void*>& found) const;
  void Send(std::string_view name, const std::type_info* type, const void* argument, Reach reach,
            ReceiverNeed need);
  void CollectAbove(Matcher match, bool onlyFirst, std::vector<void*>& found) const;
  Component* Add(Component* component);
  void ReplaceTransform(Transform& next);
  static GameObject* Make(std::string name, bool isPrefab);

  std::string name_;
  std::vector<Component*> components_;
  std::uint64_t messages_ = 0;
  Scene* scene_ = nullptr;  ///< of the root; see GetScene
  bool activeSelf_ = true;
  bool activeInHierarchy_ = false;
  bool isPrefab_ = false;
  bool dying_ = false;
};

}  // namespace engine
