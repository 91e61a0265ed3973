#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Random.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"

namespace engine {

class Collider;

/// A number drawn anew for each particle. In data one number, or two: [0.5, 1.5].
struct ValueRange {
  float min = 0, max = 0;

  constexpr ValueRange() = default;
  constexpr ValueRange(float both) : min(both), max(both) {}
  constexpr ValueRange(float min, float max) : min(min), max(max) {}
};

/// A colour drawn anew for each particle. In data one colour, or two: ["#FFCB85", "#F06A45"].
struct ColorRange {
  Color min = Color::White, max = Color::White;

  constexpr ColorRange() = default;
  constexpr ColorRange(Color both) : min(both), max(both) {}
  constexpr ColorRange(Color min, Color max) : min(min), max(max) {}
};

/// Where particles live: with their object, in the world, or with another object.
enum class ParticleSystemSimulationSpace { Local, World, Custom };

/// One particle, in the system's simulation space.
struct Particle {
  Vector3 position;
  Vector3 velocity;             ///< metres a second
  float remainingLifetime = 1;  ///< seconds
  float startLifetime = 1;
  float startSize = 1;  ///< metres
  float rotation = 0;   ///< degrees
  float angularVelocity = 0;
  Color32 startColor = Color::White;
  std::uint32_t randomSeed = 0;
};

/// How particles begin, and how the system runs.
struct MainModule {
  float duration = 5;  ///< seconds of one round
  bool loop = true;
  float startDelay = 0;
  ValueRange startLifetime = 5;  ///< seconds
  ValueRange startSpeed = 5;     ///< metres a second, the way the shape points
  ValueRange startSize = 1;      ///< metres, however large the object is scaled
  ValueRange startRotation;      ///< degrees
  ColorRange startColor;
  float gravityModifier = 0;  ///< 1 falls like a stone, -1 rises
  float simulationSpeed = 1;
  ParticleSystemSimulationSpace simulationSpace = ParticleSystemSimulationSpace::Local;
  Ref<Transform> customSimulationSpace;
  int maxParticles = 1000;  ///< no more are born while so many live
  bool playOnAwake = true;  ///< whenever it is enabled
};

/// Many particles at one moment of the round.
struct Burst {
  float time = 0;  ///< seconds into the round
  std::int16_t minCount = 30, maxCount = 30;
  int cycles = 1;  ///< how often; 0 until the round ends
  float interval = 0.01f;
  float probability = 1;
};

struct EmissionModule {
  bool enabled = true;
  float rateOverTime = 10;     ///< particles a second
  float rateOverDistance = 0;  ///< particles a metre that the object moves
  std::vector<Burst> bursts;
};

enum class ParticleSystemShapeType { Point, Sphere, Hemisphere, Cone, Circle, Box, Edge };

/// Where particles begin and which way they fly. Cones and edges point along z.
struct ShapeModule {
  ParticleSystemShapeType type = ParticleSystemShapeType::Cone;
  float angle = 25;           ///< degrees between a cone's side and its middle
  float radius = 1;           ///< metres; half the length of an edge
  float radiusThickness = 1;  ///< 0 begins at the surface, 1 anywhere within
  float arc = 360;            ///< degrees of a circle or cone that are used
  Vector3 box = Vector3::One;
  Vector3 position;
  Vector3 rotation;           ///< degrees
  float randomDirection = 0;  ///< 0 to 1: how much they stray from the shape's way
};

struct ForceModule {
  Vector3 force;               ///< metres a second, each second, in simulation space
  float drag = 0;              ///< share of the speed lost a second
  ValueRange angularVelocity;  ///< degrees a second
};

struct CollisionModule {
  bool enabled = false;
  LayerMask collidesWith = ~0;
  float bounce = 0.5f;       ///< share of the speed kept away from what was hit
  float dampen = 0.1f;       ///< share of the speed lost along it
  float lifetimeLoss = 0;    ///< share of its life that a hit costs
  bool sendMessages = true;  ///< OnParticleCollision, to both sides
};

struct ExternalForcesModule {
  float multiplier = 1;  ///< how much force fields move its particles
};

/// Where a particle met something, in the world.
struct ParticleCollisionEvent {
  Ref<Collider> collider;
  Vector3 intersection;
  Vector3 normal;
  Vector3 velocity;  ///< before it bounced
};

/// Lets many small things fly. It draws nothing: see ParticleRenderer.
///
/// All settings may be read and written at any time. Operations on a system include those below it
/// unless told otherwise.
class ParticleSystem : public Behaviour {
 public:
  MainModule main;
  EmissionModule emission;
  ShapeModule shape;
  ForceModule forces;
  CollisionModule collision;
  ExternalForcesModule externalForces;
  AnimationCurve sizeOverLifetime;  ///< over 0 to 1; empty keeps the start size
  Gradient colorOverLifetime;       ///< times the start colour

