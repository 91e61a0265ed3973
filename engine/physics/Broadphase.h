// For engine/physics alone.
#pragma once

#include <BulletCollision/BroadphaseCollision/btDbvtBroadphase.h>

namespace engine {

/// Knows whose bounds overlap. Bullet's own, but without the step that orders its tree by memory
/// addresses: contacts would then come in another order in every run.
class Broadphase : public btDbvtBroadphase {
 public:
  void calculateOverlappingPairs(btDispatcher* dispatcher) override;

 private:
  void Settle(btDbvtProxy& proxy);
  void RemoveOldPairs(btDispatcher* dispatcher);
};

}  // namespace engine
