#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/enemies/hazards/Victims.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

/// Hurts whom its body runs into: a charging machine, a blade on a joint. Physics has to move it;
/// where an animation does, see AreaDamageActor.
class CollisionDamageDealer : public Behaviour {
 public:
  Ref<Behaviour> gateOwner;        ///< it hurts only while that is enabled; none for always
  float damage = 0;                ///< hit points
  float pushStrength = 1;          ///< of the player; see PlayerHandler
  bool flatPush = false;           ///< not up or down
  bool pushFromPositions = false;  ///< away from its middle, not from where they touch
  float cooldown = 1;              ///< seconds until the same one is hit again
  float armDelay = 0;              ///< seconds from Activate until it hurts; 0 for always
  std::vector<Ref<Collider>> damagingColliders;  ///< only these of its own; none for all
  bool playerMode = true;         ///< hurts the player; otherwise machines and things
  bool skipExcluded = false;      ///< spares what homing shots spare
  bool particleHits = false;      ///< its particles hurt, too
  bool selfDamageOnHit = false;   ///< a hit breaks it
  bool selfDamageAlways = false;  ///< whatever it touches breaks it
  bool disableAfterPlayerHit = false;

  bool active = true;  ///< see SpeedGate

  void Activate();
  bool IsArmed() const;

 protected:
  void Start() override;
  void OnCollisionEnter(const Collision& collision) override;
  void OnParticleCollision(GameObject& other) override;

 private:
  bool Hit(Collider& other, Vector3 push);
  Vector3 PushOf(const Component& player, Vector3 push) const;
  void MeetShield(const Collider& other);
  void BreakItself();

  double activationTime_ = -1;  ///< game time; -1 for never
  Ref<StunnableBody> ownBody_;
  Victims victims_;
  float nextShieldHit_ = 0;  ///< game time

  TYPE(CollisionDamageDealer, Behaviour)
};

/// Lets a dealer hurt only while it is fast.
class SpeedGate : public Behaviour {
 public:
  Ref<CollisionDamageDealer> dealer;
  Ref<Rigidbody> speedSource;  ///< none for its own way through the world
  float minSpeed = 0;          ///< metres a second; without a source, a frame
  Ref<Transform> direction;    ///< only the speed along its z counts; none for any

 protected:
  void Start() override;
  void Update() override;

 private:
  Vector3 lastPosition_;

  TYPE(SpeedGate, Behaviour)
};

}  // namespace halvorn
