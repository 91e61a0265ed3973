#pragma once

#include <memory>
#include <string_view>

#include "engine/base/Listeners.h"
#include "engine/base/Static.h"
#include "engine/scene/AsyncOperation.h"
#include "engine/scene/Scene.h"

namespace engine {

enum class LoadSceneMode { Single, Additive };  ///< Single closes the open scenes first

/// Loads and unloads the scenes below assets/scenes by name. What can't be loaded is logged, and
/// the open scenes stay as they are.
class SceneManager {
 public:
  /// Told after the Awake of all its objects.
  static inline Static<Listeners<Ref<Scene>, LoadSceneMode>> sceneLoaded;
  /// Told after its objects are gone; only the name is left.
  static inline Static<Listeners<Ref<Scene>>> sceneUnloaded;

  /// Whether there is such a file.
  static bool Exists(std::string_view name);

  /// At the beginning of the next frame.
  static void LoadScene(std::string_view name, LoadSceneMode mode = LoadSceneMode::Single);
  /// In the following frames. Progress stops at 0.9 until `allowSceneActivation` is true.
  static std::shared_ptr<AsyncOperation> LoadSceneAsync(std::string_view name,
                                                        LoadSceneMode mode = LoadSceneMode::Single);
  /// Before it returns; none when the scene is missing or broken.
  static Ref<Scene> LoadSceneNow(std::string_view name, LoadSceneMode mode = LoadSceneMode::Single);

  /// At the beginning of the next frame. Done at once for a scene that is no longer there.
  static std::shared_ptr<AsyncOperation> UnloadSceneAsync(Ref<Scene> scene);

  static Ref<Scene> GetActiveScene() { return &Scene::Active(); }
  static void SetActiveScene(Ref<Scene> scene) { Scene::SetActive(scene); }
  /// An open scene; none when it isn't.
  static Ref<Scene> GetSceneByName(std::string_view name);
  static void MoveGameObjectToScene(Ref<GameObject> root, Ref<Scene> scene) {
    Scene::Move(*root, *scene);
  }
};

}  // namespace engine
