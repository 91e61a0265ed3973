/*
 * Describes the basic types to the type system and copies objects. A copy runs in fixed steps:
 * CopyLimit may refuse it, Copier builds a second tree whose references still point at the
 * originals, Finish turns those that stay inside the tree, and only then is the copy placed and
 * woken. Copier::copies, a table shared by all copiers and indexed by slot, joins original and
 * copy between these steps. Waking may run code that copies again, so Copy can be entered while an
 * outer one is under way.
 */
#include "engine/scene/Object.h"

#include <stdexcept>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Life.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Transform.h"

namespace engine {

template <class T, class Base>
static TypeInfo Plain(std::string_view name) {
  TypeInfo it;
  // Object names itself as its base and so gets none. Asking for Base::Info() there would enter
  // Object::Info() again while its static is still being set up.
  if constexpr (!std::is_same_v<T, Base>) it.base = &Base::Info();
  it.name = name;
  it.type = &typeid(T);
  return it;
}

const TypeInfo& Object::Info() {
  static const TypeInfo info = Plain<Object, Object>("Object");
  return info;
}
const std::string& Object::Name() const {
  static const std::string none;
  return none;
}

const TypeInfo& Asset::Info() {
  static const TypeInfo info = Plain<Asset, Object>("Asset");
  return info;
}
Asset::Asset() { Life::Add(*this); }
Asset::~Asset() { Life::Remove(*this); }

const TypeInfo& Component::Info() {
  static const TypeInfo info = Plain<Component, Object>("Component");
  return info;
}

std::string Component::Origin() const {
  return file_ ? Text("assets/", *file_, ": line ", line_) : std::string();
}
const TypeInfo& Behaviour::Info() {
  static const TypeInfo info = [] {
    TypeInfo it = Plain<Behaviour, Component>("Behaviour");
    detail::Add(it.operations, {detail::Describe<&Behaviour::SetEnabled>("SetEnabled")});
    return it;
  }();
  return info;
}

// Moves the whole tree, since it goes up to the root even when given a child or one of its
// components. For an asset or none both casts give null and nothing happens.
void Object::DontDestroyOnLoad(Ref<Object> target) {
  const auto* component = dynamic_cast<Component*>(target.Get());
  auto* object = component ? component->gameObject : dynamic_cast<GameObject*>(target.Get());
  if (object) Scene::Move(*object->transform->Root()->gameObject, Scene::Surviving());
}

// ---- Copies ------------------------------------------------------------------------------------

/// Stops copies that would never end: those that make the next one as they wake, and those that a
/// huge number in data asks for. Throws in the message that goes too far.
class CopyLimit {
 public:
  // Each limit that is alive is a copy in progress, so depth_ tells how many are nested. Depths 0
  // to 49 pass; a copy begun inside 50 others throws. tooDeep_ then stays set until a copy starts
  // at depth 0 again, so an outer one that catches the error can't begin another chain.
  explicit CopyLimit(const Object& original) {
    constexpr int kDeepest = 50;
    constexpr std::size_t kMostInAFrame = 1'000'000;
    if (depth_ == 0) tooDeep_ = false;
    if (depth_ >= kDeepest) tooDeep_ = true;  // for those above too, which would make their next
    if (tooDeep_) {
      const std::string& name = original.Name();
      // "Ball(Clone)(Clone)" is told as "Ball"; without "(Clone)" find gives npos and the name
      // stays whole.
      throw std::runtime_error(
          Text('"', name.substr(0, name.find("(Clone)")), "\" copies itself as it wakes"));
    }
    // The first copy of a frame notes the count from which growth is measured: with 5,000
    // components then, copies throw once there are more than 1,005,000. The tree about to be
    // copied isn't counted yet.
    if (std::exchange(frame_, Time::frameCount) != Time::frameCount)
      before_ = Object::ComponentCount();
    if (Object::ComponentCount() > before_ + kMostInAFrame)
      throw std::runtime_error(Text("Too many copies of \"", original.Name(), "\" in one frame"));
    // Comes last because a constructor that throws gets no destructor call; counted earlier,
    // depth_ would not come down again.
    ++depth_;
  }
  ~CopyLimit() { --depth_; }
  CopyLimit(const CopyLimit&) = delete;

 private:
  static inline int depth_ = 0, frame_ = -1;
  static inline bool tooDeep_ = false;
  static inline std::size_t before_ = 0;  ///< components, when the frame began to copy
};

/// Makes a copy of a tree, or of an asset, and turns references inside it to the copy.
struct Copier {
  // The copy of each object, by slot; all null between two copies.
  static inline std::vector<Tracked*> copies;
  std::vector<std::pair<const Object*, Object*>> made;

  ~Copier() {
    for (const auto& [original, copy] : made) copies[original->Id().slot] = nullptr;
  }

  void Note(const Object& original, Object& copy) {
    const std::uint32_t slot = original.Id().slot;
    // Grows ahead of need: slot 100 gives 214 entries, the new ones null.
    if (slot >= copies.size()) copies.resize(slot + slot / 2 + 64);
    copies[slot] = &copy;
    made.emplace_back(&original, &copy);
  }

  static void CopyFields(const Object& from, Object& to) {
    CopyFields(from.Type().fields, const_cast<Object*>(&from), &to);
  }
  /// What holds something that can't be copied still hands over all it lists.
  static void CopyFields(const std::vector<Field>& fields, void* from, void* to) {
    // A kind without a copy function is taken apart field by field; if it lists none, the target
    // keeps what it was made with.
    for (const Field& field : fields)
      if (field.kind->copy)
        field.kind->copy(field.address(to), field.address(from));
      else
        CopyFields(field.kind->Fields(), field.address(from), field.address(to));
  }

