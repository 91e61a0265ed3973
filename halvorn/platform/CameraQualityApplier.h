#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Keeps what its camera draws beyond the plain picture within what the player's quality level
/// allows.
class CameraQualityApplier : public Behaviour {
 public:
  void Apply();

 protected:
  void Start() override;

 private:
  TYPE(CameraQualityApplier, Behaviour)
};

}  // namespace halvorn
