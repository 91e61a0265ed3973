#pragma once

#include <string>
#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/ParticleEmissionControl.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// How a machine passes its time: it opens and closes by turns, and lets off steam while it is
/// open. That ends when it has found somebody.
class AnimatorStateActor : public StunPart {
 public:
  Ref<Animator> animator;        ///< none for the first below it
  bool useAnimatorBool = false;  ///< it is told whether it has somebody, as kActive

  // Seconds.
  float emitPhaseTime = 0, restPhaseTime = 0;  ///< open, and closed
  float emitDelay = 0;  ///< added to both; so long after it has opened the steam comes

  std::string startSound, stopSound;  ///< of the steam

  static constexpr const char* kActive = "Active";

  void Activate();    ///< it has somebody
  void Deactivate();  ///< it is idle again
  void SetHeld(bool held);
  bool IsEmitting() const { return emitting_; }
  void FallStill() override { StopEmitting(); }

 protected:
  void Awake() override;
  void Update() override;

 private:
  void StopEmitting();
  Routine StartEmitting();

  bool idle_ = true, held_ = false, emitting_ = false;
  float timer_ = 0;
  std::vector<ParticleEmissionControl> steam_;

  TYPE(AnimatorStateActor, StunPart)
};

}  // namespace halvorn
