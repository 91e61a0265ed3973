#pragma once

#include <vector>

#include "halvorn/core/FrameworkBehaviour.h"

namespace engine {
class AudioClip;
}

namespace halvorn {

/// Sounds of which one is played at a time, at a pitch between x and y.
struct ClipSlot {
  std::vector<Ref<AudioClip>> clips;
  Vector2 pitch{1, 1.5f};
};

/// Lets the player's hands and clothes be heard, from the AudioSource on its object.
class ClipSoundRelay : public FrameworkBehaviour {
 public:
  ClipSlot grab, climb, letGo;  ///< of ledges
  ClipSlot takeUp, putAway;     ///< of what he holds
  ClipSlot thrown;              ///< a push that his legs can do nothing against
  ClipSlot fall;                ///< a hard landing; machines hear it, too
  float hardImpact = 0.2f;      ///< from which a landing is hard

 private:
  void Play(const ClipSlot& slot);

  // What the hub tells.
  void OnStart_LedgeClimb() { Play(grab); }
  void OnEvent_ClimbUp() { Play(climb); }
  void OnStop_LedgeClimb() { Play(letGo); }
  void OnStart_SelectSlot();
  void OnStart_OutOfControl() { Play(thrown); }
  void OnEvent_FallImpact(float impact);

  TYPE(ClipSoundRelay, FrameworkBehaviour)
};

}  // namespace halvorn
