#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class AnimationSoundRelay;
class FirstPersonCameraRig;
class FirstPersonInputHandler;
class FirstPersonMotor;
class PlayerEventHub;
class StunnableBody;

/// The player as the rest of the game knows it: one at a time, in front of the rig that moves it.
class PlayerCharacter : public SingletonBehaviour<PlayerCharacter> {
 public:
  bool runMode = true;         ///< in a level, or at the base between runs
  double jumpGraceTime = 0.5;  ///< seconds after leaving the ground in which a jump still starts
  bool outOfPlay = false;      ///< taken out of the level

  // The parts of the rig, found when it wakes.
  Ref<PlayerEventHub> hub;
  Ref<FirstPersonMotor> motor;
  Ref<FirstPersonCameraRig> cameraRig;
  Ref<FirstPersonInputHandler> inputHandler;
  Ref<AnimationSoundRelay> soundRelay;
  Ref<StunnableBody> body;  ///< the player among the actors

  /// Whether it has lived through a frame.
  bool HasStarted() const { return started_; }

 protected:
  void Awake() override;
  void Update() override;

 private:
  // What is typed there shall not move the player.
  void OnConsoleOpened();
  void OnConsoleClosed();

  bool started_ = false;

  TYPE(PlayerCharacter, SingletonBehaviour<PlayerCharacter>)
};

}  // namespace halvorn
