#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;
class TimedParticleReplay;
class TriggerSoundEvent;

/// Throws the player upwards, and from time to time gives him some of his hit points back. It is
/// dead, and looks so, while the level is blind.
class AlertMaterialSwap : public Behaviour {
 public:
  Ref<Material> alertMaterial;  ///< of all its parts while it is dead
  // Silent then; may be none.
  Ref<TimedParticleReplay> beat;
  Ref<TriggerSoundEvent> sound;
  float rewardInterval = 20;  ///< seconds
  float reward = 1;           ///< hit points

 protected:
  void Awake() override;
  void Start() override { ShowState(); }
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerExit(Collider& other) override;
  void OnDisable() override { waiting_ = {}; }

 private:
  void ShowState();
  void Throw(PlayerCharacter& player);

  Ref<Renderer> renderer_;
  std::vector<Ref<Material>> normalMaterials_;
  Ref<PlayerCharacter> waiting_;  ///< stands on it while it is dead
  float nextAllowedTime_ = 0;     ///< game time

  TYPE(AlertMaterialSwap, Behaviour)
};

}  // namespace halvorn
