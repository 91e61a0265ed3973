// For engine/physics alone.
#pragma once

#include <btBulletDynamicsCommon.h>

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/physics/Broadphase.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contacts.h"
#include "engine/physics/Solid.h"
#include "engine/physics/Ties.h"

namespace engine {

/// All colliders, bodies and joints, and the Bullet world behind them.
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
  void Wake(Body& body);
  /// Lets time pass and tells everyone what touched.
  void Step(float delta);

  /// The solids whose bounds lie in `space`, or meet it on its way, in order of creation. Gives a
  /// list that the next call overwrites.
  const std::vector<Solid*>& Around(const Box& space, const Vec& way = kZero);

  /// Whether layers and ignored pairs let the two touch.
  static bool MayTouch(const Solid& a, const Solid& b);
  /// Whether its layer lets nothing touch it: it is there for queries alone.
  static bool PassesAll(const Solid& solid);
  static inline std::uint32_t ignoredLayers[32] = {};
  /// Pairs that touch are judged anew after a change of what may touch.
  void JudgeAnew(btCollisionObject& object);
  void JudgeAllAnew();

  btDiscreteDynamicsWorld& Bullet() { return *bullet_; }
  Ties ties;

 private:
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
  void TakeOut(Body& body);
  void Assemble(Body& body);
  static Body* BodyAbove(Ref<Transform> transform);

  void Order();
  void Prepare(Body& body, float delta);
  void Catch(Body& body, float delta);
  void Stop(Body& body);
  void WriteBack();
  void TakeAlong();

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
  std::vector<Body*> bodies_;   ///< those below others after them, else in order of entering
  std::vector<Body*> shifted_;  ///< parts of them have moved against each other
  std::vector<Solid*> controllers_;
  std::vector<Solid*> restless_;  ///< fixed things that were moved since the last step
  std::vector<Solid*> found_;
  Contacts contacts_;
};

}  // namespace engine
