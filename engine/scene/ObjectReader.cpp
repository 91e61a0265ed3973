/*
 * Turns the JSON of scenes and prefabs into game objects in two stages. Building opens a Scope for
 * each use of a file, makes objects and components, and lists in parts_ which JSON belongs to
 * which component. Fill then reads the fields, when every id is known, so references may point
 * forward. Parts hold pointers into the parsed files and the scopes, which therefore have to last
 * until Fill is done. Try sits around nearly each small step, so that a mistake is logged and the
 * rest goes on.
 */
#include "engine/scene/ObjectReader.h"

#include <set>

#include "engine/base/Application.h"
#include "engine/base/AtStart.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

/// What files hold, by path: the same parts are nested over and over.
std::map<std::string, Json> parsed;

// Readers keep pointers into these files, so none may still have parts to fill when the reset
// clears them.
AT_START(Frame::On(Frame::kReset, [] { parsed.clear(); }));

/// Components refer to the paths of their files for as long as they live.
const std::string& Kept(const std::string& path) {
  // A set doesn't move its entries when it grows, so the references handed out stay valid. It is
  // never deleted, and so outlasts even components that go at exit.
  static auto* paths = new std::set<std::string>;
  return *paths->insert(path).first;
}

std::string ReadText(JsonReader& reader, const Json& from) {
  std::string text;
  reader.Read(from, text);
  return text;
}

/// What stands in a list or an object that may be missing.
const std::vector<Json>& Inside(const Json& node, std::string_view key, Json::Shape shape) {
  static const std::vector<Json> nothing;
  const Json* json = node.Find(key);
  // A missing key counts as empty, but a wrong shape is a mistake: "children": {} throws, no
  // "children" at all doesn't.
  if (json && json->shape != shape)
    throw JsonError(*json,
                    Text('"', key, "\" wants ", shape == Json::kList ? "[ ... ]" : "{ ... }"));
  return json ? json->items : nothing;
}

/// What may be overridden below it, as Transform::Find wants it.
void ListPaths(const Transform& top, const std::string& before, std::vector<std::string>& paths) {
  // A child Arm that holds Hand gives "Arm" and "Arm/Hand"; `top` itself isn't listed.
  for (const Transform* child : top.Children()) {
    const std::string path = before + child->Name();
    paths.push_back(path);
    ListPaths(*child, path + '/', paths);
  }
}

}  // namespace

// isPlaying is false for as long as the reader lives, and the destructor puts back what it found.
// Readers that overlap have to end in reverse order for that to work out.
ObjectReader::ObjectReader(std::string assetPath)
    : assetPath_(std::move(assetPath)), wasPlaying_(std::exchange(Application::isPlaying, false)) {
  refuseUnknown = true;
}
ObjectReader::~ObjectReader() { Application::isPlaying = wasPlaying_; }

// ---- Files -------------------------------------------------------------------------------------

const Json* ObjectReader::Open(const std::string& path) {
  // Entries of a map stay where they are, so the pointer survives later files. A missing file or
  // one that fails to parse isn't remembered, and is read again when next asked for.
  if (const auto known = parsed.find(path); known != parsed.end()) return &known->second;
  const auto text = File::Read(Text(Application::dataPath(), "/", path));
  return text ? &parsed.emplace(path, Json::Parse(*text)).first->second : nullptr;
}

// The scope is closed afterwards but stays in scopes_, since Fill still looks up ids in it.
// scopes_ is a list so that pointers to older scopes hold when one is added.
template <class Work>
void ObjectReader::In(const std::string& path, Work work) {
  // Holds a reference to scope_ and its present value, and so restores the outer scope when `work`
  // throws as well.
  struct Return {
    Scope*& scope;
    Scope* const outer;
    ~Return() { scope = outer; }
  } const back{scope_, scope_};
  scope_ = &scopes_.emplace_back(Scope{path, scope_, {}});
  try {
    work();
  } catch (const JsonError& error) {
    throw ContentError(path, error);
  }
}

