#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/core/BindingReceiver.h"

namespace halvorn {

/// Flies, falls and spins by itself, without physics, and is gone after a while.
class BallisticMover : public Behaviour {
 public:
  float age = 0;        ///< seconds
  float lifetime = -1;  ///< seconds; -1 stays as it is
  Vector3 velocity;     ///< metres a second
  Vector3 acceleration;
  Vector3 angularVelocity;  ///< radians a second about its direction, in the world

 protected:
  void Update() override;

  TYPE(BallisticMover, Behaviour)
};

/// Throws things ahead of it. They keep its own speed.
class MoverLauncher : public Behaviour, public BindingReceiver {
 public:
  Ref<BallisticMover> moverPrefab;

  void Launch();
  void Receive() override { Launch(); }

 protected:
  void OnEnable() override;
  void Update() override;

 private:
  Vector3 lastPosition_, trackedVelocity_;

  TYPE(MoverLauncher, Behaviour)
};

/// Leaves a thing where it is, for a while.
class TimedPrefabSpawner : public Behaviour, public BindingReceiver {
 public:
  Ref<Transform> spawnPrefab;
  float lifetime = 0;  ///< seconds

  void Spawn();
  void Receive() override { Spawn(); }

 private:
  TYPE(TimedPrefabSpawner, Behaviour)
};

}  // namespace halvorn
