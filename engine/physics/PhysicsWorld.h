// For engine/physics alone: what stands behind colliders, bodies and joints.
#pragma once

#include <btBulletDynamicsCommon.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/physics/Collider.h"
#include "engine/physics/Contacts.h"
#include "engine/physics/Geometry.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Ties.h"

namespace engine {

/// A collider's shape, scaled, and where it sits on its object.
struct Form {
  std::shared_ptr<btCollisionShape> shape;  ///< none if it has no extent
  btTransform place = btTransform::getIdentity();
  bool isClosed = false;  ///< of a surface: there is an inside behind it
};

/// What stands for a collider. Fixed things, triggers and character controllers are Bullet objects
/// of their own; the solid colliders of a body share the body's.
struct Solid {
  explicit Solid(Collider& collider) : collider(collider) {}

  Collider& collider;
  std::uint64_t order = 0;  ///< of first entering the world
  Form form;
  Vector3 scale;           ///< that the form was made for
  bool isFormed = false;   ///< the form is up to date
  bool isPresent = false;  ///< in the world
  bool isWaiting = false;  ///< to be brought into the world again
  bool isTrigger = false;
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
  std::unique_ptr<btCompoundShape> compound;
  std::vector<Solid*> solids;
  Vec center = kZero;      ///< of mass, in the object's space without its scale
  std::uint32_t seen = 0;  ///< the transform's change count that Bullet knows
  struct Target {
    Vector3 position;
    Quaternion rotation;
  };
  std::optional<Target> target;  ///< where a kinematic one goes in the next step
  Vec velocityBefore = kZero;    ///< the last step
  Vec placeBefore = kZero;       ///< of the centre of mass
  bool isWaiting = false;        ///< to be put together again
  bool wasAwake = false;         ///< when the last step began
  int depth = 0;                 ///< how many bodies its object is below

  bool IsDynamic() const { return !component.IsKinematic(); }
  /// Holds the motions that the component's constraints name.
  void Freeze();
};

class PhysicsWorld {
 public:
  static PhysicsWorld& Get();
  /// Forgets everything; the next Get begins anew.
  static void Reset();

  PhysicsWorld();
  ~PhysicsWorld();

  // Told by the components.
  void Enter(Collider& collider);
  void Leave(Collider& collider);
  void Changed(Collider& collider);
  void Enter(Rigidbody& rigidbody);
  void Leave(Rigidbody& rigidbody);
  void Changed(Rigidbody& rigidbody);

  /// The collider's stand-in with an up-to-date form, also while it is not in the world.
  static Solid& Shaped(const Collider& collider);
  /// None while it is not in the world.
  static Solid* StandIn(const Collider& collider) {
    return collider.solid_ && collider.solid_->isPresent ? collider.solid_ : nullptr;
  }
  static Body* StandIn(Ref<Rigidbody> rigidbody) { return rigidbody ? rigidbody->body_ : nullptr; }
  static Ref<Rigidbody> RigidbodyOf(const Collider& collider);
  static Bounds BoundsOf(const Body& body);

  /// Brings everything that was written since the last call into Bullet.
  void Sync();
  /// Lets time pass and tells everyone what touched.
  void Step(float delta);

  /// The solids whose bounds lie in `space`, or meet it on its way, in order of creation. Gives a
  /// list that the next call overwrites.
  const std::vector<Solid*>& Around(const Box& space, const Vec& way = kZero);

  /// Whether layers and ignored pairs let the two touch.
  static bool MayTouch(const Solid& a, const Solid& b);
  static inline std::uint32_t ignoredLayers[32] = {};
  /// Pairs that touch are judged anew after a change of what may touch.
  void JudgeAnew(btCollisionObject& object);
  void JudgeAllAnew();

  btDiscreteDynamicsWorld& Bullet() { return *bullet_; }
  Ties ties;

 private:
  class Broadphase;
  friend class Contacts;

  static void Near(btBroadphasePair& pair, btCollisionDispatcher& dispatcher,
                   const btDispatcherInfo& info);

  static void Refuse(Transform& transform);
  void Follow(Transform& transform);
  void Follow(Solid& solid);
  void Follow(Body& body);
  void Bring(Solid& solid);
  void TakeOut(Solid& solid);
  /// Wakes the bodies that may lean on something there.
  void WakeAround(const Box& space);
  void Place(Solid& solid);
  void Assemble(Body& body);
  static Body* BodyAbove(Ref<Transform> transform);

  void Order();
  void Prepare(Body& body, float delta);
  void Catch(Body& body);
  void WriteBack();

  std::unique_ptr<btDefaultCollisionConfiguration> configuration_;
  std::unique_ptr<btCollisionDispatcher> dispatcher_;
  std::unique_ptr<Broadphase> broadphase_;
  std::unique_ptr<btSequentialImpulseConstraintSolver> solver_;
  std::unique_ptr<btDiscreteDynamicsWorld> bullet_;

  std::uint64_t nextOrder_ = 1;
  bool hasNews_ = false;       ///< something came, went or moved since the last step
  bool isOutOfOrder_ = false;  ///< bodies_ has to be sorted by depth again
  std::vector<Ref<Collider>> waitingColliders_;
  std::vector<Ref<Rigidbody>> waitingBodies_;
  std::vector<Body*> bodies_;  ///< those below others after them, else in order of entering
  std::vector<Solid*> controllers_;
  std::vector<Solid*> restless_;  ///< fixed things that were moved since the last step
  std::vector<Solid*> found_;
  Contacts contacts_;
};

}  // namespace engine
