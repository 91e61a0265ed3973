#pragma once

#include "engine/physics/Collider.h"

namespace engine {

/// An upright capsule that walks: it slides along walls, climbs steps and stands on slopes. Nothing
/// pushes it; it goes where Move sends it, from where its transform is. It keeps a gap of
/// `kSkinWidth` to everything, which `radius` and `height` don't include.
class CharacterController : public Collider {
 public:
  static constexpr float kSkinWidth = 0.08f;

  float radius = 0.5f;      ///< metres
  float height = 2;         ///< metres, both round ends included
  Vector3 center;           ///< of the capsule, from the object's position
  float slopeLimit = 45;    ///< degrees; steeper ground is a wall
  float stepOffset = 0.3f;  ///< metres; the highest step it climbs, 0 for none

  // Written by Move.
  Vector3 velocity;         ///< metres per second, really covered by the last Move
  bool isGrounded = false;  ///< whether the last Move ended on ground

  /// Goes `way`, or as far as it can. Sends OnControllerColliderHit for each contact before it
  /// returns.
  void Move(Vector3 way);

 private:
  Form MakeForm() const override;
  bool Fits(const Form& form) const override;

  TYPE(CharacterController, Collider)
};

}  // namespace engine
