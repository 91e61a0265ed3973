#pragma once

#include <string>

#include "halvorn/core/FrameworkBehaviour.h"

namespace halvorn {

/// Lets the player's body be heard.
class AnimationSoundRelay : public FrameworkBehaviour {
 public:
  std::string jumpSound = "Jump", landingSound = "Land";  ///< sound events

  void PostLandingSound() { PostSoundEvent(landingSound); }
  void PostSoundEvent(const std::string& name);
  void OnStart_Jump() { PostSoundEvent(jumpSound); }

 private:
  TYPE(AnimationSoundRelay, FrameworkBehaviour)
};

}  // namespace halvorn
