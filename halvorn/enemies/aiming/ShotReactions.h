#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animation;
class AnimationClip;
}  // namespace engine

namespace halvorn {

class EnemyGunner;

/// Beside a weapon: does something with each of its shots.
class ShotReaction : public Behaviour {
 protected:
  void Awake() override;
  virtual void OnShot() {}

 private:
  void Shot() { OnShot(); }

  TYPE(ShotReaction, Behaviour)
};

/// Holds the gunner's aim for a moment after a shot, or throws it back.
class GunnerKick : public ShotReaction {
 public:
  float kickTime = 0.3f;       ///< seconds
  bool reverseOnShot = false;  ///< turns away from its target meanwhile

 protected:
  void Awake() override;
  void Update() override;
  void OnShot() override;

 private:
  Ref<EnemyGunner> gunner_;
  float restValue_ = 0;    ///< how fast it turns by itself
  float restoreTime_ = 0;  ///< game time; 0 when nothing is to restore

  TYPE(GunnerKick, ShotReaction)
};

/// Plays a clip anew.
class ShotAnimation : public ShotReaction {
 public:
  Ref<Animation> animation;
  Ref<AnimationClip> clip;

 protected:
  void OnShot() override;

  TYPE(ShotAnimation, ShotReaction)
};

/// The same for a gunner with several muzzles: that of the one which has fired.
class MuzzleShotAnimation : public ShotReaction {
 public:
  std::vector<Ref<Animation>> animations;  ///< one for each muzzle
  std::vector<Ref<AnimationClip>> clips;   ///< the same

 protected:
  void OnShot() override;

  TYPE(MuzzleShotAnimation, ShotReaction)
};

}  // namespace halvorn