// A ContentError names its file already and is told as it is; anything else gets the path that is
// being read now.
template <class Work>
bool ObjectReader::Try(Work work) {
  try {
    work();
    return true;
  } catch (const ContentError& fault) {  // a file that is nested here
    TellOnce(fault);
  } catch (const std::exception& fault) {
    TellOnce(ContentError(Path(), fault));
  }
  return false;
}

// Fill runs when the scopes are closed, so there the part knows the file. While building it is the
// open scope, and with neither it is the asset given to the constructor.
const std::string& ObjectReader::Path() const {
  return part_ ? part_->scope->path : scope_ ? scope_->path : assetPath_;
}

GameObject* ObjectReader::BuildPrefab(const std::string& name, GameObject* parent) {
  GameObject* root = nullptr;
  const std::string path = Resources::Find("shared", name, "prefab");
  In(path, [&] {
    const Json* node = Open(path);
    if (!node) return;
    root = &Build(*node, parent, true);
    Note(*root->transform, *node);  // not where the prefab stands that it builds upon
    // "props/Door" becomes "Door". Without a slash rfind gives npos, and npos + 1 is 0, so the
    // whole name is used. This also replaces the name taken from a prefab that this one builds
    // upon.
    if (!node->Find("name")) root->SetName(name.substr(name.rfind('/') + 1));
  });
  return root;
}

bool ObjectReader::BuildScene(const std::string& name) {
  const Json* scene = nullptr;
  const std::string path = Resources::Find("scenes", name, "scene");
  In(path, [&] {
    if (!(scene = Open(path))) return;
    if (scene->items.size() != 1 || !scene->Find("objects"))
      throw JsonError(*scene, "A scene looks like { \"objects\": [ ... ] }");
    // Each root has its own Try, so a broken one doesn't take its neighbours along.
    for (const Json& node : Inside(*scene, "objects", Json::kList))
      Try([&] { Build(node, nullptr, true); });
  });
  return scene;
}

// ---- Objects -----------------------------------------------------------------------------------

GameObject& ObjectReader::Build(const Json& node, GameObject* parent, bool isRoot) {
  if (node.shape != Json::kObject)
    throw JsonError(node,
                    Text("An object looks like { \"name\": ... }, not like ", node.Describe()));
  // The nested prefab is finished first and this node applied on top, so what stands here wins.
  // Its object was counted and noted when the inner file was built.
  if (const Json* prefab = node.Find("prefab")) {
    GameObject& object = Nest(*prefab, parent);
    Apply(node, object);
    return object;
  }
  constexpr int kMost = 1'000'000;
  // Counts over all files of this reader, because nesting multiplies: files that each nest the
  // next one ten times make 1,000,000 objects after six levels.
  if (++objects_ > kMost) throw JsonError(node, Text("More than ", kMost, " objects"));
  GameObject* object;
  if (parent) {
    object = GameObject::Create("GameObject", parent->transform).Get();
    // Inherited before Apply runs, so a "layer" or "static" of the node itself still wins.
    if (!isRoot) {
      object->layer = parent->layer;
      object->isStatic = parent->isStatic;
    }
  } else {
    object = GameObject::CreatePrefab("GameObject").Get();
    // Only objects without a parent are listed; Discard relies on the rest going with them.
    roots_.push_back(object);
  }
  Note(*object->transform, node);
  Apply(node, *object);
  return *object;
}

/// Whoever hears of it later is told where it stands.
void ObjectReader::Note(Component& component, const Json& node) {
  // Points to the kept text, as the scope's own path is gone when the reader is.
  component.file_ = &Kept(scope_->path);
  component.line_ = node.line;
}

