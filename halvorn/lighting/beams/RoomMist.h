#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class VolumetricDensityVolume;

/// Lets the dense air of its object and of those below lie in the room that is looked at from
/// within: its object becomes a box as wide as that, from the floor up. On the way to another one
/// the air thins out, and gathers there.
class RoomMist : public Behaviour {
 public:
  float height = 5;    ///< metres
  float fadeTime = 1;  ///< seconds

 protected:
  void Awake() override;
  void Update() override;

 private:
  std::vector<Ref<VolumetricDensityVolume>> volumes_;
  std::vector<float> densities_;  ///< when all of it is there
  float share_ = 0;               ///< of that

  TYPE(RoomMist, Behaviour)
};

}  // namespace halvorn
