#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class LocalPositionSpring;
class SpringTargetFollower;

// Each pushes the thing beside it, or its target, in every fixed step: wind, a jet, a magnet.
// Switch it on for a moment, and it is a blow.

class FollowerPush : public Behaviour {
 public:
  Vector3 force = Vector3::Left;     ///< metres per second in each 1/50 s, in its own space
  Ref<SpringTargetFollower> target;  ///< none for the one beside it

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  TYPE(FollowerPush, Behaviour)
};

class SpringBodyPush : public Behaviour {
 public:
  Vector3 force = Vector3::Left;    ///< metres per second in each 1/50 s, in the spring's
  Ref<LocalPositionSpring> target;  ///< none for the one beside it

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  TYPE(SpringBodyPush, Behaviour)
};

class RigidbodyPush : public Behaviour {
 public:
  Vector3 force = Vector3::Left;  ///< metres per second squared, in its own space, where it is
  Ref<Rigidbody> target;          ///< none for the one beside it

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  TYPE(RigidbodyPush, Behaviour)
};

}  // namespace halvorn
