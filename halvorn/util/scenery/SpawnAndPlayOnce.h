#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioSource;
}

namespace halvorn {

/// Plays a sound and shows an effect when something enters its trigger for the first time.
class SpawnAndPlayOnce : public Behaviour {
 public:
  Ref<AudioSource> audioSource;
  Ref<GameObject> effectPrefab;  ///< may be none

 protected:
  void OnTriggerEnter(Collider& other) override;

 private:
  bool hasPlayed_ = false;

  TYPE(SpawnAndPlayOnce, Behaviour)
};

}  // namespace halvorn
