#pragma once

#include <string>
#include <vector>

#include "halvorn/combat/projectiles/Projectile.h"

namespace halvorn {

// Small things that ride on shots.

/// Gives a shot trails, or anything else, that stay behind and finish on their own when it ends.
/// Particles that loop need a ParticleTrailDetacher for that, or they go on there for ever.
class TemplateCopySpawner : public Behaviour, public ProjectileExpiryListener {
 public:
  std::vector<Ref<GameObject>> templates;  ///< below it; never seen themselves

  void SpawnCopies();
  void ReleaseCopies();
  bool HasCopies() const { return !copies_.empty(); }
  void OnProjectileExpired() override { ReleaseCopies(); }

 protected:
  void OnEnable() override { SpawnCopies(); }

 private:
  std::vector<Ref<GameObject>> copies_;

  TYPE(TemplateCopySpawner, Behaviour)
};

/// Ends a shot as soon as somebody comes near who can be hurt, unless its blast would also hurt the
/// player who has fired it; nor does it run out beside him. It sits on the shot or below it.
class ProximityFuse : public Behaviour {
 public:
  float armDelay = 0;         ///< seconds before it looks
  float radius = 1;           ///< metres
  bool watchLayer25 = true;   ///< machines
  bool watchLayer30 = false;  ///< the player

 protected:
  void OnEnable() override { timer_ = 0; }
  void Update() override;

 private:
  float timer_ = 0;

  TYPE(ProximityFuse, Behaviour)
};

/// A shot that can be picked up gives its ammunition back. It sits on the shot or below it. What
/// has sat down on somebody stays there for a while first.
class ReturnPickup : public Behaviour, public ActsOnTouch {
 public:
  std::string collectSound;

  /// With who has fired it. Nothing is to be won before a level begins: it only vanishes then.
  void Arm(Ref<WeaponController> controller);
  void Collect();

 protected:
  void OnEnable() override;
  void Update() override;
  void OnCollisionEnter(const Collision& contact) override;
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerStay(Collider& other) override;

 private:
  void Touch(const Collider& other);
  void LeaveTheDead();
  void End();

  Ref<WeaponController> controller_;
  bool armed_ = false;
  float deadline_ = 0;    ///< game time
  float shownSince_ = 0;  ///< game time

  TYPE(ReturnPickup, Behaviour)
};

/// Turns a PidRotationDriver towards the nearest machine that the player can see.
class TrackerAimer : public Behaviour {
 public:
  float turnLimit = 0;    ///< metres that the direction may grow by in a turn
  float aimInterval = 0;  ///< seconds
  float range = 10;       ///< metres

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  Ref<Transform> FindTarget() const;

  Ref<PidRotationDriver> driver_;
  Ref<Transform> target_;
  float nextAimTime_ = 0;  ///< game time

  TYPE(TrackerAimer, Behaviour)
};

/// Lets a shot weave from side to side.
class ProjectileWobble : public Behaviour {
 public:
  float frequency = 0;    ///< radians a second
  float amplitude = 0;    ///< metres a second to either side
  float rampTime = 0.3f;  ///< seconds until it weaves in full

 protected:
  void OnEnable() override;
  void FixedUpdate() override;

 private:
  float phase_ = 0;
  float age_ = 0;  ///< seconds

  TYPE(ProjectileWobble, Behaviour)
};

/// Spins a part of a weapon the faster the hotter that is.
class HeatSpinner : public Behaviour {
 public:
  float speed = 0;             ///< degrees a second at full heat
  Ref<GameObject> spunObject;  ///< or else the next one
  Ref<Rigidbody> spunBody;
  bool spinX = false, spinY = true, spinZ = false;
  Ref<WeaponController> controller;  ///< none for the one whose model it is part of

 protected:
  void Start() override;
  void Update() override;

  TYPE(HeatSpinner, Behaviour)
};

}  // namespace halvorn
