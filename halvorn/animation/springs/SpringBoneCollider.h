#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The local axis along which a capsule lies.
enum class SpringColliderDirection { X, Y, Z };

enum class SpringColliderBound {
  Outside,  ///< nothing comes in
  Inside,   ///< nothing gets out
};

/// A ball or a capsule that chains of spring bones respect. Physics knows nothing of it.
class SpringBoneCollider : public Behaviour {
 public:
  // All in its own space. The radius follows the x scale alone.
  Vector3 center;
  float radius = 0.5f;
  float height = 0;  ///< with both round ends; up to twice the radius it is a ball
  SpringColliderDirection direction = SpringColliderDirection::X;
  SpringColliderBound bound = SpringColliderBound::Outside;

  /// Moves a ball of that radius to where it may be.
  void Collide(Vector3& position, float pointRadius) const;

  static void PushOutOfSphere(Vector3& position, float pointRadius, Vector3 center, float radius);
  static void KeepInsideSphere(Vector3& position, float pointRadius, Vector3 center, float radius);
  /// `start` and `end` are the centres of the round ends.
  static void PushOutOfCapsule(Vector3& position, float pointRadius, Vector3 start, Vector3 end,
                               float radius);
  static void KeepInsideCapsule(Vector3& position, float pointRadius, Vector3 start, Vector3 end,
                                float radius);

 protected:
  void OnFieldsChanged() override;
  void OnDrawGizmos() override;

 private:
  struct Volume {
    Vector3 start, end;  ///< the same for a ball
    float radius;
  };
  Volume InWorld() const;

  TYPE(SpringBoneCollider, Behaviour)
};

}  // namespace halvorn
