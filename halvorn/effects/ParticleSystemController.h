#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/WiredEvent.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// All particle systems of an effect as one: itself and what is below it, as it was when it woke.
class ParticleSystemController : public Behaviour {
 public:
  WiredEvent allFinished;  ///< in each frame in which nothing of it lives

  void Play();
  void Pause();
  void Stop();  ///< what lives plays on
  void Clear();
  void Rewind();
  void SetLooping(bool looping);
  void SetSimulationSpeed(float speed);
  void Simulate(float seconds, bool restart);

  bool IsAnyAlive() const;
  bool IsPlaying() const;
  int TotalParticleCount() const;

 protected:
  void Awake() override;
  void Update() override;

 private:
  std::vector<Ref<ParticleSystem>> systems_;

  TYPE(ParticleSystemController, Behaviour)
};

/// Lets real time pass for the particles of the controller beside it, besides the time of the game:
/// so they fly on while that is paused.
class UnscaledTimeParticleDriver : public Behaviour {
 protected:
  void Update() override;

  TYPE(UnscaledTimeParticleDriver, Behaviour)
};

}  // namespace halvorn
