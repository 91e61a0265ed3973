#pragma once

#include "engine/scene/Object.h"

namespace engine {

/// What the launcher needs to know of a game: assets/settings/Start.asset.
class StartSettings : public Asset {
 public:
  std::string title = "Game";   ///< of the window
  std::string icon;             ///< a texture, also of the window
  std::string scene;            ///< the first one
  std::string folder = "game";  ///< for saves, below the user's own data folder

  TYPE(StartSettings, Asset)
};

}  // namespace engine
