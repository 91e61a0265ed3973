/*
 * Keeps the lists of living components and assets, sends behaviours their life messages, runs the
 * four passes and ends objects. Switching a tree sets all flags in Mark, then Tell passes the
 * behaviours to Enter or Leave, which put them into the pass lists or take them out; Run walks
 * these lists after the pending Starts. Killing sends the last messages, takes components off
 * their class lists and buries the objects in `dead`, where their memory stays until FreeDead.
 * Since a message may call back into this code, flags are set before sending and state is tested
 * again afterwards.
 */
#include "engine/scene/Life.h"

#include <algorithm>
#include <iterator>
#include <typeinfo>
#include <unordered_map>

#include "engine/base/Time.h"
#include "engine/scene/Messenger.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

struct Condemned {
  Ref<Object> target;
  double due;
};

// Never destroyed, since objects may be left, or end, after the statics of this library.
using Kin = std::vector<Component*>;  // living components of one class, in no order
// Entries are not erased, and a map's values keep their address when it grows, so searches can
// hold pointers to these lists.
auto& everything = *new std::unordered_map<const std::type_info*, Kin>;
std::size_t componentCount = 0;

// Whoever looks for a type asks each class once.
struct Search {
  std::vector<Kin*> found;
  std::vector<Kin*> open;  // not asked yet
};
// Keyed by the test itself. One component answers for its whole class, so a test must look at
// nothing but the type.
auto& searches = *new std::unordered_map<bool (*)(Component*), Search>;
auto& assets = *new std::vector<Asset*>;
std::uint64_t nextSerial = 1;
std::vector<Condemned> condemned;
auto& dead = *new std::vector<Object*>;  // ended; freed when no call can be on the stack

// Behaviours that override each pass, in order of enabling. Places of those that left are null.
struct PassList {
  std::vector<Behaviour*> members;
  bool holes = false;
};
PassList passes[4];
constexpr MessageIndex kPassMessage[] = {MessageIndex::FixedUpdate, MessageIndex::Update,
                                         MessageIndex::LateUpdate, MessageIndex::OnGUI};
std::vector<Ref<Behaviour>> waitingForStart;
bool isOver = false;  // the game ends: what last messages still make never wakes up

constexpr std::uint64_t kListed = Bit(MessageIndex::Start) | Bit(MessageIndex::FixedUpdate) |
                                  Bit(MessageIndex::Update) | Bit(MessageIndex::LateUpdate) |
                                  Bit(MessageIndex::OnGUI);
/// Those that follow from being switched on or off.
constexpr std::uint64_t kSwitched =
    kListed | Bit(MessageIndex::Awake) | Bit(MessageIndex::OnEnable) | Bit(MessageIndex::OnDisable);

bool IsAlive(const Tracked& target) { return Slots::Find(target.Id()); }

void GatherObjects(GameObject& root, std::vector<GameObject*>& found) {
  found.push_back(&root);
  for (Transform* child : root.transform->Children()) GatherObjects(*child->gameObject, found);
}

}  // namespace

// ---- The list of all components ----------------------------------------------------------------

void Life::Add(Component& component) {
  component.messages_ = component.Type().messages;
  component.serial_ = nextSerial++;
  // The component must be fully built: during a base constructor typeid would name the base and
  // choose the wrong list.
  const auto [entry, isNew] = everything.try_emplace(&typeid(component));
  Kin& kin = entry->second;
  if (isNew)
    for (auto& [isMeant, search] : searches) search.open.push_back(&kin);
  component.place_ = static_cast<std::uint32_t>(kin.size());
  kin.push_back(&component);
  ++componentCount;
}

void Life::Remove(Component& component) {
  Kin& kin = everything[&typeid(component)];
  // The last one fills the gap: with places 0 to 3, removing 1 moves 3 there. This costs the list
  // its order, hence the sort by serial in AllComponents.
  kin[component.place_] = kin.back();
  kin.back()->place_ = component.place_;
  kin.pop_back();
  --componentCount;
}

void Life::Add(Asset& asset) {
  asset.place_ = static_cast<std::uint32_t>(assets.size());
  assets.push_back(&asset);
}

void Life::Remove(Asset& asset) {
  assets[asset.place_] = assets.back();
  assets[asset.place_]->place_ = asset.place_;
  assets.pop_back();
}

/// Of those that are last in their classes, the youngest; null when nobody is left.
static const Component* LastOfAll() {
  const Component* last = nullptr;
  for (const auto& [type, kin] : everything)
    if (!kin.empty() && (!last || Life::IsOlder(*last, *kin.back()))) last = kin.back();
  return last;
}

std::size_t Object::ComponentCount() { return componentCount; }

