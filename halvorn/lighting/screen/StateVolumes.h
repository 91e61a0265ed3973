#pragma once

#include "engine/base/Curve.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What may be the matter with the player.
enum class PlayerCondition {
  Dead,
  LastStand,  ///< time goes slowly
  Struck,     ///< a moment ago
  Thrown,     ///< out of control
  Falling,    ///< fast
  Exhausted,  ///< without energy to fly or dash
  Cloaked,
  Riding,   ///< the lift
  Moonlit,  ///< machines sleep by a Moon
  Alarmed,  ///< the level is after him
  Veiled    ///< his map is hidden
};

/// Lets the PostProcessVolume of its object act while the player is in some state.
class PlayerStateVolume : public Behaviour {
 public:
  PlayerCondition condition = PlayerCondition::Dead;
  float fadeIn = 0.25f, fadeOut = 0.6f;  ///< seconds

  static bool Holds(PlayerCondition condition);

 protected:
  void OnEnable() override { SetWeight(0); }
  void Update() override;

 private:
  void SetWeight(float weight);

  float weight_ = 0;

  TYPE(PlayerStateVolume, Behaviour)
};

/// Lets it come and go with the time since its object appeared.
class TimedVolume : public Behaviour {
 public:
  AnimationCurve weightOverTime;  ///< by seconds
  bool onlyInSight = false;       ///< not behind a wall or a floor

 protected:
  void OnEnable() override;
  void Update() override;

 private:
  float start_ = 0;

  TYPE(TimedVolume, Behaviour)
};

/// Lets the volume beside it count only for whoever sees that place: not behind a wall or a floor.
class SightedVolume : public Behaviour {
 protected:
  void OnEnable() override;
  void Update() override;

  TYPE(SightedVolume, Behaviour)
};

}  // namespace halvorn
