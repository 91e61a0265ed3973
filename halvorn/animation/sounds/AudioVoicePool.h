#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/core/BindingReceiver.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace halvorn {

class AudioVoicePool;

/// One of the sources of a pool. Its object is inactive while it rests.
class PooledVoice : public Behaviour {
 public:
  // Set by its pool.
  Ref<AudioVoicePool> pool;
  Ref<AudioSource> source;

  Ref<Transform> followTarget;  ///< it goes with it, until its sound ends
  Vector3 followOffset;         ///< in the target's space
  float importance = 0;
  bool isActive = false;  ///< between the start of a sound and its end
  float startTime = 0;    ///< seconds into the clip
  float stopTime = 0;     ///< the same; 0 or less plays to its end

  void Play(Ref<AudioClip> clip, float importance, float startTime, float stopTime);
  /// The lowest one plays the next sound. A resting one is always lower than one that plays.
  float Score() const;

 protected:
  void Update() override;

 private:
  void Rest();

  TYPE(PooledVoice, Behaviour)
};

/// A few voices for many short sounds. A new one takes the voice that matters least: far away,
/// unimportant, nearly over.
class AudioVoicePool : public Behaviour {
 public:
  int voiceCount = 20;
  Ref<AudioSource> template_;  ///< "template" in data: how loud they are and how far they reach
  Ref<Transform> listener;     ///< none for the player's ears
  float distanceWeight = 1;    ///< importance that a metre costs
  float progressWeight = 1;    ///< importance that the end of a sound has lost

  std::vector<Ref<PooledVoice>> voices;  ///< those that matter most first
  Vector3 listenerPosition;

  static inline Static<Ref<AudioVoicePool>> defaultPool;  ///< the first that woke

  /// Gives none when there are no voices.
  Ref<PooledVoice> PlayAt(Vector3 position, Ref<AudioClip> clip, float importance = 1,
                          float startTime = 0, float stopTime = -1);
  Ref<PooledVoice> PlayAttached(Ref<Transform> target, Vector3 offset, Ref<AudioClip> clip,
                                float importance = 1, float startTime = 0, float stopTime = -1);
  /// -1 when `a` matters more, 1 when `b` does.
  static int CompareVoices(const PooledVoice& a, const PooledVoice& b);

 protected:
  void Awake() override;
  void Update() override;

 private:
  Ref<PooledVoice> Take();
  void SortVoices();

  TYPE(AudioVoicePool, Behaviour)
};

/// Plays its clip where it is, through a pool.
class PooledSoundTrigger : public Behaviour, public BindingReceiver {
 public:
  Ref<AudioVoicePool> pool;  ///< none for the default one
  Ref<AudioClip> clip;
  float startTime = 0;  ///< seconds into the clip
  float stopTime = -1;  ///< the same; -1 plays to its end
  float volume = 1;

  void Play();
  void Receive() override { Play(); }

 private:
  TYPE(PooledSoundTrigger, Behaviour)
};

}  // namespace halvorn
