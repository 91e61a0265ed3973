#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class AudioClip;
class AudioSource;
class Collider;
class Rigidbody;
}  // namespace engine

namespace halvorn {

/// Leaps up and tumbles when it begins.
class StartImpulse : public Behaviour, public PoolHooks {
 public:
  Vector3 impulse{0, 5, 0};  ///< newton seconds
  float torqueScale = 0.2f;  ///< newton metres for one step of physics, times 0 to 360 an axis

 protected:
  void Start() override;
  void OnSpawned() override { StartAgain(); }

  TYPE(StartImpulse, Behaviour)
};

/// A spent part: it bounces with a knock, comes to lie flat or to stand upright, and shrinks away.
class SettlingDebris : public Behaviour {
 public:
  float lifetime = 10;              ///< seconds until it shrinks
  float softContactKeepChance = 1;  ///< else it falls through what it comes to rest on
  std::vector<Ref<AudioClip>> impactSounds;

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnCollisionEnter(const Collision& contact) override;
  void Update() override;

 private:
  enum class Rest { None, Flat, Upright };
  Rest ChooseRest();
  void Settle() const;

  Ref<Rigidbody> body_;
  Ref<Collider> collider_;
  Ref<AudioSource> source_;
  Vector3 size_;  ///< its scale when it was whole
  Rest rest_ = Rest::None;
  float elapsed_ = 0, end_ = 0;  ///< seconds

  TYPE(SettlingDebris, Behaviour)
};

/// What falls to pieces when an item is taken: what held it.
class RuntimePhysicsObject : public Behaviour {
 public:
  float pieceScale = 1;                        ///< of what it takes care of
  std::vector<Ref<GameObject>> physicsPieces;  ///< these break apart,
  std::vector<Ref<GameObject>> scaledPieces;   ///< these only change their size,
  std::vector<Ref<GameObject>> spawnPrefabs;   ///< these are made,
  std::vector<Ref<GameObject>> destroyList;    ///< and these are gone

  void Build();

 private:
  TYPE(RuntimePhysicsObject, Behaviour)
};

}  // namespace halvorn
