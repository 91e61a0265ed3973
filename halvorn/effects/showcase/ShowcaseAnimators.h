#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class LineRenderer;
}  // namespace engine

namespace halvorn {

// Effects of the pool that begin anew whenever they are handed out.

/// Lets what hangs on an object of the scene begin as if a pool had handed it out, whenever it is
/// switched on.
class SpawnMessageRelay : public Behaviour {
 protected:
  void Start() override;
  void OnEnable() override { StartAgain(); }

  TYPE(SpawnMessageRelay, Behaviour)
};

/// Lasts while the mouse button is held: its light and its line come, and when the button is let go
/// they fade with the last particles.
class ReleaseFadeEffect : public Behaviour {
 public:
  Ref<Light> fadeLight;
  float brightest = 0.7f;

  void ResetFade();

 protected:
  void Awake() override;
  void Update() override;

 private:
  void DespawnSelf();
  void Show(float share);

  Ref<LineRenderer> line_;
  Vector2 lineWidths_;
  float share_ = 0;  ///< of light and line
  bool released_ = false;
  int effect_ = -1;  ///< of the list, when it began

  TYPE(ReleaseFadeEffect, Behaviour)
};

/// Waits for a while, and then slides to its place; another thing goes with it.
class DelayedSlideFollower : public Behaviour {
 public:
  Ref<Transform> anchor, follower;
  float slideDelay = 3;  ///< seconds
  float slideSpeed = 1;  ///< share of the way a second
  Vector3 startLocalPosition, targetLocalPosition;

  void ResetSlide();

 protected:
  void Update() override;
  void OnDisable() override;

 private:
  void BeginSlide() { sliding_ = true; }

  bool sliding_ = false;
  int timerId_ = -1;

  TYPE(DelayedSlideFollower, Behaviour)
};

/// Spins about its z axis, and swells and shines for a while.
class PulseSpinEffect : public Behaviour {
 public:
  float onDelay = 0, offDelay = 1;  ///< seconds; it shines from the earlier to the later one
  Vector3 targetScale{1, 1, 1};
  float scaleSpeed = 1, fadeInSpeed = 1, fadeOutSpeed = 1;  ///< shares of the way a second
  float brightest = 1;                                      ///< of its material's emission
  float spinSpeed = 0;                                      ///< degrees a second

  void ResetPulse();

 protected:
  void Update() override;

 private:
  float since_ = 0, pulse_ = 0;

  TYPE(PulseSpinEffect, Behaviour)
};

/// Spins about its x axis, now this way, now that.
class WanderingSpin : public Behaviour {
 public:
  float rateRange = 0;  ///< degrees a second
  float easing = 1;     ///< share of the change a second

  void ResetWander();

 protected:
  void Update() override;

 private:
  float rate_ = 0, targetRate_ = 0, untilNext_ = 0;

  TYPE(WanderingSpin, Behaviour)
};

}  // namespace halvorn
