#pragma once

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// How fast the player's view turns: as he has set it, or for a while faster or slower. It follows
/// when he sets it anew meanwhile.
struct InputSensitivityScaler {
  static inline Static<Ref<Behaviour>> host;        ///< carries the change from one to the other
  static inline Static<float> tweenDuration{0.4f};  ///< seconds of it

  /// On what comes from mouse and stick.
  static float Multiplier();

  static void Apply(float multiplier);
  static void ApplyFromOptions();
  /// Goes there bit by bit. Nothing happens without a host.
  static void TweenTo(float target);
  static void TweenToOptions();

 private:
  static Routine Tween(float target);

  static inline Static<float> share_{1.f};  ///< of what he has set
  static inline Static<RoutineHandle> tween_;
};

}  // namespace halvorn
