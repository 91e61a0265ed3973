#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

/// Throws machines that touch it away, spinning.
class ContactKnockback : public Behaviour {
 public:
  float pushSpeed = 0;         ///< metres a second, up to a metre away
  float distanceExponent = 1;  ///< how fast that gets less with distance
  float spin = 300;            ///< of a random turn
  Ref<Transform> origin;       ///< what it pushes away from; itself if none
  bool armed = false;
  float knockDownTime = 0;  ///< seconds

  void SetArmed(bool isArmed) { armed = isArmed; }

 protected:
  void OnTriggerEnter(Collider& other) override;

  TYPE(ContactKnockback, Behaviour)
};

/// Pulls all machines of its room together that aren't fixed to it.
class RoomObjectAttractor : public Behaviour {
 public:
  float strength = 0;            ///< metres a second, added in each step at a distance of 1 m
  float exponent = 2;            ///< how fast that gets less with distance
  float minDistance = 3;         ///< metres; nearer ones are held back
  bool radiusFromScale = false;  ///< a third of its own size in place of minDistance

 protected:
  void FixedUpdate() override;

 private:
  TYPE(RoomObjectAttractor, Behaviour)
};

/// Grows from the size of 1, shoves the player away once, and is gone when it is large.
class GrowingBumper : public Behaviour, public ActsOnTouch {
 public:
  float pushSpeed = 0;  ///< metres per step of 1/60 s
  float growRate = 0;   ///< per second
  float maxScale = 0;

 protected:
  void OnEnable() override;
  void OnDisable() override { Show(false); }
  void Update() override;
  void OnTriggerEnter(Collider& other) override;

 private:
  void Show(bool shown);

  Ref<Collider> collider_;
  Ref<Renderer> renderer_;

  TYPE(GrowingBumper, Behaviour)
};

}  // namespace halvorn