GameObject& ObjectReader::Nest(const Json& prefab, GameObject* parent) {
  const std::string name = ReadText(*this, prefab);
  const std::string path = Resources::Find("shared", name, "prefab");
  constexpr int kDeepest = 20;  // prefabs in prefabs; more could use up the stack
  int depth = 0;
  // Walks the open files outwards. Meeting the same path means a circle that would never end; the
  // same prefab twice side by side is fine, as its first scope is closed by then. With 21 files
  // open the next one is refused.
  for (const Scope* scope = scope_; scope; scope = scope->outer) {
    if (scope->path == path)
      throw JsonError(prefab, Text(prefab.Describe(), " is nested in itself"));
    if (++depth > kDeepest) throw JsonError(prefab, "Too deeply nested");
  }
  GameObject* object = BuildPrefab(name, parent);
  if (!object) throw JsonError(prefab, Resources::WhyNone(name, typeid(GameObject)));
  return *object;
}

void ObjectReader::Apply(const Json& node, GameObject& object) {
  // The order matters: overrides come last because they may name children that were only just
  // built from this node. ApplyItem passes over the keys that the steps below handle.
  for (const Json& item : node.items) Try([&] { ApplyItem(item, object); });
  const auto forEach = [&](std::string_view key, Json::Shape shape, auto work) {
    // The outer Try catches a list or object of the wrong shape, the inner one a single bad entry.
    Try([&] {
      for (const Json& item : Inside(node, key, shape)) Try([&] { work(item); });
    });
  };
  forEach("components", Json::kObject, [&](const Json& item) { ApplyComponent(item, object); });
  forEach("children", Json::kList, [&](const Json& child) { Build(child, &object, false); });
  forEach("overrides", Json::kObject, [&](const Json& inner) {
    const Ref<Transform> target = object.transform->Find(inner.key);
    if (!target) {
      std::vector<std::string> paths;
      ListPaths(*object.transform, "", paths);
      throw JsonError(inner, Text("The prefab has no object \"", inner.key, "\" to override",
                                  Suggestion(inner.key, paths)));
    }
    if (inner.shape != Json::kObject)
      throw JsonError(inner,
                      Text("What it overrides stands in { ... }, not in ", inner.Describe()));
    // An override is applied like a node, so it can add components and children or hold overrides
    // of its own, with paths that start at the target.
    Apply(inner, *target->gameObject);
  });
}

/// All but what has parts of its own.
void ObjectReader::ApplyItem(const Json& item, GameObject& object) {
  Transform& place = *object.transform;
  const std::string& key = item.key;
  if (key == "name") {
    object.SetName(ReadText(*this, item));
  } else if (key == "id") {
    // The first to take an id keeps it. scope_ is the file in which the id is written, so an "id"
    // next to "prefab" or in an override names an inner object for the outer file.
    if (!scope_->ids.emplace(ReadText(*this, item), &object).second)
      throw JsonError(item, Text("The id ", item.Describe(), " is taken"));
  } else if (key == "tag") {
    Read(item, object.tag);
  } else if (key == "layer") {
    object.layer = Layers::Read(*this, item);
  } else if (key == "static") {
    Read(item, object.isStatic);
  } else if (key == "active") {
    bool active = true;
    Read(item, active);
    object.SetActive(active);
  } else if (key == "position") {
    // Read into a local value first: if that throws, the object keeps its position. Rotation,
    // scale and active work alike.
    Vector3 position;
    Read(item, position);
    place.SetLocalPosition(position);
  } else if (key == "rotation") {
    Quaternion rotation;
    Read(item, rotation);
    place.SetLocalRotation(rotation);
  } else if (key == "scale") {
    // A single number scales evenly, 2 giving (2, 2, 2); a list sets the axes one by one.
    float evenly = 1;
    Vector3 scale;
    if (item.shape == Json::kList)
      Read(item, scale);
    else
      Read(item, evenly);
    place.SetLocalScale(item.shape == Json::kList ? scale : Vector3::One * evenly);
  } else if (key != "prefab" && key != "components" && key != "children" && key != "overrides") {
    throw JsonError(
        item, Text("An object has no \"", key, "\"; what is special goes into \"components\""));
  }
}

/// What helps whoever has named a component that isn't there.
static std::string Meant(const std::string& component) {
  const std::string meant = Suggestion(component, Component::Info());
  return meant.empty() ? Text("; a class is known by DESCRIBE(", component, ") in its .cpp")
                       : meant;
}

