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

  static void Tick(float dt);
  static void FixedTick(float dt);

 private:
  friend class MotionKitBehaviour;

  static float Run(bool MotionKitBehaviour::*runs, void (MotionKitBehaviour::*work)(float),
                   float dt);
  static inline Static<std::vector<MotionKitBehaviour*>> behaviours_;  ///< none where one has left
};

}  // namespace halvorn
