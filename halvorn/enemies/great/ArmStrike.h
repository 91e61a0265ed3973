#pragma once

#include <string>

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

class BezierArm;
class LocalSlideMover;
class RendererTint;

/// Lets an arm strike: its tip hangs over whoever is near, shines, and comes down as far away as he
/// was in that moment. There it sweeps on after him for a while, and rises again.
class ArmStrike : public StunPart {
 public:
  Ref<BezierArm> arm;
  Ref<LocalSlideMover> height;  ///< of where it reaches: A over all heads, B on the ground
  Ref<RendererTint> glow;       ///< fades in before it comes down
  Ref<Behaviour> sting;         ///< hurts; on while it is down

  float nearest = 3.5f, farthest = 9;                        ///< metres from its foot
  float warnTime = 0.7f, sweepTime = 2.2f, restTime = 1.2f;  ///< seconds
  std::string warnSound, strikeSound;

  bool IsWarning() const { return state_ == State::Warning; }
  bool IsDown() const { return state_ == State::Down; }

 protected:
  void OnEnable() override;
  void FixedUpdate() override;
  void OnDisable() override;

 private:
  enum class State { Above, Warning, Down };

  void Enter(State state, float seconds);
  bool HangsOver(Vector3 prey) const;

  State state_{};
  float nextAt_ = 0;  ///< game time at which the next state may come
  float reach_ = 0;   ///< metres

  TYPE(ArmStrike, StunPart)
};

}  // namespace halvorn
