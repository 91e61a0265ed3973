// For engine/physics alone: how boxes and hulls lie on surfaces.
#pragma once

#include <btBulletDynamicsCommon.h>

namespace engine {

/// Finds where a box or a hull touches one triangle of a surface, by comparing their faces. Bullet
/// looks for the nearest points of both, which fails where a small thing lies on a large triangle:
/// it sinks in. Hulls need their polyhedral features.
class OnTriangles : public btCollisionAlgorithm {
 public:
  struct Maker : btCollisionAlgorithmCreateFunc {
    btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                   const btCollisionObjectWrapper*,
                                                   const btCollisionObjectWrapper*) override;
  };

  using btCollisionAlgorithm::btCollisionAlgorithm;
  void processCollision(const btCollisionObjectWrapper* body,
                        const btCollisionObjectWrapper* triangle, const btDispatcherInfo&,
                        btManifoldResult* result) override;
  btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                 btManifoldResult*) override {
    return 1;
  }
  void getAllContactManifolds(btManifoldArray&) override {}  // whose surface it is has them
};

}  // namespace engine