  float time = 0;  ///< seconds into the round

  void Play(bool withChildren = true);
  void Pause(bool withChildren = true);
  /// Ends emission; what lives plays on.
  void Stop(bool withChildren = true);
  void Clear(bool withChildren = true);
  void Emit(int count);
  /// One more, as it is, in simulation space; nothing when there are too many.
  void Add(const Particle& particle) {
    if (particleCount() < main.maxParticles) particles_.push_back(particle);
  }

  /// Lets time pass by hand, beside the time that passes anyway. A restart begins anew, playing.
  void Simulate(float seconds, bool withChildren = true, bool restart = true,
                bool fixedTimeStep = true);

  /// Playing or paused with more to come, or with particles left.
  bool IsAlive(bool withChildren = true) const;
  bool isPlaying() const { return state_ == State::Playing; }
  /// Seconds by which its particles went on in the last frame, whatever drives them.
  float lastStep() const { return lastStep_; }

  int particleCount() const { return static_cast<int>(particles_.size()); }
  const std::vector<Particle>& Particles() const { return particles_; }
  /// To be changed where they are; until the next step.
  std::span<Particle> Edit() { return particles_; }
  /// Copies all particles; gives their number.
  int GetParticles(std::vector<Particle>& particles) const;
  /// Replaces all particles by the first `count` of these.
  void SetParticles(const std::vector<Particle>& particles, int count);
  void SetParticles(const std::vector<Particle>& particles) {
    SetParticles(particles, static_cast<int>(particles.size()));
  }
  float GetCurrentSize(const Particle& particle) const;
  Color32 GetCurrentColor(const Particle& particle) const;

  /// From simulation space into the world.
  Matrix4x4 SimulationToWorld() const;

  /// What hit that object in the last step; to be read in OnParticleCollision.
  std::vector<ParticleCollisionEvent> GetCollisionEvents(const GameObject& other) const;

  static void AdvanceAll();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  enum class State : std::uint8_t { Stopped, Playing, Paused };

  // Known to data as Play and Stop.
  void PlayAll() { Play(); }
  void StopAll() { Stop(); }

  template <class Work>
  void ForEach(bool withChildren, Work work);
  void Advance(float seconds);
  void Move(float seconds);
  void Emerge(float seconds);
  void EmitBursts(float from, float to);
  /// Spread over the last `seconds`, in which the object has moved by `way`.
  void Emit(int count, float seconds, Vector3 way);
  Particle Make();
  void Collide(float seconds);
  void TellHits();
  const Transform* Space() const;  ///< null for the world

  State state_ = State::Stopped;
  float delay_ = 0;   ///< seconds until it begins
  float passed_ = 0;  ///< seconds in this frame
  float lastStep_ = 0;
  float unborn_ = 0;  ///< shares of particles left over from the last step
  float unbornWay_ = 0;
  bool moved_ = false;  ///< lastPosition_ is known
  Vector3 lastPosition_;
  std::uint32_t turn_ = 0;  ///< whose collisions are looked for
  std::vector<Particle> particles_;
  std::vector<ParticleCollisionEvent> hits_;
  RandomStream random_;

  TYPE(ParticleSystem, Behaviour)
};

}  // namespace engine
