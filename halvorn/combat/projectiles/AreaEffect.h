#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class StunnableBody;

/// What an AreaEffect never stops, and wakes when it is over.
struct ObjectFloatPair {
  Ref<GameObject> object;
  float value = 0;  ///< for others
};

/// A cloud of stunning energy, as wide as its object is scaled: it knocks down the machines in it,
/// and whatever its particles touch stands still until it is over.
class AreaEffect : public Behaviour {
 public:
  float knockDownSeconds = 0;
  bool includeKindOne = false;  ///< also bodies that only fall by force
  std::string soundEvent;       ///< goes on until the cloud is over
  std::vector<ObjectFloatPair> exemptObjects;

  void Hold(GameObject& object);

 protected:
  void OnEnable() override { isFresh_ = true; }
  void Update() override;
  void OnParticleCollision(GameObject& other) override { Hold(other); }
  void OnDisable() override;

 private:
  bool isFresh_ = false;  ///< it comes from a pool, which moves it after it has woken
  std::vector<Ref<StunnableBody>> heldBodies_;

  TYPE(AreaEffect, Behaviour)
};

/// While it is there nothing hurts the player.
class PlayerShieldZone : public Behaviour {
 protected:
  void Update() override;
  void FixedUpdate() override { Shield(); }  ///< a frame may take longer than it goes on

 private:
  static void Shield();

  TYPE(PlayerShieldZone, Behaviour)
};

}  // namespace halvorn
