#pragma once

#include <string>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// What this build of the game shows around the play; `assets/settings/FrontEndSettings.asset`.
class FrontEndSettings : public SingletonAsset<FrontEndSettings> {
 public:
  bool showPlayerName = false;      ///< on the HUD
  bool menuButtonBDefault = false;  ///< the second extra button of the main menu
  bool hudRootDefault = true;       ///< the developers' panels of the HUD
  std::string infoText;             ///< what players' reports call this build

  TYPE(FrontEndSettings, SingletonAsset<FrontEndSettings>)
};

}  // namespace halvorn