void ObjectReader::ApplyComponent(const Json& item, GameObject& object) {
  const TypeInfo* type = TypeInfo::Find(item.key);
  if (!type || !type->make || !type->IsA(Component::Info()))
    throw JsonError(item, Text("There is no component \"", item.key, '"', Meant(item.key)));

  // What a nested prefab has already is changed; the rest is added.
  std::vector<Component*> present;
  // Only the exact class counts; a derived one isn't taken for its base.
  for (Component* component : object.Components())
    if (&component->Type() == type) present.push_back(component);

  const bool isList = item.shape == Json::kList;
  const std::size_t count = isList ? item.items.size() : 1;
  // Entries are matched by position: with two components of the class present and a list of three,
  // the first two are changed and a third is added. An empty list does nothing, and anything but a
  // list is one entry.
  for (std::size_t i = 0; i < count; ++i) {
    Component& component = i < present.size() ? *present[i] : *object.AddComponent(*type);
    // Nothing is read yet. A component from a nested prefab is listed once for each file that
    // mentions it, the inner one first, so in Fill the outer values are written later and win.
    parts_.push_back({&component, isList ? &item.items[i] : &item, scope_});
    Note(component, *parts_.back().fields);
  }
}

// ---- Fields ------------------------------------------------------------------------------------

void ObjectReader::Fill() {
  // Each round goes through all parts before the next begins: fields, then OnFieldsChanged, then
  // the checks, which thus see neighbours that are filled too. A part that fails in one round
  // still takes part in the others.
  auto forAll = [this](auto work) {
    for (const Part& part : parts_) {
      part_ = &part;
      Try([&] { work(part); });
    }
  };
  forAll([this](const Part& part) { FillPart(part); });
  forAll([](const Part& part) { part.component->OnFieldsChanged(); });
  forAll([](const Part& part) {
    if (const auto fault = WhatIsOff(*part.fields, *part.component)) throw *fault;
  });
  for (const ComponentCheck check : ComponentChecks())
    forAll([check](const Part& part) {
      // A check answers with its complaint; an empty text means that it found nothing.
      if (const std::string fault = check(*part.component); !fault.empty())
        throw JsonError(*part.fields, fault);
    });
}

void ObjectReader::FillPart(const Part& part) {
  const TypeInfo& type = part.component->Type();
  if (part.fields->shape != Json::kObject)
    throw JsonError(*part.fields, Text(type.name, " needs { \"field\": value }"));
  for (const Json& item : part.fields->items) {
    // Goes through SetEnabled instead of the listed fields, and only for a Behaviour; in other
    // components "enabled" is looked up like any field.
    if (item.key == "enabled" && type.IsA(Behaviour::Info())) {
      bool enabled = true;
      Read(item, enabled);
      static_cast<Behaviour*>(part.component)->SetEnabled(enabled);
    } else {
      // Cast to Object first, because the conversion to void* forgets the type and Copier, too,
      // hands an Object pointer to field.address.
      ReadField(item, type.fields, static_cast<Object*>(part.component), type.name);
    }
  }
}

/// "#bell" is an object of the same file by its id, "#" the one that refers; both may go on with a
/// path of names, "#bell/Clapper". Everything else is an asset or a prefab; whoever refers to one
/// that is missing is told so and goes without.
void ObjectReader::ReadReference(const Json& from, const Kind& kind, void* value) {
  if (!part_ || from.shape != Json::kText || !from.text.starts_with('#')) {
    try {
      return JsonReader::ReadReference(from, kind, value);
    } catch (const JsonError& fault) {
      if (from.shape != Json::kText) throw;
      if (const Ref<Object> standIn = Resources::StandIn(*kind.target))
        Refer(kind, value, *standIn);
      // Catches a forgotten '#': "bell" where the file has an object with that id.
      if (part_ && part_->scope->ids.contains(from.text))
        return MeetUnknown(
            JsonError(from, Text("Did you mean \"#", from.text, "\", which is in this file?")));
      if (!Resources::IsBroken(from.text, *kind.target))  // what is broken was told once
        MeetUnknown(fault);
      return;
    }
  }
  GameObject* target = Find(std::string_view(from.text).substr(1));
  if (!target) {
    std::vector<std::string> known;
    for (const auto& [id, object] : part_->scope->ids) {
      known.push_back(Text('#', id));
      // Paths are only listed below the id that was meant: "#bell/Claper" adds "#bell/Clapper" to
      // the suggestions, but nothing from other ids.
      if (const std::string below = known.back() + '/'; from.text.starts_with(below))
        ListPaths(*object->transform, below, known);
    }
    throw JsonError(from,
                    Text("There is no object ", from.Describe(), Suggestion(from.text, known)));
  }
  if (!Refer(kind, value, *target))
    throw JsonError(from, Text(from.Describe(), " has no ", TypeName(*kind.target)));
}

