#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class TrailRenderer;
}

namespace halvorn {

/// The bands that an effect leaves behind: its own and those of what is below it.
class TrailSet : public Behaviour {
 protected:
  void Awake() override;

  std::vector<Ref<TrailRenderer>> trails_;

  TYPE(TrailSet, Behaviour)
};

/// Destroys its object when all its trails are gone.
class TrailsGoneDestroyer : public TrailSet {
 protected:
  void Update() override;

  TYPE(TrailsGoneDestroyer, TrailSet)
};

/// Lets trails run out by themselves, or not any more.
class TrailAutoDestructSwitch : public TrailSet {
 public:
  void SetAutoDestruct(bool on);

 private:
  TYPE(TrailAutoDestructSwitch, TrailSet)
};

/// Makes trails wider or thinner, until the object is used again.
class TrailWidthScaler : public TrailSet {
 public:
  void ScaleWidths(float factor);

 protected:
  void Awake() override;
  void OnDisable() override;

 private:
  std::vector<Vector2> widths_;  ///< that they have at first

  TYPE(TrailWidthScaler, TrailSet)
};

}  // namespace halvorn