static const std::vector<Kin*>& FindKin(bool (*isMeant)(Component*)) {
  const auto [entry, isNew] = searches.try_emplace(isMeant);
  Search& search = entry->second;
  if (isNew)
    for (auto& [type, kin] : everything) search.open.push_back(&kin);
  // A class without living components can't be asked yet and stays open. Once it has one, its
  // first member decides, and the class leaves the open list for good.
  std::erase_if(search.open, [&](Kin* kin) {
    if (!kin->empty() && isMeant(kin->front())) search.found.push_back(kin);
    return !kin->empty();
  });
  return search.found;
}

std::vector<Ref<Component>> Life::FindClasses(bool (*isMeant)(Component*)) {
  std::vector<Ref<Component>> found;
  for (const Kin* kin : FindKin(isMeant)) found.insert(found.end(), kin->begin(), kin->end());
  return found;
}

std::vector<Ref<Asset>> Life::AssetsFromFiles() {
  std::vector<Ref<Asset>> found;
  for (Asset* asset : assets)
    if (!asset->Path().empty()) found.push_back(asset);
  return found;
}

std::vector<Component*> Object::AllComponents(bool (*isMeant)(Component*), bool includeInactive) {
  std::vector<Component*> found;
  for (const Kin* kin : FindKin(isMeant))
    std::copy_if(kin->begin(), kin->end(), std::back_inserter(found), [&](Component* component) {
      const GameObject& object = *component->gameObject;
      return !object.IsPrefab() && (includeInactive || object.activeInHierarchy());
    });
  std::sort(found.begin(), found.end(), [](auto* a, auto* b) { return Life::IsOlder(*a, *b); });
  return found;
}

// ---- Coming and going --------------------------------------------------------------------------

void Life::SetActive(GameObject& root, bool active) {
  if (root.isPrefab_ || root.activeInHierarchy_ == active) return;
  // Objects are switched all the time, so the list is kept; what a message switches has its own.
  static std::vector<Ref<Behaviour>> kept;
  std::vector<Ref<Behaviour>> told = std::exchange(kept, {});
  told.clear();
  Mark(root, active, told);
  Tell(told, active);
  kept = std::move(told);
}

void Life::EnterScene(const std::vector<GameObject*>& roots, Scene& scene) {
  std::vector<GameObject*> objects;
  for (GameObject* root : roots) GatherObjects(*root, objects);
  // No object may still count as a prefab when messages go out, since SetActive ignores prefabs.
  // The roots are also marked before Tell, so an Awake in the first tree finds the others switched
  // on.
  for (GameObject* object : objects) object->isPrefab_ = false;

  std::vector<Ref<Behaviour>> told;
  for (GameObject* root : roots) {
    Scene::Move(*root, scene);
    if (root->activeSelf_) Mark(*root, true, told);
  }
  Tell(told, true);
}

/// All flags first, then the messages, since these may change anything.
void Life::Mark(GameObject& object, bool active, std::vector<Ref<Behaviour>>& told) {
  object.activeInHierarchy_ = active;
  for (Component* component : object.components_) {
    if (!component->isBehaviour_) continue;
    auto& behaviour = static_cast<Behaviour&>(*component);
    // Only those with a switching message or with hosts_ set need Tell. The rest, say a class with
    // just OnTriggerEnter, have nothing to be sent or enlisted, so their flags are settled here.
    if (behaviour.hosts_ || behaviour.messages_ & kSwitched) {
      told.push_back(&behaviour);
    } else {
      behaviour.awoken_ |= active;
      behaviour.live_ = active && behaviour.enabled_;
    }
  }
  for (Transform* child : object.transform->Children())
    if (child->gameObject->activeSelf_) Mark(*child->gameObject, active, told);
}

void Life::Tell(const std::vector<Ref<Behaviour>>& told, bool active) {
  for (Behaviour& behaviour : Alive(told)) {
    if (active) {
      Enter(behaviour);
    } else if (!behaviour.gameObject->activeInHierarchy_) {
      Leave(behaviour);
      // Routines end when the object goes inactive. SetEnabled(false) calls Leave alone, which
      // doesn't stop them.
      if (std::exchange(behaviour.hosts_, false)) Routines::StopAll(behaviour);
    }
  }
}

void Life::Enter(Behaviour& it) {
  if (!it.gameObject->activeInHierarchy_ || it.ended_ || isOver) return;
  if (!it.awoken_) {
    it.awoken_ = true;
    Messenger::SendTo<&Messenger::Awake>(it, MessageIndex::Awake);
  }
  // Awake may have disabled, switched off or destroyed its own component, or a nested call may
  // have enabled it already; in each case OnEnable is not due here.
  if (!it.enabled_ || it.live_ || !IsAlive(it) || !it.gameObject->activeInHierarchy_) return;
  it.live_ = true;
  // Enlisting comes first, so that Leave can take it out again if OnEnable disables its own
  // component.
  Enlist(it);
  Messenger::SendTo<&Messenger::OnEnable>(it, MessageIndex::OnEnable);
}

