#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Changes scenes behind a dark screen.
class SceneLoader : public SingletonBehaviour<SceneLoader> {
 public:
  bool isLoading = false;       ///< from the order to load until the new scene is seen
  bool sceneActivated = false;  ///< the new scene lives; only its curtain is still down

  /// Lowers the curtain while a level is made ready.
  void LoadWithoutFirstElement() {}

  TYPE(SceneLoader, SingletonBehaviour<SceneLoader>)
};

}  // namespace halvorn
