#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/physics/Collider.h"

namespace engine {

class CharacterController;

struct ContactPoint {
  Vector3 point;
  Vector3 normal;  ///< away from the other collider
  Ref<Collider> thisCollider;
};

/// Two solid things touch: what one of them gets told of the other. When one is switched off or
/// destroyed, no exit is told, for triggers neither.
struct Collision {
  Ref<GameObject> gameObject;          ///< the other body's object, or else the other collider's
  Ref<Transform> transform;            ///< of that object
  Ref<Collider> collider;              ///< the other one
  Ref<Rigidbody> rigidbody;            ///< of the other one; may be none
  Vector3 relativeVelocity;            ///< of the other one against this one, before they met
  Vector3 impulse;                     ///< newton seconds that this one got in the last step
  std::vector<ContactPoint> contacts;  ///< none once they have parted
};

/// A CharacterController touched something while it moved.
struct ControllerColliderHit {
  Ref<CharacterController> controller;
  Ref<Collider> collider;
  Ref<Rigidbody> rigidbody;  ///< of the collider; may be none
  Ref<GameObject> gameObject;
  Ref<Transform> transform;
  Vector3 point;
  Vector3 normal;         ///< away from the collider
  Vector3 moveDirection;  ///< of that part of the move: up, level or down
};

}  // namespace engine