void Life::Leave(Behaviour& it) {
  if (!it.live_) return;
  it.live_ = false;
  Delist(it);
  Messenger::SendTo<&Messenger::OnDisable>(it, MessageIndex::OnDisable);
}

void Life::Enlist(Behaviour& it) {
  const std::uint64_t messages = it.messages_;
  if (!(messages & kListed)) return;
  // Being switched off and on before the first Start queues it twice; RunStarts skips the second
  // entry by started_.
  if (!it.started_ && messages & Bit(MessageIndex::Start)) waitingForStart.push_back(&it);
  for (int pass = 0; pass < Behaviour::kPasses; ++pass) {
    if (!(messages & Bit(kPassMessage[pass]))) continue;
    passes[pass].members.push_back(&it);
    // The place is stored plus one, the size after the push, as 0 means not in the list.
    it.passPlace_[pass] = static_cast<std::uint32_t>(passes[pass].members.size());
  }
}

void Life::Delist(Behaviour& it) {
  if (!(it.messages_ & kListed)) return;
  for (int pass = 0; pass < Behaviour::kPasses; ++pass) {
    const std::uint32_t place = std::exchange(it.passPlace_[pass], 0);
    if (!place) continue;
    // Erasing would shift the entries under a Run that is walking the list; Run closes the gaps
    // when it is through.
    passes[pass].members[place - 1] = nullptr;
    passes[pass].holes = true;
  }
}

// ---- The passes --------------------------------------------------------------------------------

void Life::RunStarts() {
  // Start may enable others, which join this list and get their Start in the same loop. Hence the
  // index and the size read anew each time.
  for (std::size_t i = 0; i < waitingForStart.size(); ++i) {
    Behaviour* it = waitingForStart[i].Get();
    // One that is off now is dropped; Enlist queues it again when it comes back.
    if (!it || !it->live_ || it->started_) continue;
    it->started_ = true;
    Messenger::SendTo<&Messenger::Start>(*it, MessageIndex::Start);
  }
  waitingForStart.clear();
}

template <Life::Pass pass>
void Life::Run() {
  RunStarts();
  PassList& list = passes[pass];
  const Component* const outer = Messenger::running;
  // The end is fixed beforehand: whoever is enabled during the pass waits for the next one, where
  // RunStarts gives it its Start first.
  for (std::size_t i = 0, end = list.members.size(); i < end; ++i) {
    Behaviour* it = list.members[i];
    if (!it) continue;
    Messenger::running = it;
    try {
      if constexpr (pass == kFixedUpdate) it->FixedUpdate();
      if constexpr (pass == kUpdate) it->Update();
      if constexpr (pass == kLateUpdate) it->LateUpdate();
      if constexpr (pass == kGui) it->OnGUI();
    } catch (...) {
      Messenger::Failed(*it, kPassMessage[pass]);
    }
  }
  Messenger::running = outer;
  if (!std::exchange(list.holes, false)) return;
  // Only after the loop can places change. [A, null, C] becomes [A, C] with places 1 and 2, in the
  // old order.
  std::uint32_t place = 0;
  for (Behaviour* it : list.members) {
    if (!it) continue;
    list.members[place] = it;
    it->passPlace_[pass] = ++place;
  }
  list.members.resize(place);
}
template void Life::Run<Life::kFixedUpdate>();
template void Life::Run<Life::kUpdate>();
template void Life::Run<Life::kLateUpdate>();
template void Life::Run<Life::kGui>();

// ---- The end -----------------------------------------------------------------------------------

void Object::Destroy(Ref<Object> target, float delay) {
  // At time 10 a delay of 2.5 is due at 12.5; without a delay 0 is stored, which the next
  // KillCondemned takes as due.
  if (target) condemned.push_back({target, delay > 0 ? Time::time + double(delay) : 0});
}

void Object::DestroyImmediate(Ref<Object> target) {
  if (Object* it = target.Get()) Life::Kill(*it);
}

void Life::KillCondemned() {
  std::size_t kept = 0;
  for (std::size_t i = 0; i < condemned.size(); ++i) {
    // A copy, since Kill may add to the list and move its storage. Entries added that way are
    // still reached by this loop, while waiting ones move down to `kept`.
    const Condemned entry = condemned[i];
    Object* target = entry.target.Get();
    if (target && entry.due > Time::time) {
      condemned[kept++] = entry;
    } else if (target) {
      Kill(*target);
    }
  }
  condemned.resize(kept);
}

