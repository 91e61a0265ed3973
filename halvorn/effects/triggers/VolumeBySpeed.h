#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioSource;
}

namespace halvorn {

/// Lets the looped sound of its object be heard while that moves: the faster, the louder.
class VolumeBySpeed : public Behaviour {
 public:
  float fullSpeed = 4;  ///< metres a second, from which on it is as loud as its AudioSource says

 protected:
  void Start() override;
  void Update() override;

 private:
  Ref<AudioSource> source_;
  float fullVolume_ = 0, pitch_ = 1;  ///< as its AudioSource says
  float speed_ = 0;                   ///< metres a second, of late
  Vector3 lastPosition_;

  TYPE(VolumeBySpeed, Behaviour)
};

}  // namespace halvorn
