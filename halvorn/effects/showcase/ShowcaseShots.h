#pragma once

#include <vector>

#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ParticleSystem;
class Renderer;
}  // namespace engine

namespace halvorn {

class TrailWidthScaler;

/// A shot on show: it flies ahead until it hits something, and goes back to the pool.
class ShowcaseShot : public Behaviour {
 public:
  LayerMask hitLayers;        ///< none meets nothing
  float speed = 300;          ///< metres a second
  float lookAheadFactor = 2;  ///< how far it looks, in steps of this frame
  float lifetime = 5;         ///< seconds
  bool keepAfterHit = false;  ///< what lingers plays on for a while where it hit
  float afterHitTime = 0;     ///< seconds
  std::vector<Ref<ParticleSystem>> lingeringSystems;  ///< the others vanish at once

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;

  /// Whether it is there; the ray ahead unless it knows better.
  virtual bool Meets(Vector3 step);
  const RaycastHit& LastHit() const { return hit_; }

 private:
  virtual void Steer() {}
  virtual void Burst() = 0;
  void StopParticles();
  void Fly();

  std::vector<Ref<ParticleSystem>> particleSystems_;
  Ref<Renderer> body_;
  RaycastHit hit_;
  bool hasHit_ = false, hasBurst_ = false;
  float elapsed_ = 0;  ///< seconds of flight, or since it hit

  TYPE(ShowcaseShot, Behaviour)
};

/// One of the showcase's own effects: it bursts as that one does, and pushes what it hits.
class ImpactProjectile : public ShowcaseShot {
 public:
  int impactType = 0;      ///< the effect's number
  float pushStrength = 0;  ///< metres a second
  float impactOffset = 0;  ///< metres in front of what was hit

 private:
  void Burst() override;

  TYPE(ImpactProjectile, ShowcaseShot)
};

/// When and where a shot of some speed meets what moves evenly.
struct InterceptMath {
  /// Seconds until then, for a target so far away; -1 when it never does.
  static float InterceptTime(Vector3 way, Vector3 velocity, float speed);
  /// Where the target is when it never does.
  static Vector3 InterceptPoint(Vector3 from, Vector3 target, Vector3 velocity, float speed);
};

enum class ProjectileSteering { Straight, Direct, Predictive };

/// Finds its target: flies at it, or to where they will meet.
class EffectProjectileMover : public ShowcaseShot {
 public:
  ProjectileSteering steering = ProjectileSteering::Straight;
  Ref<Transform> target;
  Ref<GameObject> hitPrefab;     ///< what it bursts into, of the pool
  float proximityThreshold = 0;  ///< square metres, from the target, that count as a hit
  float turnRate = 1;            ///< share of the turn a second

 protected:
  void OnEnable() override;

 private:
  void Steer() override;
  bool Meets(Vector3 step) override;
  void Burst() override;

  bool knowsTarget_ = false;
  Vector3 lastTargetPosition_;

  TYPE(EffectProjectileMover, ShowcaseShot)
};

/// Sends up a shot with each click; while the button is held on, its trail gets wider. The keys 1
/// to 3 choose how it finds its target.
class ProjectileModeLauncher : public Behaviour {
 public:
  Ref<GameObject> launchPrefab;  ///< of the pool
  Ref<Transform> homingTarget;

 protected:
  void Update() override;
  void OnGUI() override;

 private:
  ProjectileSteering mode_ = ProjectileSteering::Straight;
  Ref<TrailWidthScaler> trail_;  ///< of the last one

  TYPE(ProjectileModeLauncher, Behaviour)
};

}  // namespace halvorn