void Life::Kill(Object& target) {
  if (auto* object = dynamic_cast<GameObject*>(&target)) return KillTree(*object);
  if (dynamic_cast<Transform*>(&target)) {
    return Log::Error("A transform can't be destroyed without its object", &target);
  }
  if (auto* component = dynamic_cast<Component*>(&target)) return KillComponent(*component);
  Bury(target);
}

void Life::KillTree(GameObject& root) {
  if (std::exchange(root.dying_, true)) return;
  SetActive(root, false);

  // The last messages may change the tree: what leaves it before its turn lives on, and what joins
  // it dies too.
  std::vector<GameObject*> objects;
  // Rounds repeat until one finds nobody left to tell. That one sends nothing, so the `objects` it
  // gathered are the tree as it stands. With a single behaviour, the first round tells it and the
  // second ends the loop.
  for (bool isTold = false; !isTold;) {
    isTold = true;
    objects.clear();
    GatherObjects(root, objects);
    for (GameObject* object : objects) {
      if (!object->transform->IsChildOf(*root.transform)) continue;
      object->dying_ = true;
      for (std::size_t i = 0; i < object->components_.size(); ++i)
        if (object->components_[i]->isBehaviour_)
          isTold &= !EndMessages(static_cast<Behaviour&>(*object->components_[i]));
    }
  }
  if (!IsAlive(root)) return;  // one of them has destroyed what the tree hung on

  root.transform->Detach();
  for (GameObject* object : objects) {
    for (Component* component : object->components_) {
      Remove(*component);
      Bury(*component);
    }
    Bury(*object);
  }
}

void Life::KillComponent(Component& component) {
  if (component.gameObject->dying_) return;  // they go together
  if (component.isBehaviour_) EndMessages(static_cast<Behaviour&>(component));
  if (!IsAlive(component)) return;  // its last message has destroyed it already
  std::erase(component.gameObject->components_, &component);
  Remove(component);
  Bury(component);
}

bool Life::EndMessages(Behaviour& behaviour) {
  // ended_ is set first, so the messages go out once even when they lead back here. Routines are
  // stopped last, as the messages may have changed hosts_.
  if (std::exchange(behaviour.ended_, true)) return false;
  Leave(behaviour);
  if (behaviour.awoken_)
    Messenger::SendTo<&Messenger::OnDestroy>(behaviour, MessageIndex::OnDestroy);
  if (std::exchange(behaviour.hosts_, false)) Routines::StopAll(behaviour);
  return true;
}

void Life::Bury(Object& target) {
  // Whoever is buried already is passed over; twice in `dead` would mean two deletes.
  if (!IsAlive(target)) return;
  target.Expire();
  dead.push_back(&target);
}

void Life::FreeDead() {
  while (!dead.empty()) {
    std::vector<Object*> batch;
    // Destructors may bury more while the batch is freed; these go into the emptied `dead` and
    // make up the next round.
    batch.swap(dead);
    for (Object* object : batch) delete object;
  }
}

void Life::KillAll() {
  isOver = true;
  // Components added by last messages are ended too, as the loop runs until the class lists are
  // empty. With isOver set they can't wake.
  while (const Component* last = LastOfAll())
    KillTree(*last->gameObject->transform->Root()->gameObject);
  isOver = false;
  condemned.clear();
  waitingForStart.clear();
  for (PassList& pass : passes) pass = {};
  nextSerial = 1;
  FreeDead();
  while (!assets.empty()) delete assets.back();
}

// ---- Behaviour ---------------------------------------------------------------------------------

void Behaviour::SetEnabled(bool enabled) {
  if (enabled_ == enabled) return;
  enabled_ = enabled;
  if (!enabled)
    Life::Leave(*this);
  else if (awoken_)  // if not, its first activation is still to come
    Life::Enter(*this);
}

void Behaviour::StartAgain() {
  started_ = false;
  // If it is off, Enlist queues it when it is next enabled, as started_ is false by then.
  if (live_ && messages_ & Bit(MessageIndex::Start)) waitingForStart.push_back(this);
}

RoutineHandle Behaviour::StartCoroutine(Routine routine) {
  return Routines::Start(*this, std::move(routine));
}
void Behaviour::StopCoroutine(RoutineHandle routine) { Routines::Stop(routine); }
void Behaviour::StopAllCoroutines() { Routines::StopAll(*this); }

void Messenger::Failed(const Component& component, MessageIndex message) {
  // The names come from the same macro as MessageIndex, so its numbers fit as indices here.
  static constexpr std::string_view kNames[] = {
#define ENGINE_MESSAGE(name) #name,
      ENGINE_MESSAGES(ENGINE_MESSAGE)
#undef ENGINE_MESSAGE
  };
  Log::Exception(Text(component.Type().name, ".", kNames[static_cast<int>(message)]), &component);
}

}  // namespace engine