/// What doesn't fit keeps its first value.
void ObjectReader::ReadMember(const Json& from, const Field& field, void* owner) {
  void* const value = field.address(owner);
  const Kind& kind = *field.kind;
  const bool copies = kind.make && kind.copy;
  // A list may fail halfway through, so the old value is copied aside and put back. Kinds that
  // can't be made or copied go without this; the pointer is then null and nothing is destroyed.
  const std::unique_ptr<void, void (*)(void*)> before(copies ? kind.make() : nullptr, kind.destroy);
  if (copies) kind.copy(before.get(), value);
  if (!Try([&] { JsonReader::ReadMember(from, field, owner); }) && copies)
    kind.copy(value, before.get());
  if (kind.shape == Kind::kText && !from.text.empty()) CheckNameLater(field.name, from, Path());
}

/// Lists and maps are shorter by what is missing or doesn't fit; but numbers are one value
/// together.
bool ObjectReader::ReadEntry(const Json& from, const Kind& kind, void* value) {
  // Outside of Try, so the error reaches the whole value: dropping the bad entry of [1, "x", 3]
  // would move the 3 to second place.
  if (kind.shape == Kind::kNumber) return JsonReader::ReadEntry(from, kind, value);
  // A reference that was named but came out as none is dropped as well; an empty text asks for
  // none and keeps its entry.
  return Try([&] { Read(from, kind, value); }) &&
         (kind.shape != Kind::kReference || from.text.empty() || kind.getReference(value));
}

void ObjectReader::MeetUnknown(const JsonError& fault) {
  // Thrown just to be caught, so that it is logged with the current path and the caller goes on.
  Try([&] { throw fault; });
}

GameObject* ObjectReader::Find(std::string_view reference) const {
  // "bell/Clapper" splits at 4 into the id "bell" and the path "Clapper". Without a slash the
  // whole text is the id; "" and "/Clapper" start at the object of the part being filled, so part_
  // has to be set.
  const std::size_t slash = reference.find('/');
  const auto& ids = part_->scope->ids;
  const auto named = ids.find(reference.substr(0, slash));
  GameObject* object = named != ids.end() ? named->second : nullptr;
  if (slash == 0 || reference.empty()) object = part_->component->gameObject;
  if (!object || slash == reference.npos) return object;
  const Ref<Transform> below = object->transform->Find(reference.substr(slash + 1));
  return below ? below->gameObject : nullptr;
}

void ObjectReader::Discard() {
  // Children go with their roots. The components in parts_ are gone afterwards, so Fill must not
  // follow.
  for (GameObject* root : roots_) Object::DestroyImmediate(root);
  roots_.clear();
}

std::optional<std::vector<GameObject*>> ReadScene(const std::string& name) {
  ObjectReader reader;
  try {
    if (!reader.BuildScene(name)) {
      Log::Error(Text("There is no scene \"", name, '"', Suggestion(name, Resources::Scenes())));
      return {};
    }
    reader.Fill();
    // The reader destroys no objects when it ends; from here on they are the caller's to place or
    // destroy.
    return reader.Roots();
  } catch (const std::exception& fault) {
    TellOnce(fault);
    reader.Discard();
    return {};
  }
}

}  // namespace engine