  GameObject& CopyTree(const GameObject& original, Transform* parent, bool isPrefab) {
    auto& copy = *new GameObject;
    copy.tag = original.tag;
    copy.layer = original.layer;
    copy.isStatic = original.isStatic;
    copy.activeSelf_ = original.activeSelf_;
    copy.isPrefab_ = isPrefab;
    copy.messages_ = original.messages_;
    copy.components_.reserve(original.components_.size());
    Note(original, copy);

    for (const Component* from : original.components_) {
      auto* to = static_cast<Component*>(from->Type().make());
      copy.components_.push_back(to);
      // The components take their transform from the copy, so the Transform has to come before the
      // others in components_.
      if (from == original.transform) copy.transform = static_cast<Transform*>(to);
      to->gameObject = &copy;
      to->transform = copy.transform;
      Life::Add(*to);
      // Values are taken over as they are, references to originals included; Redirect can turn
      // them only when the whole tree exists.
      CopyFields(*from, *to);
      Note(*from, *to);
      to->file_ = from->file_;
      to->line_ = from->line_;
      if (from->isBehaviour_)
        static_cast<Behaviour*>(to)->enabled_ = static_cast<const Behaviour*>(from)->enabled_;
    }

    Transform& place = *copy.transform;
    place.localPosition_ = original.transform->localPosition_;
    place.localRotation_ = original.transform->localRotation_;
    place.localScale_ = original.transform->localScale_;
    if (parent) place.Attach(parent);
    place.children_.reserve(original.transform->children_.size());
    for (const Transform* child : original.transform->children_)
      CopyTree(*child->gameObject, &place, isPrefab).SetName(child->Name());
    return copy;
  }

  void Redirect(const Kind& kind, void* value) const {
    switch (kind.shape) {
      case Kind::kReference: {
        const Handle handle = kind.getReference(value);
        // Three cases stay as they are: a handle that no longer finds its object, whose slot may
        // belong to another by now; a slot beyond the table; and an object that wasn't copied,
        // which original and copy then share.
        if (!Slots::Find(handle) || handle.slot >= copies.size() || !copies[handle.slot]) return;
        kind.setReference(value, copies[handle.slot]);
        return;
      }
      case Kind::kList:
        for (std::size_t i = 0, size = kind.listSize(value); i < size; ++i)
          Redirect(*kind.element, kind.listAt(value, i));
        return;
      case Kind::kMap:
        for (const std::string& key : kind.mapKeys(value))
          Redirect(*kind.element, kind.mapEntry(value, key));
        return;
      case Kind::kRecord:
        for (const Field& field : kind.Fields())
          if (field.kind->holdsReferences) Redirect(*field.kind, field.address(value));
        return;
      default:
        return;
    }
  }

  void Finish() const {
    // References are turned in all copies before the first OnFieldsChanged or OnCopied runs, so
    // these can follow them through the finished tree.
    for (const auto& [original, copy] : made)
      for (const Field& field : copy->Type().fields)
        if (field.kind->holdsReferences) Redirect(*field.kind, field.address(copy));
    for (const auto& [original, copy] : made) {
      if (!original->Type().IsA(Component::Info())) continue;
      auto* component = static_cast<Component*>(copy);
      component->OnFieldsChanged();
      component->OnCopied(*static_cast<const Component*>(original));
    }
  }
};

Object* Object::Copy(Ref<Object> original, Ref<Transform> parent, bool keepWorldPose,
                     const Vector3* position, const Quaternion* rotation) {
  Object* source = original.Get();
  if (!source) return nullptr;
  // Stands before the Copier, so a refused copy leaves nothing half built.
  const CopyLimit limit(*source);
  Copier copier;

  // An asset keeps its name without "(Clone)", and parent and pose are ignored. Finish isn't run,
  // so its references aren't turned. A type without `make` gives none.
  if (auto* asset = dynamic_cast<Asset*>(source)) {
    if (!asset->Type().make) return nullptr;
    auto* copy = static_cast<Asset*>(asset->Type().make());
    Copier::CopyFields(*asset, *copy);
    copy->SetName(asset->Name());
    copy->OnLoaded();
    return copy;
  }

  auto* component = dynamic_cast<Component*>(source);
  GameObject& tree = component ? *component->gameObject : static_cast<GameObject&>(*source);
  Transform* above = parent.Get();
  // Built without a parent at first: if `above` lies inside the tree being copied, CopyTree could
  // otherwise meet its own copy among the children.
  GameObject& copy = copier.CopyTree(tree, nullptr, above && above->gameObject->isPrefab_);
  copy.SetName(Text(tree.Name(), "(Clone)"));
  copier.Finish();

  if (above)
    copy.transform->Place(above, keepWorldPose);
  else
    Scene::Move(copy, Scene::Active());
  // `rotation` is read only together with `position`; Instantiate passes both or neither.
  if (position) copy.transform->SetPositionAndRotation(*position, *rotation);
  // Looked up before waking, because Awake may copy the same original again, and that inner Copier
  // would overwrite and then clear this slot.
  Object* result = component ? static_cast<Object*>(Copier::copies[component->Id().slot]) : &copy;
  if (copy.activeSelf_ && (!above || above->gameObject->activeInHierarchy_))
    Life::SetActive(copy, true);
  return result;
}

}  // namespace engine
