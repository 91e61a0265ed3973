#pragma once

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// Areas that write what they do to the log.
struct DebugSwitches {
  bool logPlayer = false;  ///< weapons, pausing, footsteps
};

/// What holds for the whole game; `assets/settings/GameSettings.asset`.
class GameSettings : public SingletonAsset<GameSettings> {
 public:
  bool poolingDisabled = false;  ///< every object is made anew and destroyed after use
  DebugSwitches debugSwitches;

  static const DebugSwitches& Debug() { return Instance()->debugSwitches; }

  TYPE(GameSettings, SingletonAsset<GameSettings>)
};

}  // namespace halvorn
