/*
 * Hands out copies of prefabs up to a limit for each, and takes them back. Open enters a pool in a
 * map by name, where Find looks it up, and has ObjectPool make copies ahead. Spawn and SpawnSound
 * both go through Take, which counts what is out in out_ and refuses beyond the limit; Despawn
 * searches the same lists. EffectPoolContainer builds pools from a library, and PresetEffectPool
 * adds a list for each clip behind those of the effects.
 */
#include "halvorn/effects/pools/EffectPool.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

RECORD(PooledEffect, prefab, preloadCount, maxCount)
RECORD(EffectPoolDefinition, poolName, effects, spawnMessage, despawnMessage, spreadPreload,
       warnForeignPrefab)
DESCRIBE(EffectPool, FIELDS(definition))
DESCRIBE(EffectPoolLibrary, FIELDS(definitions))
DESCRIBE(EffectPoolContainer, FIELDS(library), MUST_HAVE(library))
DESCRIBE(PresetEffectPool, FIELDS(audioPrefab, presetClips, clipCounts))

Ref<EffectPool> EffectPool::Find(const std::string& name) {
  const auto found = poolsByName_->find(name);
  return found == poolsByName_->end() ? nullptr : found->second;
}

// Goes by definition, which must be filled in before. A later pool of the same name takes the
// earlier one's place in the map.
void EffectPool::Open() {
  (*poolsByName_)[definition.poolName] = this;
  // Only grows: what is already out stays counted, even in lists that Take added.
  out_.resize(std::max(out_.size(), definition.effects.size()));
  for (const PooledEffect& effect : definition.effects) {
    // Either count is enough, since Spawn takes the larger as the limit: 3 made ahead and a
    // maxCount of 0 let 3 out.
    if (effect.prefab && effect.preloadCount <= 0 && effect.maxCount <= 0)
      Log::Warning(Text(effect.prefab->Name(), " never appears: its counts are 0"), this);
    if (!effect.prefab || effect.preloadCount <= 0) continue;
    if (definition.spreadPreload)
      ObjectPool::Prepare(effect.prefab, effect.preloadCount);
    else
      ObjectPool::CreateInstance(effect.prefab, effect.preloadCount);
  }
}

int EffectPool::IndexOf(Ref<GameObject> prefab) const {
  const auto found = std::ranges::find(definition.effects, prefab, &PooledEffect::prefab);
  // An entry without a prefab would match an empty argument, hence the test of prefab itself.
  if (!prefab || found == definition.effects.end()) return -1;
  return static_cast<int>(found - definition.effects.begin());
}

Ref<GameObject> EffectPool::Spawn(Ref<GameObject> prefab, Vector3 position, Quaternion rotation,
                                  Ref<Transform> parent) {
  const int index = IndexOf(prefab);
  if (index >= 0) {
    const PooledEffect& effect = definition.effects[index];
    return Take(index, std::max(effect.maxCount, effect.preloadCount), prefab, position, rotation,
                parent);
  }
  if (definition.warnForeignPrefab)
    Log::Warning(Text(prefab ? prefab->Name() : "Nothing", " is no effect of ", Name()), this);
  return {};
}

Ref<GameObject> EffectPool::Take(int list, int limit, Ref<GameObject> prefab, Vector3 position,
                                 Quaternion rotation, Ref<Transform> parent) {
  if (list >= std::ssize(out_)) out_.resize(list + 1);  // asked before it has opened
  // References that no longer hold go first, so that a copy that left without Despawn doesn't keep
  // its place.
  std::erase_if(out_[list], [](const auto& instance) { return !instance.IsValid(); });
  if (std::ssize(out_[list]) >= limit) return {};
  // The copy gets its place, its parent and its entry in the list before SetActive, so that what
  // runs then finds it where it belongs, and Despawn already knows it. The message comes last.
  const auto instance = ObjectPool::Spawn(prefab, {}, false);
  instance->transform->SetPositionAndRotation(position, rotation);
  instance->transform->SetParent(parent);
  out_[list].emplace_back(Ref<Transform>(instance->transform));
  instance->SetActive(true);
  instance->BroadcastMessage(definition.spawnMessage);
  return instance;
}

Ref<AudioSource> EffectPool::SpawnWithClip(Ref<GameObject> prefab, Ref<AudioClip> clip,
                                           Vector3 position, Ref<Transform> parent) {
  const auto instance = Spawn(prefab, position, Quaternion::Identity, parent);
  const auto source = instance ? instance->GetComponent<AudioSource>() : nullptr;
  if (source) source->clip = clip;
  return source;
}

bool EffectPool::Despawn(Ref<GameObject> instance) {
  for (auto& instances : out_) {
    const auto found = std::ranges::find_if(instances, [&](const auto& it) {
      return it.IsValid() && it.Target()->gameObject == instance.Get();
    });
    if (found == instances.end()) continue;
    // Off the list before the message goes out: a receiver that calls Despawn again gets false,
    // and the copy isn't handed back twice.
    instances.erase(found);
    instance->BroadcastMessage(definition.despawnMessage);
    ObjectPool::DespawnObject(instance);
    return true;
  }
  return false;
}

void EffectPoolContainer::Awake() {
  if (!library) return;
  for (const EffectPoolDefinition& definition : library->definitions) {
    const auto pool =
        GameObject::Create(definition.poolName, transform)->AddComponent<EffectPool>();
    pool->definition = definition;
    pool->Open();
    pools_.push_back(pool);
  }
}

void PresetEffectPool::Start() {
  EffectPool::Start();
  // Clips without a count get 0 and are never heard; counts beyond the clips are dropped.
  clipCounts.resize(presetClips.size());
  int count = 0;
  for (std::size_t i = 0; i < presetClips.size(); ++i) {
    count += clipCounts[i];
    if (presetClips[i] && (!audioPrefab || clipCounts[i] <= 0))
      Log::Warning(Text(presetClips[i]->Name(), " is never heard: ",
                        audioPrefab ? "its count is 0" : "there is no audioPrefab"),
                   this);
  }
  if (audioPrefab) ObjectPool::CreateInstance(audioPrefab, count);
}

Ref<AudioSource> PresetEffectPool::SpawnSound(Ref<AudioClip> clip, Vector3 position,
                                              Ref<Transform> parent) {
  const auto index = std::ranges::find(presetClips, clip) - presetClips.begin();
  if (!audioPrefab || index >= std::ssize(presetClips) || index >= std::ssize(clipCounts))
    return {};
  // With 4 effects, the clip at index 2 has list 6. Open makes room for the effects alone, so Take
  // adds this list when it is first needed.
  const auto list = std::ssize(definition.effects) + index;
  const auto instance = Take(static_cast<int>(list), clipCounts[index], audioPrefab, position,
                             Quaternion::Identity, parent);
  const auto source = instance ? instance->GetComponent<AudioSource>() : nullptr;
  if (source) source->clip = clip;
  return source;
}

}  // namespace halvorn
