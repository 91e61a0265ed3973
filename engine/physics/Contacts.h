// For engine/physics alone: who touches whom, and who is told of it.
#pragma once

#include <btBulletCollisionCommon.h>

#include <cstdint>
#include <vector>

#include "engine/physics/Collision.h"

namespace engine {

struct Solid;

class Contacts {
 public:
  /// A trigger and something else that may be inside it; Bullet's broadphase says so in each step.
  void AddTriggerPair(const btCollisionObject& a, const btCollisionObject& b);
  void ForgetTriggerPairs() { triggerPairs_.clear(); }

  /// A collider has left: nobody is told, and it begins anew should it come back.
  void Forget(const Collider& collider);

  /// Sends what follows from the last step.
  void Tell(btCollisionDispatcher& dispatcher);

 private:
  /// Two colliders that touch; `a` is the older one.
  struct Meeting {
    Ref<Collider> a, b;
    std::uint64_t orderA, orderB;
    bool isTrigger, isAwake;
    btPersistentManifold* manifold;  ///< valid while messages are prepared; none for triggers

    bool operator<(const Meeting& other) const;
  };
  /// What one side gets told.
  struct Letter;

  void FindCollisions(btCollisionDispatcher& dispatcher);
  void FindTriggered();
  void Add(Solid& a, Solid& b, btPersistentManifold* manifold, bool isAwake);
  static void Write(const Meeting& meeting, int phase, std::vector<Letter>& letters);

  std::vector<std::pair<const btCollisionObject*, const btCollisionObject*>> triggerPairs_;
  std::vector<Meeting> touching_, before_;
};

}  // namespace engine
