// For engine/physics alone: joints at work.
#pragma once

#include <btBulletDynamicsCommon.h>

#include <memory>
#include <vector>

#include "engine/physics/Joint.h"

namespace engine {

struct Body;

/// What stands for a joint between two bodies.
struct Tie {
  explicit Tie(Joint& joint) : joint(joint) {}

  Joint& joint;
  Body* body = nullptr;
  Body* other = nullptr;                          ///< none for the world
  std::unique_ptr<btTypedConstraint> constraint;  ///< none for springs
  btJointFeedback load = {};                      ///< in the last step
  bool isTied = false;
  bool passes = false;  ///< the two don't bump into each other

  // What it was made for.
  Vector3 anchor, axis, secondAxis;
  btVector3 center, otherCenter;
  btQuaternion turn;  ///< from the body to the other one, when they were tied
};

class Ties {
 public:
  void Enter(Joint& joint);
  void Leave(Joint& joint);
  /// A body goes away; its joints wait for another one.
  void Leave(Body& body);

  /// Before a step: brings changed settings to work and lets springs pull.
  void Prepare(btDynamicsWorld& world, float delta);
  /// After a step: what was loaded too much is gone.
  void Break();

 private:
  void Renew(Tie& tie, btDynamicsWorld& world);
  void Tighten(Tie& tie, btDynamicsWorld& world, bool isNew);
  void Loosen(Tie& tie);
  static void Wake(const Tie& tie);
  void Pull(float delta);

  std::vector<Tie*> ties_;
};

}  // namespace engine
