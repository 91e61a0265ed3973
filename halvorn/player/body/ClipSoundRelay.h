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
  ClipSlot draw, release;       ///< the same, to aim with it
  ClipSlot leap;                ///< from the air
  ClipSlot thrown, recovered;   ///< by a push that his legs can do nothing against
  ClipSlot shaken;              ///< with all around him
  ClipSlot halted;              ///< whatever moved him has ended; often, and mostly unseen
  ClipSlot fall, death;         ///< a hard landing, and the last one; machines hear both
  float hardImpact = 0.2f;      ///< from which a landing is hard

 private:
  void Play(const ClipSlot& slot);
  void PlayLoudly(const ClipSlot& slot);

  // What the hub tells.
  void OnStart_LedgeClimb() { Play(grab); }
  void OnEvent_ClimbUp() { Play(climb); }
  void OnStop_LedgeClimb();
  void OnStart_SelectSlot();
  void OnStart_Aim() { Play(draw); }
  void OnStop_Aim() { Play(release); }
  void OnStart_AirJump() { Play(leap); }
  void OnStart_OutOfControl() { Play(thrown); }
  void OnStop_OutOfControl() { Play(recovered); }
  void OnStart_CameraShake() { Play(shaken); }
  void OnEvent_Stop() { Play(halted); }
  void OnEvent_FallImpact(float impact);
  void OnStart_Dead() { PlayLoudly(death); }

  TYPE(ClipSoundRelay, FrameworkBehaviour)
};

}  // namespace halvorn
