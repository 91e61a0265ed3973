#pragma once

#include <string>
#include <vector>

#include "engine/scene/GameObject.h"

namespace engine {

/// A set of root objects that come and go together.
class Scene : public Tracked {
 public:
  explicit Scene(std::string name) : name(std::move(name)) {}
  ~Scene() override;

  const std::string name;
  bool isLoaded = false;  ///< all its objects are there and have had their Awake
  const std::vector<Transform*>& Roots() const { return roots_; }

  /// Destroys its objects at once.
  void Clear();

  // The scenes that are open. SceneManager loads and unloads them.
  static Scene& Open(std::string name);
  static void Close(Ref<Scene> scene);
  static void CloseAll();
  static const std::vector<Scene*>& All();
  static Scene& Active();  ///< receives new root objects
  static void SetActive(Ref<Scene> scene);
  static Scene& Surviving();  ///< holds what is never unloaded; not in All()

  /// Root objects only.
  static void Move(GameObject& root, Scene& scene);

 private:
  friend class Transform;
  friend struct Life;
  std::vector<Transform*> roots_;
};

}  // namespace engine
