#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class DamageableBody;
class Projectile;
class WeaponItem;

/// On a shot that sticks: goes on pushing and hurting what it sticks in.
class AttachedPushForce : public Behaviour {
 public:
  float hitInterval = 1;           ///< seconds
  float hitDamage = 0;             ///< hit points each time
  float pushForce = 0;             ///< newtons, for a second; 0 only hurts
  bool randomStartOffset = false;  ///< several don't hurt in the same moment

  /// As the weapon that fires the shot wants it.
  void Configure(const WeaponItem& weapon);
  /// Done by itself whenever it has another parent.
  void AttachToParent();

 protected:
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;

 private:
  Vector3 Way() const;

  Ref<Transform> attachedParent_;
  Ref<Projectile> projectile_;
  Ref<DamageableBody> targetBody_;
  Ref<Rigidbody> targetRigidbody_;
  float hitTimer_ = 0;

  TYPE(AttachedPushForce, Behaviour)
};

}  // namespace halvorn
