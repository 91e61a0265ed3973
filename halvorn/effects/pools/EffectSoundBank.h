#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace halvorn {

/// One of these sounds, a little different each time.
struct EffectSound {
  std::vector<Ref<AudioClip>> clips;
  float interval = 0;      ///< seconds after any other of its kind
  float lowestPitch = 1;   ///< up to 1
  float lowestVolume = 1;  ///< up to 1
  float minDistance = 5;   ///< metres, up to which it is heard in full
};

/// What is heard of an effect that lasts.
struct SustainedSound {
  Ref<AudioClip> start, loop, end;
};

/// The sounds of the effects on show, by their numbers. Each is an object of the pool.
class EffectSoundBank : public SingletonBehaviour<EffectSoundBank> {
 public:
  Ref<GameObject> audioSourcePrefab;  ///< one of the pool's effects
  std::vector<EffectSound> shots, impacts;
  std::vector<SustainedSound> sustained;

  void PlayShot(int effect, Vector3 position) { Play(shots, effect, shotTimer_, position); }
  void PlayImpact(int effect, Vector3 position) { Play(impacts, effect, impactTimer_, position); }
  /// The part that lasts moves along with `on`, until its end or until nobody fires any more.
  void PlaySustainStart(int effect, Vector3 position, Ref<Transform> on);
  void PlaySustainEnd(int effect, Vector3 position);

 protected:
  void Update() override;

 private:
  void Play(const std::vector<EffectSound>& sounds, int effect, float& timer, Vector3 position);
  Ref<AudioSource> Sound(Ref<AudioClip> clip, Vector3 position, Ref<Transform> on,
                         float lowest) const;

  // Seconds since the last one.
  float shotTimer_ = Mathf::kInfinity, impactTimer_ = Mathf::kInfinity;
  Ref<AudioSource> lasting_;

  TYPE(EffectSoundBank, SingletonBehaviour<EffectSoundBank>)
};

/// Hands a sound back to the pool: after a while, or when nobody fires any more if it repeats.
class PooledSoundReturn : public Behaviour {
 public:
  float returnDelay = 0;  ///< seconds

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void OnDelayElapsed();
  void ReturnToPool();

  Ref<AudioSource> source_;
  int timerId_ = -1;

  TYPE(PooledSoundReturn, Behaviour)
};

}  // namespace halvorn
