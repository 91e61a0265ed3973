#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// Silences a particle system, whose particles then finish in their own time, and lets it go on as
/// it was when this was made.
class ParticleEmissionControl {
 public:
  explicit ParticleEmissionControl(Ref<ParticleSystem> system);
  /// One for each system on an object and below it.
  static std::vector<ParticleEmissionControl> ForAllOf(GameObject& object);

  void Silence();
  void Resume(float rate = 0);  ///< particles a second; 0 for as many as before

 private:
  struct EmissionCountPair {
    int minCount, maxCount;
  };

  Ref<ParticleSystem> system_;
  float recordedRate_ = 0;  ///< particles a second
  std::vector<EmissionCountPair> scheduledCounts_;
};

/// A trail that outlives what it follows. Whatever ends that calls Detach.
class ParticleTrailDetacher : public Behaviour {
 public:
  float lifetime = 1;  ///< seconds that it still has then

  void Detach();

 protected:
  void Awake() override;

 private:
  std::vector<ParticleEmissionControl> controls_;
  bool detached_ = false;

  TYPE(ParticleTrailDetacher, Behaviour)
};

/// Lets the particles of an effect run dry after a while.
class EmissionMuteTimer : public Behaviour, public PoolHooks {
 public:
  float delay = 0;  ///< seconds

 protected:
  void Awake() override;
  void OnSpawned() override;
  void Update() override;

 private:
  std::vector<ParticleEmissionControl> controls_;
  float elapsed_ = 0;

  TYPE(EmissionMuteTimer, Behaviour)
};

}  // namespace halvorn
