#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Moves bones or bodies, on top of the animation or after each step of physics. All of them run in
/// one pass, by `order`: whoever reads a pose has a higher one than whoever writes it.
class MotionKitBehaviour : public Behaviour {
 public:
  int order = 0;
  bool runsInUpdate = true;        ///< once a frame, after the animation
  bool runsInFixedUpdate = false;  ///< in each fixed step, once bodies have moved

  /// What walkers and limbs are doing goes to the log: `logMotion on` in the console.
  static Static<bool>& logMotion;

  virtual void KitUpdate(float dt) = 0;
  virtual void KitFixedUpdate(float dt) { KitUpdate(dt); }

 protected:
  // Whoever overrides these calls them.
  void OnEnable() override;
  void OnDisable() override;

  TYPE(MotionKitBehaviour, Behaviour)
};

/// Calls every enabled MotionKitBehaviour. Those of one order run in the order they were enabled.
class MotionKitManager {
 public:
  static inline Static<float> lastUpdateMilliseconds, lastFixedMilliseconds;
  /// Off: before the animation of a frame instead of after it, which then has the last word.
  static inline Static<bool> lateUpdateMode{true};

  static void Tick(float dt);
  static void FixedTick(float dt);
  /// All of them, whether they run in frames or not: for whoever lets time pass by himself.
  static void UpdateAll(float dt);

  // Enabled ones are there by themselves.
  static void Add(MotionKitBehaviour& behaviour);
  static bool Remove(MotionKitBehaviour& behaviour);  ///< false when it wasn't there

 private:
  static float Run(bool MotionKitBehaviour::*runs, void (MotionKitBehaviour::*work)(float),
                   float dt);
  static inline Static<std::vector<Ref<MotionKitBehaviour>>> behaviours_;  ///< none: it has left
};

}  // namespace halvorn
