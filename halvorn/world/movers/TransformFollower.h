#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Collider;
class Rigidbody;
}  // namespace engine

namespace halvorn {

/// Stays where something else is seen, without hanging on it.
class TransformFollower : public Behaviour {
 public:
  Ref<Transform> target;
  bool followInUpdate = true, followInLateUpdate = false;
  bool copyRotation = true;
  bool useManager = false;  ///< follows when its turn comes, if the scene has a manager
  int order = 0;            ///< the lower the earlier

  void Follow();
  bool IsManaged() const;

 protected:
  void Start() override;
  void OnEnable() override { Follow(); }  ///< it is never seen at its old place
  void Update() override;
  void LateUpdate() override;

 private:
  TYPE(TransformFollower, Behaviour)
};

/// Lets followers that follow one another do so in order.
class TransformFollowerManager : public SingletonBehaviour<TransformFollowerManager> {
 public:
  void Register(Ref<TransformFollower> follower);

 protected:
  void Update() override;
  void LateUpdate() override;

 private:
  std::vector<Ref<TransformFollower>> followers_;  ///< by order

  TYPE(TransformFollowerManager, SingletonBehaviour<TransformFollowerManager>)
};

/// Lets a thing ride on what it sticks in, without being part of it: it stays when that goes.
class StickToTarget : public Behaviour {
 public:
  bool gravityOnRelease = false;
  Ref<Collider> releaseCollider;  ///< solid again once it is free; may be none

  /// On what one of its kind sticks in, if it is hit itself.
  void Attach(Ref<GameObject> hit);
  Ref<Transform> Target() const { return target_; }

 protected:
  void LateUpdate() override;
  void OnDisable() override { attached_ = false; }  ///< the pool gives it out anew

 private:
  void Release();

  Ref<Transform> target_;
  bool attached_ = false;
  Vector3 place_;        ///< on the target
  Quaternion rotation_;  ///< against it

  TYPE(StickToTarget, Behaviour)
};

/// Floats after its parent, more and more eagerly.
class ParentSpringFollower : public Behaviour {
 public:
  float deadZone = 3;  ///< metres within which it doesn't care
  float turnRate = 1;  ///< part of its parent's turn that it makes up a second
  float maxPull = 1;   ///< metres per second squared
  float pullRamp = 1;  ///< that it grows by in a second

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  Ref<Rigidbody> body_;
  Ref<Transform> target_;  ///< its parent when it woke
  float pull_ = 0;

  TYPE(ParentSpringFollower, Behaviour)
};

}  // namespace halvorn
