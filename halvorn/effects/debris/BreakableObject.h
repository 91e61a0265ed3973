#pragma once

#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioClip;
class AudioSource;
class Rigidbody;
}  // namespace engine

namespace halvorn {

/// What is left of something fragile: pieces that somebody has shaped, each with a body. Whenever
/// it is switched on they stand where they belong and fly apart, and sink away one by one. For
/// things whose own shape is enough there is Debris.
class BreakableObject : public Behaviour {
 public:
  float radius = 2;                         ///< metres that the push reaches
  float force = 10;                         ///< newtons in the middle, for a step of physics
  float upwardsModifier = 1;                ///< metres that the push comes from below
  std::vector<Ref<AudioClip>> breakSounds;  ///< one of them is heard
  float pitchMin = 0.8f, pitchMax = 1.2f;
  float lifetime = 5;  ///< seconds; pieces are gone by the end of its second half

 protected:
  void Awake() override;
  void OnEnable() override;
  void FixedUpdate() override;
  void Update() override;

 private:
  struct Piece {
    Ref<Rigidbody> body;
    Vector3 restPosition;  ///< in its parent
    Quaternion restRotation;
    float end = 0;    ///< seconds
    float depth = 0;  ///< metres that it sinks before that
  };
  static void SetSolid(const Piece& piece, bool solid);
  void Sink(Piece& piece) const;
  void PlaySound();

  std::vector<Piece> pieces_;
  Ref<AudioSource> source_;
  float elapsed_ = 0;
  bool isWhole_ = false;

  TYPE(BreakableObject, Behaviour)
};

}  // namespace halvorn
