#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ImageEffectBase;

/// Keeps what its camera draws beyond the plain picture within what the player's quality level
/// allows.
class CameraQualityApplier : public Behaviour {
 public:
  bool keepsVolumes = false;  ///< they tell something, as the veil over the map does

  void Apply();

 protected:
  void Start() override;

 private:
  std::vector<Ref<ImageEffectBase>> soft_;  ///< that it was built with

  TYPE(CameraQualityApplier, Behaviour)
};

}  // namespace halvorn
