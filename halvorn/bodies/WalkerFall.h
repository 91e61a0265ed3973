#pragma once

#include "halvorn/animation/kit/MotionKit.h"
#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

class PoseKeeper;
class WalkerBodyComponent;

/// Lets a body that walks fall limp when it loses its balance or is stunned, and get up when it has
/// come to rest. Needs a WalkerBodyComponent and a PoseKeeper beside it.
class WalkerFall : public MotionKitBehaviour, public IStunListener {
 public:
  WalkerFall();

  float limpTime = 1.2f;   ///< seconds at least
  float restSpeed = 0.3f;  ///< metres per second; slower than that it lies still
  float riseTime = 1.2f;   ///< seconds

  bool IsLimp() const { return state_ == State::Limp; }
  bool IsUp() const { return state_ == State::Up; }
  void GoLimp();
  void GetUp();
  void KitUpdate(float dt) override;

  void OnStunStarted() override;
  void OnStunEnded() override { stunned_ = false; }

 protected:
  void Start() override;

 private:
  bool IsUpright() const;
  bool IsSlow() const;
  bool Sits() const;
  void StandFirm();
  void HoldClips(bool held);

  Ref<WalkerBodyComponent> walker_;
  Ref<PoseKeeper> keeper_;
  Ref<Rigidbody> body_;
  enum class State { Up, Limp, Rising };
  State state_ = State::Up;
  bool stunned_ = false;
  int constraints_ = 0;  ///< of the body while it stands
  float since_ = 0;      ///< seconds

  TYPE(WalkerFall, MotionKitBehaviour)
};

}  // namespace halvorn
