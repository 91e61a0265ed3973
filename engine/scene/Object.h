#pragma once

#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/base/Tracked.h"
#include "engine/base/TypeInfo.h"
#include "engine/base/Vector.h"

namespace engine {

class Component;
class GameObject;
class Transform;

/// Base of game objects, components and assets.
class Object : public Tracked {
 public:
  static const TypeInfo& Info();
  virtual const TypeInfo& Type() const { return Info(); }

  /// A component goes by the name of its game object.
  virtual const std::string& Name() const;
  virtual void SetName(std::string /*name*/) {}

  /// Destroys an object, or a single component, at the end of the frame or `delay` seconds of game
  /// time later. Until then it works and tests alive. Harmless for none and when repeated.
  static void Destroy(Ref<Object> target, float delay = 0);
  /// Destroys at once. Only for callers that can't wait for the end of the frame.
  static void DestroyImmediate(Ref<Object> target);

  /// Keeps a root object when scenes are replaced.
  static void DontDestroyOnLoad(Ref<Object> target);

  /// Copies a prefab, a live object, a component of either (with its whole object) or an asset.
  /// References inside the copied tree point into the copy. Awake and OnEnable run before it
  /// returns if the copy is active. Gives none for none.
  template <class T>
  static Ref<T> Instantiate(Ref<T> original, Ref<Transform> parent = {},
                            bool keepWorldPose = false) {
    return Cast<T>(Copy(Ref<Object>(original), parent, keepWorldPose, nullptr, nullptr));
  }
  template <class T>
  static Ref<T> Instantiate(Ref<T> original, Vector3 position, Quaternion rotation,
                            Ref<Transform> parent = {}) {
    return Cast<T>(Copy(Ref<Object>(original), parent, false, &position, &rotation));
  }

  /// Every living T in the scenes, in order of creation.
  template <class T>
  static std::vector<Ref<T>> FindObjectsOfType(bool includeInactive = false) {
    std::vector<Ref<T>> found;
    for (Component* component : AllComponents(IsA<T>, includeInactive))
      found.push_back(dynamic_cast<T*>(component));
    return found;
  }
  template <class T>
  static Ref<T> FindObjectOfType(bool includeInactive = false) {
    const std::vector<Component*> found = AllComponents(IsA<T>, includeInactive);
    return found.empty() ? nullptr : dynamic_cast<T*>(found.front());
  }
  /// Of all there are, prefabs' included.
  static std::size_t ComponentCount();

 private:
  friend struct Life;

  template <class T>
  static Ref<T> Cast(Object* copy) {
    return dynamic_cast<T*>(copy);
  }
  static Object* Copy(Ref<Object> original, Ref<Transform> parent, bool keepWorldPose,
                      const Vector3* position, const Quaternion* rotation);
  template <class T>
  static bool IsA(Component* component) {
    return dynamic_cast<T*>(component);
  }
  /// Asks once for each class.
  static std::vector<Component*> AllComponents(bool (*isMeant)(Component*), bool includeInactive);
};

/// Data without a place in a scene: materials, meshes, settings, sounds. Derive, add TYPE and
/// DESCRIBE, and it can be written as a text file and loaded with Resources::Load. Made with `new`;
/// it lives until it is destroyed or the game ends.
class Asset : public Object {
 public:
  Asset();
  ~Asset() override;
  Asset(const Asset&) = delete;
  static const TypeInfo& Info();
  const TypeInfo& Type() const override { return Info(); }

  const std::string& Name() const override { return name_; }
  void SetName(std::string name) override { name_ = std::move(name); }

  /// Where it came from, below assets/ and without extension; empty when made in code.
  const std::string& Path() const { return path_; }
  void SetPath(std::string path) { path_ = std::move(path); }

  /// Its fields have just been read or copied.
  virtual void OnLoaded() {}

 private:
  friend struct Life;
  std::string name_, path_;
  std::uint32_t place_ = 0;  ///< in the list of all assets
};

}  // namespace engine
