#pragma once

#include <string>

#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class AudioSource;
class Light;
}  // namespace engine

namespace halvorn {

class BezierArm;
class DamageableBody;
class LocalSlideMover;
class PlayerCharacter;
class RendererTint;

/// Lets an arm strike: its tip hangs over whoever is near, shines, and comes down as far away as he
/// was in that moment. There it sweeps on after him for a while, and rises again. Where nobody is
/// it draws back, and it gropes about for whoever hides. Hurt from where it doesn't reach, it coils
/// up, and nothing hurts it for a while unless one comes nearer.
class ArmStrike : public StunPart {
 public:
  Ref<BezierArm> arm;
  Ref<LocalSlideMover> height;  ///< of where it reaches: A over all heads, B on the ground
  Ref<RendererTint> glow;       ///< fades in before it comes down
  Ref<Behaviour> sting;         ///< hurts; on while it is down
  Ref<GameObject> spark;        ///< runs down the arm while it warns; may be none
  Ref<AudioSource> hum;         ///< of its arm; may be none

  Ref<DamageableBody> coils;  ///< whose it is; none if it doesn't coil up

  float nearest = 3.5f, farthest = 9;                        ///< metres from its foot
  float wakeDistance = 24;                                   ///< metres; else it draws back
  float warnTime = 0.7f, sweepTime = 2.2f, restTime = 1.2f;  ///< seconds
  float coilTime = 3;                                        ///< seconds
  std::string warnSound, strikeSound, coilSound;

  bool IsWarning() const { return state_ == State::Warning; }
  bool IsDown() const { return state_ == State::Down; }
  void FallStill() override;

 protected:
  void Start() override;
  void OnEnable() override;
  void FixedUpdate() override;

 private:
  enum class State { Above, Warning, Down };

  void Enter(State state, float seconds);
  bool HangsOver(Vector3 prey) const;
  bool Reaches(const PlayerCharacter& prey) const;
  void SetGlowing(bool on);
  void MoveSpark();
  void OnHurt(float amount);
  void SetCoiled(bool on);
  float PlayersDistance() const;

  State state_{};
  float nextAt_ = 0;                    ///< game time at which the next state may come
  float reach_ = 0;                     ///< metres
  float coilsAt_ = 0, coilsUntil_ = 0;  ///< game time
  bool isCoiled_ = false, isGlowing_ = false;
  Ref<Light> sparkLight_;
  float sparkShine_ = 0;  ///< its light at its brightest

  TYPE(ArmStrike, StunPart)
};

}  // namespace halvorn
