#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/base/Static.h"
#include "halvorn/util/pools/PooledObject.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace halvorn {

/// One effect that a pool hands out.
struct PooledEffect {
  Ref<GameObject> prefab;
  int preloadCount = 0;  ///< copies made ahead
  int maxCount = 0;      ///< that are out at a time, at most; never less than were made ahead
};

/// What a pool holds, and how it behaves.
struct EffectPoolDefinition {
  std::string poolName = "Effects";
  std::vector<PooledEffect> effects;
  // Operations of the instance, or of what is below it, that are called when it comes and goes.
  std::string spawnMessage = "OnEffectSpawned", despawnMessage = "OnEffectDespawned";
  bool spreadPreload = true;  ///< makes a few copies in each frame instead of all at once
  bool warnForeignPrefab = false;
};

/// A choice of effects with a limit for each. They come from ObjectPool, as everything that is
/// needed often and briefly; here they are told, too, when they come and go.
class EffectPool : public Behaviour {
 public:
  EffectPoolDefinition definition;

  /// Where others find it; none while there is no such pool.
  static Ref<EffectPool> Find(const std::string& name = "Effects");

  /// Makes its copies, and lets itself be found. A pool that stands in a scene does so by itself.
  void Open();

  /// None for what isn't in the pool, and when so many are out already. Without a parent it stands
  /// in the scene.
  Ref<GameObject> Spawn(Ref<GameObject> prefab, Vector3 position,
                        Quaternion rotation = Quaternion::Identity, Ref<Transform> parent = {});
  /// One that sounds: its source has the clip, and is to be started.
  Ref<AudioSource> SpawnWithClip(Ref<GameObject> prefab, Ref<AudioClip> clip, Vector3 position,
                                 Ref<Transform> parent = {});
  /// False when it isn't out, or is none of this pool's.
  bool Despawn(Ref<GameObject> instance);

  bool Contains(Ref<GameObject> prefab) const { return IndexOf(prefab) >= 0; }

 protected:
  void Start() override { Open(); }

  /// One more for a list of which so many may be out; none if they are.
  Ref<GameObject> Take(int list, int limit, Ref<GameObject> prefab, Vector3 position,
                       Quaternion rotation, Ref<Transform> parent);

  /// What is out, by effect; pools of other things than effects add lists of their own.
  std::vector<std::vector<PooledRef<Transform>>> out_;

 private:
  int IndexOf(Ref<GameObject> prefab) const;

  static inline Static<std::unordered_map<std::string, Ref<EffectPool>>> poolsByName_;

  TYPE(EffectPool, Behaviour)
};

/// Definitions of pools, for containers.
class EffectPoolLibrary : public Asset {
 public:
  std::vector<EffectPoolDefinition> definitions;

  TYPE(EffectPoolLibrary, Asset)
};

/// Makes the pools of a library, each on an object below it.
class EffectPoolContainer : public Behaviour {
 public:
  Ref<EffectPoolLibrary> library;

  const std::vector<Ref<EffectPool>>& Pools() const { return pools_; }

 protected:
  void Awake() override;

 private:
  std::vector<Ref<EffectPool>> pools_;  ///< in the library's order

  TYPE(EffectPoolContainer, Behaviour)
};

/// A pool that also knows sounds, so many of each at a time. Who comes too late isn't heard.
class PresetEffectPool : public EffectPool {
 public:
  Ref<GameObject> audioPrefab;  ///< carries a source
  std::vector<Ref<AudioClip>> presetClips;
  std::vector<int> clipCounts;  ///< of each clip

  /// The source with its clip, to be started; none when all of them are out.
  Ref<AudioSource> SpawnSound(Ref<AudioClip> clip, Vector3 position, Ref<Transform> parent = {});

 protected:
  void Start() override;

 private:
  TYPE(PresetEffectPool, EffectPool)
};

}  // namespace halvorn
