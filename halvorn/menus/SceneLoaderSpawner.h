#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class SceneLoader;

/// Sees to it that scenes can be changed behind a curtain, and changes to one of them: for buttons
/// that lead somewhere else.
class SceneLoaderSpawner : public Behaviour {
 public:
  Ref<SceneLoader> loaderPrefab;
  std::string sceneName;

  Ref<SceneLoader> SpawnLoader();
  void LoadTargetScene();

 protected:
  void Awake() override;

 private:
  TYPE(SceneLoaderSpawner, Behaviour)
};

}  // namespace halvorn
