#pragma once

#include <string>

#include "halvorn/core/FrameworkBehaviour.h"

namespace halvorn {

/// Lets the player's body be heard.
class AnimationSoundRelay : public FrameworkBehaviour {
 public:
  std::string landingSound = "Land";  ///< a sound event

  void PostLandingSound() { PostSoundEvent(landingSound); }
  void PostSoundEvent(const std::string& name);

  TYPE(AnimationSoundRelay, FrameworkBehaviour)
};

}  // namespace halvorn
