/*
 * Keeps a list of inactive copies for each prefab and walks round it with an index, so that taking
 * one normally creates nothing. Copies are changed when made so that they end by deactivating,
 * which keeps them for their next turn. The static calls go to the instance that woke last, so one
 * has to be awake before they are used.
 */
#include "halvorn/effects/movers/CloneRing.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/ParticleAutoDisposer.h"
#include "halvorn/effects/PooledParticleDespawner.h"
#include "halvorn/lighting/lamps/LightIntensityFade.h"

namespace halvorn {

DESCRIBE(CloneRing, FIELDS(prefabs, counts))

void CloneRing::Awake() {
  if (*instance_)
    Log::Warning(Text("The clone ring on \"", Name(), "\" takes the place of the one on \"",
                      Instance()->Name(), "\""),
                 this);
  instance_ = this;
}

void CloneRing::Start() {
  // A list of counts shorter than the prefabs throws here; a prefab listed twice gets both counts.
  for (std::size_t i = 0; i < prefabs.size(); ++i) Prepare(prefabs[i], counts.at(i));
  isReady_ = true;
}

static Ref<GameObject> MakeLastingCopy(Ref<GameObject> prefab) {
  const auto copy = Object::Instantiate(prefab);
  copy->SetActive(false);
  // They are needed again when they are through, wherever they would go then.
  for (const auto& ender : copy->GetComponentsInChildren<PooledParticleDespawner>(true)) {
    // Added before the next loop, which sets it to deactivate like the others.
    ender->gameObject->AddComponent<ParticleAutoDisposer>();
    Object::Destroy(ender);
  }
  for (const auto& ender : copy->GetComponentsInChildren<ParticleAutoDisposer>(true))
    ender->deactivateInsteadOfDestroy = true;
  for (const auto& fade : copy->GetComponentsInChildren<LightIntensityFade>(true))
    fade->destroyWhenDone = false;
  return copy;
}

void CloneRing::Populate(Ref<GameObject> prefab, int count) {
  Copies& copies = copies_[prefab];
  for (int i = 0; i < count; ++i) copies.all.push_back(MakeLastingCopy(prefab));
}

static std::string Describe(Ref<GameObject> prefab) {
  return Text("no copies of \"", prefab ? prefab->Name() : "", "\" (", prefab.Id().slot, ")");
}

Ref<GameObject> CloneRing::TakeNext(Ref<GameObject> prefab, bool activate) {
  const auto found = copies_.find(prefab);
  // Preparing with a count of 0 leaves an empty list, which would mean a division by zero below.
  if (found == copies_.end() || found->second.all.empty()) {
    Log::Error(Text("The clone ring has ", Describe(prefab)), this);
    return {};
  }
  Copies& copies = found->second;
  // A reference into the list, so a copy made anew below also takes this place in the ring.
  Ref<GameObject>& copy = copies.all[copies.next];
  copies.next = (copies.next + 1) % copies.all.size();
  if (!copy) copy = MakeLastingCopy(prefab);  // it hung on something that is gone
  if (activate) copy->SetActive(true);
  return copy;
}

bool CloneRing::Remove(Ref<GameObject> prefab) {
  const auto found = copies_.find(prefab);
  if (found == copies_.end()) {
    Log::Warning(Text("The clone ring can't remove what it hasn't: ", Describe(prefab)), this);
    return false;
  }
  for (const auto& copy : found->second.all) Destroy(copy);
  copies_.erase(found);
  return true;
}

}  // namespace halvorn
