#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace halvorn {

// Effects that are put somewhere, once or whenever they begin anew.

/// Moves it in its parent, once.
class LocalOffsetOnStart : public Behaviour, public PoolHooks {
 public:
  Vector3 offset;  ///< metres

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

 private:
  std::optional<Vector3> moved_;  ///< where to

  TYPE(LocalOffsetOnStart, Behaviour)
};

/// Turns it in its parent, once.
class LocalRotationOffsetOnStart : public Behaviour, public PoolHooks {
 public:
  Vector3 offset;  ///< degrees, added to its own

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

 private:
  std::optional<Quaternion> turned_;  ///< which way

  TYPE(LocalRotationOffsetOnStart, Behaviour)
};

/// Puts it to one place or turns it one way, whatever else it was told.
class PoseSetter : public Behaviour, public PoolHooks {
 public:
  enum class Mode { Position, Rotation };

  Vector3 value;  ///< metres or degrees
  Mode mode = Mode::Position;
  bool local = false;

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

  TYPE(PoseSetter, Behaviour)
};

/// Appears beside the player, somewhere about a point, and drifts along with him for a moment.
class PlayerOffsetPlacer : public Behaviour, public PoolHooks {
 public:
  Vector3 offset;               ///< from where it was made
  Vector3 randomExtent;         ///< metres, from one side to the other
  bool parentToPlayer = false;  ///< the offset turns with the player
  bool followPlayer = false;
  float followDuration = 0.5f;  ///< seconds

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }
  void Update() override;

 private:
  float elapsed_ = 0;
  Vector3 lastPlayerPosition_;

  TYPE(PlayerOffsetPlacer, Behaviour)
};

/// Grows and turns by chance whenever it begins, so that many of a kind don't look alike.
class RandomScaleRotation : public Behaviour {
 public:
  bool randomScale = false, randomRotation = false;
  float minScale = 1, maxScale = 1;  ///< times its own
  float minAngle = 0, maxAngle = 0;  ///< degrees about its z axis

 protected:
  void Awake() override;
  void OnEnable() override;

 private:
  Vector3 baseScale_;

  TYPE(RandomScaleRotation, Behaviour)
};

/// Lets what hangs on a pooled thing begin where it began the first time.
class ChildPoseReset : public Behaviour {
 public:
  bool skipReset = false;

 protected:
  void Awake() override;
  void OnEnable() override;

 private:
  std::vector<Vector3> childPositions_;
  std::vector<Quaternion> childRotations_;

  TYPE(ChildPoseReset, Behaviour)
};

/// Draws what is seen through before others, or over them.
class SortingOrderSetter : public Behaviour {
 public:
  int sortingOrder = 0;  ///< higher ones are drawn later

 protected:
  void Start() override;

  TYPE(SortingOrderSetter, Behaviour)
};

/// Changes to another layer after a while: what has just been thrown must not hit its thrower.
class DelayedLayerChange : public Behaviour {
 public:
  float delay = 1;  ///< seconds
  std::string layerName;

 protected:
  void Start() override;
  void Update() override;

 private:
  float switchTime_ = 0;

  TYPE(DelayedLayerChange, Behaviour)
};

}  // namespace halvorn
