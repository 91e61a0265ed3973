/*
 * Builds game objects, keeps their list of components, and answers lookups and named messages from
 * that list. Make gives each new object its transform first; Create then settles parent, scene and
 * activity, while CreatePrefab stops after Make. Components enter through Add, which hands them to
 * Life and sends transforms on to ReplaceTransform. Lookups and messages share one walk, Collect,
 * which follows the links between transforms, and Send holds what it found as Refs before it calls
 * anything.
 */
#include "engine/scene/GameObject.h"

#include <utility>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Life.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Transform.h"

namespace engine {

const TypeInfo& GameObject::Info() {
  static const TypeInfo info = [] {
    TypeInfo it = Object::Info();
    it.name = "GameObject";
    it.base = &Object::Info();
    it.type = &typeid(GameObject);
    detail::Add(it.operations, {detail::Describe<&GameObject::SetActive>("SetActive")});
    return it;
  }();
  return info;
}

Ref<GameObject> GameObject::Create(std::string name, Ref<Transform> parent) {
  GameObject* object = Make(std::move(name), parent ? parent->gameObject->isPrefab_ : false);
  object->transform->SetParent(parent, false);
  if (!parent) Scene::Move(*object, Scene::Active());
  // Below an inactive parent the new object keeps activeSelf_ true but starts inactive in the
  // hierarchy.
  Life::SetActive(*object, !parent || parent->gameObject->activeInHierarchy_);
  return object;
}

Ref<GameObject> GameObject::CreatePrefab(std::string name) { return Make(std::move(name), true); }

GameObject* GameObject::Make(std::string name, bool isPrefab) {
  auto* object = new GameObject;
  object->SetName(std::move(name));
  object->isPrefab_ = isPrefab;
  object->Add(new Transform);
  return object;
}

// For the first transform of an object the member transform is still null here; ReplaceTransform
// sets both pointers. All others are listed and have their message bits merged before Life::Enter
// gets them.
Component* GameObject::Add(Component* component) {
  component->gameObject = this;
  component->transform = transform;
  Life::Add(*component);
  if (component->Type().IsA(Transform::Info())) {
    ReplaceTransform(static_cast<Transform&>(*component));
    return component;
  }
  components_.push_back(component);
  messages_ |= component->messages_;
  if (component->isBehaviour_) Life::Enter(static_cast<Behaviour&>(*component));
  return component;
}

/// Another kind of transform takes over place, parent and children from the one before.
void GameObject::ReplaceTransform(Transform& next) {
  Transform* before = std::exchange(transform, &next);
  // Each component keeps its own copy of the pointer, so all must change together. The next one
  // isn't in the list yet and gets its own line.
  for (Component* component : components_) component->transform = &next;
  next.transform = &next;
  if (!before) {
    components_.push_back(&next);
    return;
  }
  // Make adds a transform before anything else, so the front entry is the one to replace. TakeOver
  // has to come before Remove and Bury, as it still reads the old transform.
  components_.front() = &next;
  next.TakeOver(*before);
  Life::Remove(*before);
  Life::Bury(*before);
}

Ref<Component> GameObject::AddComponent(const TypeInfo& type) {
  if (!type.make || !type.IsA(Component::Info()))
    throw std::invalid_argument(Text(type.name, " can't be added as a component"));
  return Add(static_cast<Component*>(type.make()));
}

// The own flag is always stored, but the hierarchy follows only below an active parent. With an
// inactive parent, SetActive(true) changes activeSelf_ and nothing else for now. A dying object
// only records the flag.
void GameObject::SetActive(bool active) {
  if (activeSelf_ == active) return;
  activeSelf_ = active;
  if (dying_) return;
  const Ref<Transform> parent = transform->Parent();
  if (!parent || parent->gameObject->activeInHierarchy_) Life::SetActive(*this, active);
}

// Only the scene_ of the root counts, so a child has to climb to it.
Ref<Scene> GameObject::GetScene() const { return transform->Root()->gameObject->scene_; }

// ---- Lookups -----------------------------------------------------------------------------------

void GameObject::Collect(Matcher match, Reach reach, bool includeInactive, bool onlyFirst,
                         std::vector<void*>& found) const {
  for (Component* component : components_) {
    // The pointer is already cast to the type of the matcher and may differ from the component's
    // address, so entries of found may only be cast back to that same type.
    void* matching = match(*component);
    if (!matching) continue;
    found.push_back(matching);
    if (onlyFirst) return;
  }
  auto goOn = [&](Transform* next) {
    if (!next) return;
    const GameObject& object = *next->gameObject;
    // Downwards the own flag is enough, and children of an inactive starting object can still be
    // found. Upwards an inactive parent is skipped, yet active ones above it count, which
    // CollectAbove looks for.
    if (includeInactive || (reach == kParents ? object.activeInHierarchy_ : object.activeSelf_))
      object.Collect(match, reach, includeInactive, onlyFirst, found);
    else if (reach == kParents)
      object.CollectAbove(match, onlyFirst, found);
  };
  if (reach == kParents) goOn(transform->parent_);
  if (reach != kChildren) return;
  for (Transform* child : transform->children_) {
    goOn(child);
    if (onlyFirst && !found.empty()) return;
  }
}

void GameObject::CollectAbove(Matcher match, bool onlyFirst, std::vector<void*>& found) const {
  // The first active ancestor takes over with Collect, which climbs on by itself; hence the
  // return.
  for (Transform* up = transform->parent_; up; up = up->parent_)
    if (up->gameObject->activeInHierarchy_)
      return up->gameObject->Collect(match, kParents, false, onlyFirst, found);
}

void* GameObject::First(Matcher match, Reach reach, bool includeInactive) const {
  if (reach == kSelf) {
    for (Component* component : components_)
      if (void* matching = match(*component)) return matching;
    return nullptr;
  }
  static std::vector<void*> found;  // kept, so that looking does not allocate
  // The buffer is shared by all calls, so lookups must not run on two threads at once.
  found.clear();
  Collect(match, reach, includeInactive, true, found);
  return found.empty() ? nullptr : found.front();
}

Ref<GameObject> GameObject::Find(std::string_view name) {
  for (const auto& transform : FindObjectsOfType<Transform>())
    if (transform->gameObject->Name() == name) return transform->gameObject;
  return {};
}

// ---- Named messages ----------------------------------------------------------------------------

void GameObject::Send(std::string_view name, const std::type_info* type, const void* argument,
                      Reach reach, ReceiverNeed need) {
  // The lists are kept, so that a message does not allocate; one sent by a receiver has its own.
  static std::vector<void*> keptReceivers;
  static std::vector<Ref<Component>> keptComponents;
  std::vector<void*> receivers = std::exchange(keptReceivers, {});
  std::vector<Ref<Component>> components = std::exchange(keptComponents, {});
  receivers.clear();
  components.clear();
  if (activeInHierarchy_) Collect(&Match<Component>, reach, false, false, receivers);
  // Refs are taken before the first call, because a receiver may destroy others.
  for (void* receiver : receivers) components.push_back(static_cast<Component*>(receiver));

  bool received = false;
  for (Component& component : Alive(components)) {
    // Checked again, since an earlier receiver may have switched this object off.
    if (!component.gameObject->activeInHierarchy_) continue;
    const Operation* chosen = nullptr;
    for (const Operation& operation : component.Type().operations) {
      // Without an argument only operations without parameters pass, so type is not null where it
      // is dereferenced. Types must be equal: an int does not reach a float parameter.
      if (operation.name != name || operation.parameters.size() > (type ? 1 : 0)) continue;
      const bool takesIt = operation.parameters.empty() || *operation.parameters[0]->type == *type;
      // The one that takes the argument is preferred to the one without.
      if (takesIt && (!chosen || operation.parameters.size() >= chosen->parameters.size()))
        chosen = &operation;
    }
    if (!chosen) continue;
    // Set before the call, so a receiver that throws still counts, and the ones after it get their
    // turn.
    received = true;
    void* arguments[] = {const_cast<void*>(argument)};
    try {
      chosen->invoke(component, arguments, nullptr);
    } catch (...) {
      Log::Exception(Text(component.Type().name, ".", name), &component);
    }
  }
  keptReceivers = std::move(receivers);
  keptComponents = std::move(components);
  if (!received && need == ReceiverNeed::Required)
    Log::Error(Text("Nobody receives the message ", name), this);
}

}  // namespace engine
