#pragma once

#include <string>
#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"

namespace engine {
class Collider;
}

namespace halvorn {

/// Hides a gunner. It comes up while there is somebody to shoot at, fires for a while, and is gone
/// again.
class PopUpHousing : public StunPart, public GunnerController {
 public:
  Ref<GameObject> housing;        ///< grows and shrinks
  Ref<Collider> housingCollider;  ///< can be hit while it is out
  Ref<GameObject> aimPart;        ///< turns to the target; may be none
  float aimSpeed = 1;             ///< per second

  // Seconds.
  float showDelay = 0;       ///< from the moment that it has somebody until it comes up
  float activateDelay = 0;   ///< from there until it may fire
  float activeDuration = 3;  ///< that it may
  float rearmDelay = 0;      ///< until it shrinks
  float scaleDuration = 1;

  std::string showSound, hideSound;

  bool IsBusy() const override { return state_ != State::Active; }
  bool IsShown() const { return state_ == State::Shown || state_ == State::Active; }

  void FallStill() override { Scale(); }

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;
  void FixedUpdate() override;

 private:
  enum class State { Hidden, Waiting, Shown, Active, Leaving };

  void Enter(State state, float seconds);
  void Scale();
  void Aim() const;

  State state_{};
  float nextAt_ = 0;  ///< game time at which the next state may come
  float size_ = 0;    ///< 0 to 1, before easing
  std::vector<Ref<Transform>> parts_;
  Ref<TargetTracker> tracker_;

  TYPE(PopUpHousing, StunPart)
};

}  // namespace halvorn
