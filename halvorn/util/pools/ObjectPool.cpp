/*
 * Keeps one PrefabPool for each prefab and moves its instances between use, a short pending state
 * and the waiting list. The PooledObject on an instance ties it to its pool and tells whether it
 * is handed back; DespawnNow goes by it when it stores, holds or destroys the instance. Update
 * first ends the despawns that are due on two clocks, then stores pending instances, and last
 * makes prepared ones. Hooks run in the middle of this and may call the pool again, so DespawnNow
 * sets its flags before them.
 */
#include "halvorn/util/pools/ObjectPool.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/QuickCast.h"
#include "engine/base/Time.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Transform.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/core/TypeRegistry.h"

namespace halvorn {

DESCRIBE(PooledObject, FIELDS(destroyOnDespawn, ignoreParentDespawn))
DESCRIBE(ObjectPool, FIELDS(poolingDisabled))

namespace {

template <class Hook>
void Gather(const GameObject& object, std::vector<Ref<Hook>>& hooks) {
  const std::vector<Component*>& components = object.Components();
  for (std::size_t i = 1; i < components.size(); ++i)  // the first is the transform
    if (QuickCast<Hook>(*components[i])) hooks.push_back(Ref<Hook>::From(components[i]->Id()));
  for (const Transform* child : object.transform->Children()) Gather(*child->gameObject, hooks);
}

/// Calls the hooks of an instance, inactive ones included. The list is kept, so that spawning does
/// not allocate; hooks that spawn or despawn others have one of their own.
void CallHooks(const GameObject& instance, void (PoolHooks::*hook)()) {
  static std::vector<Ref<PoolHooks>> kept;
  // Taking the list out leaves an empty one for a nested call, which so can't change the list this
  // loop walks through.
  std::vector<Ref<PoolHooks>> hooks = std::exchange(kept, {});
  hooks.clear();
  Gather(instance, hooks);
  for (PoolHooks& it : Alive(hooks)) (it.*hook)();
  kept = std::move(hooks);
}

template <class T>
T TakeFirst(std::vector<T>& list) {
  T first = std::move(list.front());
  list.erase(list.begin());
  return first;
}

/// A copy that nothing has woken yet.
GameObject& CopyAsleep(GameObject& prefab, Ref<Transform> parent) {
  const bool wasActive = prefab.activeSelf();
  // The copy takes over the switch, so its Awake waits until somebody activates it.
  prefab.SetActive(false);
  const auto copy = Object::Instantiate(Ref(&prefab), parent);
  if (prefab.IsPrefab()) prefab.SetActive(wasActive);  // others instantiate it too
  return *copy;
}

/// Undoes what its last users did to its speed, its size and, below a new parent, to its place.
/// Rectangles are placed by whoever lays them out.
void PlaceAsNew(Transform& instance, const Transform& prefab) {
  if (const auto body = instance.GetComponent<Rigidbody>()) {
    body->SetVelocity({});
    body->SetAngularVelocity({});
  }
  instance.SetLocalScale(prefab.LocalScale());
  // A root keeps its old place until SpawnAt or the caller moves it.
  if (!instance.Parent() || RectTransform::Of(&instance)) return;
  instance.SetLocalPosition(prefab.LocalPosition());
  instance.SetLocalRotation(prefab.LocalRotation());
}

PooledObject& Mark(GameObject& instance, const std::shared_ptr<PrefabPool>& pool) {
  auto marker = instance.GetComponent<PooledObject>();
  if (!marker) marker = instance.AddComponent<PooledObject>();
  marker->pool = pool;
  marker->generation = pool->generation;
  return *marker;
}

}  // namespace

// ---- Pools -------------------------------------------------------------------------------------

ObjectPool::Pool ObjectPool::Find(Ref<GameObject> prefab) const {
  const auto found = pools_.find(prefab);
  return found == pools_.end() ? nullptr : found->second;
}

ObjectPool::Pool ObjectPool::FindOrCreate(GameObject& prefab) {
  Pool& known = pools_[&prefab];
  if (known) return known;
  // A pointer of its own, for a listener of PoolCreated might destroy the pool, and the reference
  // into the map would then dangle.
  const Pool pool = known = std::make_shared<PrefabPool>();
  pool->prefab = &prefab;
  pool->root = CreateRoot(prefab);
  PoolCreated.Raise(&prefab);
  return pool;
}

Ref<Transform> ObjectPool::CreateRoot(const GameObject& prefab) {
  return GameObject::Create(prefab.Name(), transform)->transform;
}

PooledObject& ObjectPool::CreateInstance(const Pool& pool, Ref<Transform> parent) {
  GameObject& instance = CopyAsleep(*pool->prefab, parent);
  PooledObject& marker = Mark(instance, pool);
  std::vector<Ref<PoolCreationHook>> hooks;
  Gather(instance, hooks);
  // The copy still sleeps here; activating it is left to the caller.
  for (PoolCreationHook& hook : Alive(hooks)) hook.OnPoolInstanceCreated(marker);
  return marker;
}

void ObjectPool::CreateInstance(Ref<GameObject> prefab, int count) {
  const auto self = Instance();
  if (!self || self->poolingDisabled) return;
  const Pool pool = self->FindOrCreate(*prefab);
  // The count is a total: with 3 waiting and a count of 5, two are made.
  while (static_cast<int>(pool->available.size()) < count) {
    PooledObject& marker = CreateInstance(pool, pool->root);
    marker.inPool = true;
    pool->available.push_back(&marker);
  }
}

void ObjectPool::Prepare(Ref<GameObject> prefab, int count) {
  if (const auto self = Instance(); self && prefab) self->preparations_.push_back({prefab, count});
}

void ObjectPool::PrepareSome() {
  // Two while frames take a fiftieth of a second; more in short ones, fewer in long ones.
  constexpr float kFrame = 0.02f;  // seconds
  const float length = std::max(Time::unscaledDeltaTime, 0.001f);
  // A frame of 0.016 seconds gives 2.5, cut to 2; one of 0.1 gives 0.4, raised to 1, so that
  // preparing goes on in slow frames too.
  const int most = static_cast<int>(Mathf::Clamp(2 * kFrame / length, 1.f, 8.f));
  for (int made = 0; made < most && !preparations_.empty();) {
    const auto [prefab, count] = preparations_.front();
    const auto pool = prefab ? FindOrCreate(*prefab) : nullptr;
    // A prefab that is gone counts as served, so its request is dropped and doesn't block those
    // behind it.
    const int waiting = pool ? static_cast<int>(pool->available.size()) : count;
    if (waiting >= count || poolingDisabled) {
      preparations_.erase(preparations_.begin());
    } else {
      // One more than are waiting, thus one new instance for each turn of the loop.
      CreateInstance(prefab, waiting + 1);
      ++made;
    }
  }
}

bool ObjectPool::HasPool(Ref<GameObject> prefab) { return Instance()->Find(prefab) != nullptr; }

/// Destroys all instances that nobody uses.
static void Empty(PrefabPool& pool) {
  // Takes the waiting instances along, since they hang below it. Pending ones still hang where
  // they were used and are destroyed one by one.
  Object::Destroy(pool.root->gameObject);
  for (const PooledObject& marker : Alive(pool.pending)) Object::Destroy(marker.gameObject);
  pool.root = nullptr;
  pool.available.clear();
  pool.pending.clear();
}

void ObjectPool::ClearPool(Ref<GameObject> prefab) {
  const Pool pool = Instance()->Find(prefab);
  if (!pool) return Log::Info("There is no pool to clear", prefab.Get());
  Empty(*pool);
  pool->root = Instance()->CreateRoot(*prefab);
  // An instance in use still has the old number, say 0 against 1 now, and DespawnNow destroys it
  // when it comes back.
  ++pool->generation;
}

void ObjectPool::DestroyPool(Ref<GameObject> prefab) {
  const Pool pool = Instance()->Find(prefab);
  if (!pool) return Log::Info("There is no pool to destroy", prefab.Get());
  Empty(*pool);
  // Instances in use still share the PrefabPool through their markers. Its root is empty now, by
  // which DespawnNow sees that the pool is gone.
  Instance()->pools_.erase(prefab);
}

// ---- Spawning ----------------------------------------------------------------------------------

Ref<GameObject> ObjectPool::Spawn(Ref<GameObject> prefab, Ref<Transform> parent, bool activate) {
  if (!prefab) {
    Log::Error("There is no prefab to spawn");
    return {};
  }
  if (prefab->activeInHierarchy())
    Log::Error("Prefabs are spawned, not objects of a scene", prefab.Get());
  const auto self = Instance();
  const Pool pool = self->FindOrCreate(*prefab);

  if (self->poolingDisabled) {
    GameObject& instance = CopyAsleep(*prefab, parent);
    // Marked even without pooling, so that handing it back works as usual; DespawnNow then
    // destroys it.
    Mark(instance, pool);
    instance.SetActive(activate);
    return &instance;
  }

  // Pending instances go first and are handed on as they are: no hooks run, and neither the parent
  // nor the activation asked for is applied.
  while (!pool->pending.empty()) {
    const Ref<PooledObject> marker = TakeFirst(pool->pending);
    if (!marker) continue;
    marker->inPool = false;
    return marker->gameObject;
  }

  while (!pool->available.empty()) {
    const Ref<PooledObject> marker = TakeFirst(pool->available);
    if (!marker) {
      Log::Info("An instance was destroyed in its pool", prefab.Get());
      continue;
    }
    GameObject& instance = *marker->gameObject;
    instance.transform->SetParent(parent, false);
    if (!parent) Scene::Move(instance, Scene::Active());
    // Only after SetParent, because the place is reset only below a parent.
    PlaceAsNew(*instance.transform, *prefab->transform);
    marker->inPool = false;
    // Handing back has raised it already. A PooledRef stamped at 0 finds 1 after the despawn and 2
    // after this spawn, so it stays invalid although inPool is false again.
    ++marker->useCount;
    instance.SetActive(activate);
    CallHooks(instance, &PoolHooks::OnSpawned);
    return &instance;
  }

  GameObject& instance = *CreateInstance(pool, parent).gameObject;
  instance.SetActive(activate);
  return &instance;
}

Ref<GameObject> ObjectPool::SpawnAt(Ref<GameObject> prefab, Vector3 position, Quaternion rotation) {
  const auto instance = Spawn(prefab);
  if (instance) instance->transform->SetPositionAndRotation(position, rotation);
  return instance;
}

// ---- Despawning --------------------------------------------------------------------------------

void ObjectPool::DespawnObject(Ref<GameObject> object) {
  if (const auto marker = object->GetComponent<PooledObject>()) return DespawnNow(*marker);
  Log::Error("It came from no pool and is destroyed", object.Get());
  Destroy(object);
}

void ObjectPool::End(Ref<GameObject> object) {
  const auto marker = object->GetComponent<PooledObject>();
  // A marker without a pool can come from a prefab that has the component itself and was
  // instantiated plainly.
  if (!marker || !marker->pool) return Destroy(object);
  if (!marker->inPool) DespawnNow(*marker);
}

void ObjectPool::Despawn(Ref<GameObject> object, float delay, bool realTime) {
  const auto marker = object->GetComponent<PooledObject>();
  if (!marker) {
    Log::Error("It came from no pool and will be destroyed", object.Get());
    return Destroy(object, delay);
  }
  if (marker->inPool) return;  // or it would vanish under its next user
  const auto self = Instance();
  // One entry at most for each marker; an earlier one would end the object at the old time.
  self->Unschedule(*marker);
  marker->despawnAt = (realTime ? Time::unscaledTime : Time::time) + std::max(delay, 0.f);
  marker->unscaledDespawn = realTime;
  Schedule& schedule = realTime ? self->unscaledDespawns_ : self->scaledDespawns_;
  // Behind entries with the same due time, so these end in the order they were asked for.
  const auto place =
      std::upper_bound(schedule.begin(), schedule.end(), marker->despawnAt,
                       [](float due, const ScheduledDespawn& other) { return due < other.due; });
  schedule.insert(place, {marker->despawnAt, marker});
}

void ObjectPool::Unschedule(PooledObject& marker) {
  // Below 0 there is no entry, which saves the search.
  if (marker.despawnAt < 0) return;
  marker.despawnAt = -1;
  std::erase_if(marker.unscaledDespawn ? unscaledDespawns_ : scaledDespawns_,
                [&](const ScheduledDespawn& it) { return it.marker == Ref(&marker); });
}

void ObjectPool::DespawnNow(PooledObject& marker, bool keepActive) {
  if (marker.inPool) return Log::Warning("It is in its pool already", &marker);
  const auto self = Instance();
  self->Unschedule(marker);
  // Set before any hook runs: a hook that hands the same object back again gets the warning above,
  // and the object isn't stored twice.
  marker.inPool = true;
  ++marker.useCount;

  GameObject& instance = *marker.gameObject;
  if (marker.destroyOnDespawn || self->poolingDisabled) {
    CallHooks(instance, &PoolHooks::OnDespawned);
    return Destroy(&instance);
  }
  const Pool& pool = marker.pool;
  if (!pool || !pool->root || !pool->prefab) {
    if (!TypeRegistry::IsShuttingDown())
      Log::Error("Its pool is gone, so it is destroyed", &marker);
    return Destroy(&instance);
  }
  if (pool->generation != marker.generation) return Destroy(&instance);
  if (!keepActive) return Store(marker);
  pool->pending.push_back(&marker);
  // Once for each instance, so a pool may be listed several times; the later turns then find
  // nothing pending.
  self->pendingPools_.push_back(pool);
}

/// Puts an instance away until it is needed again.
void ObjectPool::Store(PooledObject& marker) {
  GameObject& instance = *marker.gameObject;
  // The hooks see the instance still active and in its last place. It joins the waiting list only
  // at the end, so a hook that spawns the same prefab can't be given this very instance.
  CallHooks(instance, &PoolHooks::OnDespawned);
  instance.SetActive(false);
  instance.transform->SetParent(marker.pool->root, false);
  marker.pool->available.push_back(&marker);
}

void ObjectPool::DespawnChildren(Ref<GameObject> object) {
  std::vector<Ref<PooledObject>> markers = object->GetComponentsInChildren<PooledObject>(true);
  std::erase_if(markers, [](const auto& it) { return it->ignoreParentDespawn || it->inPool; });
  // All out of the way first: one may hang on another, and the object may be dying.
  for (PooledObject& marker : Alive(markers)) {
    // Those without a usable pool stay where they are; DespawnNow destroys them below.
    if (!marker.pool || !marker.pool->root) continue;
    marker.gameObject->SetActive(false);
    marker.transform->SetParent(marker.pool->root, false);
  }
  // Asked again, since the hooks of one may have handed back another.
  for (PooledObject& marker : Alive(markers))
    if (!marker.inPool) DespawnNow(marker);
}

void ObjectPool::GiveUpChildren(const GameObject& object) {
  for (const auto& marker : object.GetComponentsInChildren<PooledObject>(true))
    marker->destroyOnDespawn = true;
}

// ---- Every frame -------------------------------------------------------------------------------

void ObjectPool::Update() {
  // Due despawns and pending returns come before preparing, so that PrepareSome counts what has
  // just come back and makes fewer.
  ProcessDespawns(unscaledDespawns_, Time::unscaledTime);
  ProcessDespawns(scaledDespawns_, Time::time);
  // The number is taken beforehand: pools that hooks add meanwhile wait for the next frame.
  for (std::size_t left = pendingPools_.size(); left > 0; --left)
    ReturnPending(TakeFirst(pendingPools_)->prefab);
  PrepareSome();
}

void ObjectPool::ProcessDespawns(Schedule& schedule, float now) {
  // Strictly earlier, so a delay of 0 ends only once the clock has moved on. The list is sorted,
  // so the first entry that isn't due stops the loop. Each is taken out before its despawn, whose
  // hooks may change the schedule.
  while (!schedule.empty() && (!schedule.front().marker || schedule.front().due < now)) {
    const Ref<PooledObject> marker = TakeFirst(schedule).marker;
    if (!marker) continue;
    marker->despawnAt = -1;
    DespawnNow(*marker);
  }
}

void ObjectPool::ReturnPending(Ref<GameObject> prefab) {
  const Pool pool = Instance()->Find(prefab);
  if (!pool || Instance()->poolingDisabled) return;
  // One by one: a hook may fail, and the others then follow in the next frame.
  for (std::size_t left = pool->pending.size(); left > 0 && !pool->pending.empty(); --left)
    if (const Ref<PooledObject> marker = TakeFirst(pool->pending)) Store(*marker);
}

}  // namespace halvorn
