#pragma once

#include <vector>

#include "engine/base/Listeners.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/enemies/hazards/Victims.h"

namespace halvorn {

class ContentDefinition;
class StunnableBody;

/// A place that hurts: whoever touches its trigger, or comes into its growing sphere, is hit and
/// pushed away, each once in a while.
class AreaDamageActor : public Behaviour {
 public:
  float damage = 0;           ///< hit points
  float pushStrength = 1;     ///< of the player; see PlayerHandler
  bool flatPush = false;      ///< not up or down
  float hitCooldown = 1;      ///< seconds until the same one is hit again
  float shakeStrength = 0;    ///< of the player's view
  bool selfDestruct = false;  ///< whatever touches it breaks it

  // Whom it spares.
  bool ignorePlayer = false;
  bool ignoreBodies = true;            ///< machines and things
  std::vector<BodyKind> skippedKinds;  ///< of them these
  bool skipFirstCounter = false;       ///< and all that something shields from blasts

  // The sphere.
  bool pulsing = false;     ///< there is one, beside the trigger
  float radius = 1;         ///< metres
  float growDuration = 0;   ///< seconds from nothing to its radius
  LayerMask hitLayers = 0;  ///< of those in it
  bool useNearby = false;   ///< it reaches bodies that sleep, too
  float gatherRadius = 0;   ///< metres in which it looks for them when it begins

  // What happens to bodies instead of damage.
  bool knockDown = false;
  float knockDownTime = 0.3f;  ///< seconds

  Ref<StunnableBody> sourceBody;        ///< whose it is; he is spared
  Ref<ContentDefinition> sourceObject;  ///< the weapon that it came from, for wishes about that

  /// Told each time that it hits the player.
  void AddTriggeredListener(const Delegate<void()>& callback) { triggered_.Add(callback); }

 protected:
  void Start() override;
  void Update() override;
  void OnTriggerEnter(Collider& other) override { Touch(other); }
  void OnTriggerStay(Collider& other) override { Touch(other); }

 private:
  void Touch(Collider& other);
  bool HitPlayer(Collider& other);
  bool HitBody(DamageableBody& target);

  float startTime_ = 0;  ///< game time
  float fullRadius_ = 0;
  Victims victims_;
  Victims keptOff_;  ///< whom a shield has spared
  Listeners<> triggered_;
  std::vector<Ref<StunnableBody>> nearbyBodies_;

  TYPE(AreaDamageActor, Behaviour)
};

}  // namespace halvorn
