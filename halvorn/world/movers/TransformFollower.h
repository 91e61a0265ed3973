#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Stays where something else is, without hanging on it.
class TransformFollower : public Behaviour {
 public:
  Ref<Transform> target;
  bool followInUpdate = true, followInLateUpdate = false;
  bool copyRotation = true;

  void Follow();

 protected:
  void Update() override;
  void LateUpdate() override;

 private:
  TYPE(TransformFollower, Behaviour)
};

}  // namespace halvorn
