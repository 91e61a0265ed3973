#pragma once

#include <string_view>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

struct GameOptions;
class PlatformSettings;
class StartupAsset;

/// Starts the game: stands in the first scene, survives all others, and carries the managers that
/// are always there. A second one does nothing.
class GameBootstrap : public SingletonBehaviour<GameBootstrap> {
 public:
  std::vector<Ref<GameObject>> startupPrefabs;  ///< instantiated below it, after the managers
  Ref<PlatformSettings> platformSettings;
  std::vector<Ref<StartupAsset>> startupAssets;  ///< initialised before the managers

  Ref<Transform> runtimeRoot;  ///< for what is made during play and belongs to no scene

  /// Started with `./play -- developer`.
  static inline Static<bool> LaunchFlag;
  /// True from the moment the game ends; there is no need to tidy up any more.
  static inline Static<bool> IsQuitting;

 protected:
  void Awake() override;
  void Start() override;
  void OnApplicationQuit() override;

 private:
  void OnLanguageChanged();
  void OnOptionsLoaded(const GameOptions* options);

  TYPE(GameBootstrap, SingletonBehaviour<GameBootstrap>)
};

}  // namespace halvorn
