#pragma once

#include <string>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The level that is being played.
class LevelManager : public SingletonBehaviour<LevelManager> {
 public:
  bool holdPlayerDuringBuild = false;  ///< the player waits at the start until the level stands
  std::string musicEvent;              ///< of this level; empty for the usual one

  std::string ambienceEvent = "Room_Tone";  ///< what the place itself sounds like

 protected:
  void Start() override;

  TYPE(LevelManager, SingletonBehaviour<LevelManager>)
};

}  // namespace halvorn
