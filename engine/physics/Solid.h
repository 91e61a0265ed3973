// For engine/physics alone: what stands behind colliders and bodies.
#pragma once

#include <btBulletDynamicsCommon.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/physics/Collider.h"
#include "engine/physics/Geometry.h"
#include "engine/physics/Rigidbody.h"

namespace engine {

/// A collider's shape, scaled, and where it sits on its object.
struct Form {
  std::shared_ptr<btCollisionShape> shape;  ///< none if it has no extent
  btTransform place = btTransform::getIdentity();
  bool isClosed = false;  ///< of a surface: there is an inside behind it
};

/// What stands for a collider. Fixed things, triggers, character controllers and what nothing may
/// touch are Bullet objects of their own; the other colliders of a body share the body's.
struct Solid {
  explicit Solid(Collider& collider) : collider(collider) {}

  Collider& collider;
  std::uint64_t order = 0;  ///< of first entering the world
  Form form;
  std::shared_ptr<btCollisionShape> shape;  ///< that Bullet knows; the form may be newer
  Vector3 scale;                            ///< that the form was made for
  bool isFormed = false;                    ///< the form is up to date
  bool isPresent = false;                   ///< in the world
  bool isWaiting = false;                   ///< to be brought into the world again
  bool isTrigger = false;
  bool isSeenOnly = false;  ///< as last seen, its layer let nothing touch it
  bool isController = false;
  int layer = 0;         ///< as last seen
  Body* body = nullptr;  ///< that it belongs to
  btTransform place;     ///< in the body's frame, if it is a solid part of one
  std::unique_ptr<btCollisionObject> own;
  std::vector<Handle> ignored;  ///< colliders that it passes through

  btTransform Pose() const;
  /// As if its object were there.
  btTransform PoseAt(Vector3 position, Quaternion rotation) const;
  int Layer() const { return collider.gameObject->layer; }
};

/// What stands for a Rigidbody. Bullet's pose is that of the centre of mass.
struct Body {
  explicit Body(Rigidbody& component);

  Rigidbody& component;
  btRigidBody bullet;
  std::vector<Solid*> solids;               ///< its colliders that may be touched
  std::shared_ptr<btCollisionShape> shape;  ///< made of them
  Vec center = kZero;                       ///< of mass, in the object's space without its scale
  std::uint32_t seen = 0;                   ///< the transform's change count that Bullet knows
  /// Where a kinematic one goes in the next step; what is missing stays as the transform has it.
  struct Target {
    std::optional<Vector3> position;
    std::optional<Quaternion> rotation;
    explicit operator bool() const { return position || rotation; }
  } target;
  Vec velocityBefore = kZero;   ///< the last step
  Vec placeBefore = kZero;      ///< of the centre of mass
  bool isWaiting = false;       ///< to be put together again
  bool hasMovingParts = false;  ///< its colliders were seen to move against each other
  bool wasAwake = false;        ///< when the last step began
  int depth = 0;                ///< how many bodies its object is below

  bool IsDynamic() const { return !component.IsKinematic(); }
  /// Holds the motions that the component's constraints name.
  void Freeze();
  /// Makes one Bullet shape of all its colliders, and works out mass and centre.
  void Build();
  /// Where a part is, seen from the centre of mass.
  btTransform PlaceOf(const Solid& solid) const;
  /// Moves one part against the others, if the shape was made for that; else it will be next time.
  /// The shape's bounds have to be worked out anew afterwards.
  bool MovePart(Solid& solid, const btTransform& place);
  /// Takes over the transform's pose.
  void Follow();
  /// The centre of mass where the target is, both parts of which are known by then.
  btTransform TargetPose() const;
  void Place(const btTransform& pose);
};

}  // namespace engine
