#include "engine/scene/Resources.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <typeindex>
#include <unordered_map>
#include <utility>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Frame.h"
#include "engine/scene/ObjectReader.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

struct Entry {
  Ref<Object> object;
  bool isBroken = false;
};

/// By path, from assets/ on.
std::map<std::string, Entry, std::less<>> entries;

/// Where files are that were asked for: a prefab asks for the same paint a hundred times.
std::map<std::string, std::string> places;

std::vector<std::string> files;  ///< as Files() found them
std::string filesFolder;         ///< where

AT_START(Frame::On(Frame::kReset, [] {
  entries.clear();
  places.clear();
  filesFolder.clear();
}));

/// What is known of a class; null for interfaces.
const TypeInfo* InfoOf(const std::type_info& type) {
  static const auto* infos = [] {
    auto* infos = new std::unordered_map<std::type_index, const TypeInfo*>;
    for (const TypeInfo* info : TypeInfo::All())
      for (; info; info = info->base) infos->emplace(*info->type, info);
    return infos;
  }();
  const auto found = infos->find(type);
  return found == infos->end() ? nullptr : found->second;
}

/// The first value that is called so, or says so.
const Json* FindWord(const Json& json, std::string_view word) {
  if (json.key == word || json.text == word) return &json;
  for (const Json& item : json.items)
    if (const Json* found = FindWord(item, word)) return found;
  return nullptr;
}

/// All files in assets/, by path from there on. Going through the folders takes milliseconds.
const std::vector<std::string>& Files() {
  namespace fs = std::filesystem;
  if (std::exchange(filesFolder, Application::dataPath()) == Application::dataPath()) return files;
  files.clear();
  std::error_code none;  // an unreadable folder has no files
  const fs::path root = Application::dataPath();
  for (fs::recursive_directory_iterator it(root, none), end; it != end; it.increment(none))
    if (it->is_regular_file(none)) files.push_back(it->path().lexically_relative(root));
  std::sort(files.begin(), files.end());
  return files;
}

}  // namespace

/// A kind of file, and the folder in which its short names are looked up.
struct Resources::Shelf {
  std::string_view home, extension;
  const TypeInfo& (*type)();
  void (*read)(Asset&, const std::string&);

  static std::vector<Shelf>& All() {
    static auto* all = new std::vector<Shelf>{{"shared", "prefab", &GameObject::Info, nullptr},
                                              {"settings", "asset", &Asset::Info, nullptr}};
    return *all;
  }

  bool HoldsPrefabs() const { return &type() == &GameObject::Info(); }
  bool IsForAll() const { return &type() == &Asset::Info(); }
  /// Whether one may lie here. Components and interfaces are looked for on prefabs.
  bool MayHold(const std::type_info& wanted) const {
    const TypeInfo* info = InfoOf(wanted);
    if (!info || info->IsA(Component::Info())) return HoldsPrefabs();
    if (IsForAll() && std::any_of(All().begin(), All().end(), [=](const Shelf& other) {
          return !other.IsForAll() && info->IsA(other.type());
        }))
      return false;  // it has a shelf of its own
    return info->IsA(type()) || type().IsA(*info);
  }

  std::string PathOf(std::string_view name) const { return Find(home, name, extension); }
  /// The name of what lies under that path; empty when it is another kind of file.
  std::string NameOf(std::string_view path) const {
    if (!path.ends_with(Text(".", extension))) return {};
    path.remove_suffix(extension.size() + 1);
    if (path.starts_with(Text(home, "/"))) path.remove_prefix(home.size() + 1);
    return std::string(path);
  }

  /// Of all that lies on it.
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const std::string& path : Files())
      if (std::string name = NameOf(path); !name.empty()) names.push_back(std::move(name));
    return names;
  }

  Ref<Object> Open(const std::string& path) const {
    Entry& entry = entries[path];
    if (entry.object || entry.isBroken) return entry.object;
    try {
      if (HoldsPrefabs())
        ReadPrefab(path, entry);
      else
        ReadAsset(path, entry);
    } catch (const ContentError& fault) {
      entry.isBroken = true;
      TellOnce(fault);
    } catch (const std::exception& fault) {
      entry.isBroken = true;
      TellOnce(ContentError(path, fault));
    }
    if (entry.isBroken) Object::DestroyImmediate(std::exchange(entry.object, {}));
    return entry.object;
  }

  /// The file and line where the word stands: in the asset's own, or else in those that it is
  /// "like"; line 0 if it stands in none.
  std::pair<std::string, int> PlaceOf(const std::string& path, std::string_view word) const {
    try {
      const auto sources = ReadText(path) ? SourcesOf(path) : std::vector<Source>();
      // What it is, or lacks, isn't the fault of one that it is like.
      if (word == "type" && sources.size() > 1) word = "like";
      for (auto source = sources.rbegin(); !word.empty() && source != sources.rend(); ++source)
        if (const Json* place = FindWord(source->json, word)) return {source->path, place->line};
    } catch (const ContentError&) {  // it is no JSON, or has changed since it was read
    }
    return {path, 0};
  }
  ContentError FaultAt(const std::string& path, std::string_view word,
                       std::string_view fault) const {
    const auto [file, line] = PlaceOf(path, word);
    return {file, JsonError(line, fault)};
  }

  /// The one on which an asset lies, and its path; none if it was made while the game ran.
  static std::pair<const Shelf*, std::string> Of(const Asset& asset) {
    for (const auto& [path, entry] : entries)
      if (entry.object.Get() == &asset)
        for (const Shelf& shelf : All())
          if (!shelf.NameOf(path).empty()) return {&shelf, path};
    return {};
  }

 private:
  // Both enter the object before its fields are read, so that files may refer to each other.

  void ReadPrefab(const std::string& path, Entry& entry) const {
    ObjectReader reader;
    try {
      entry.object = reader.BuildPrefab(NameOf(path));
      reader.Fill();
    } catch (...) {
      reader.Discard();
      throw;
    }
  }

  void ReadAsset(const std::string& path, Entry& entry) const {
    const auto text = ReadText(path);
    if (!text) return;
    const auto sources = read ? std::vector<Source>(1, {path, Json::Object()}) : SourcesOf(path);
    auto* asset = static_cast<Asset*>(TypeOf(sources).make());
    entry.object = asset;
    const std::string name = NameOf(path);
    asset->SetName(name.substr(name.rfind('/') + 1));
    asset->SetPath(path.substr(0, path.rfind('.')));

    if (read) read(*asset, *text);
    for (const Source& source : sources)
      In(source.path, [&] {
        ObjectReader reader(source.path);
        for (const Json& item : source.json.items)
          if (!IsAboutFile(item))
            reader.ReadField(item, asset->Type().fields, static_cast<Object*>(asset),
                             asset->Type().name);
      });
    for (const Source& source : sources)
      if (const auto fault = WhatIsOff(source.json, *asset))
        TellOnce(ContentError(source.path, *fault));
    asset->OnLoaded();
    if (const std::string fault = WhatIsEmpty(*asset); !fault.empty())
      TellOnce(FaultAt(path, "type", fault));
  }

  /// A file with values of an asset.
  struct Source {
    std::string path;
    Json json;
  };

  /// The file and, before it, those that it is "like", the most general one first.
  std::vector<Source> SourcesOf(const std::string& path) const {
    std::vector<Source> sources;
    for (std::string next = path; !next.empty();) {
      const std::string current = std::exchange(next, {});
      In(current, [&] {
        const Json& json =
            sources.insert(sources.begin(), {current, Json::Parse(*ReadText(current))})->json;
        if (json.shape != Json::kObject) throw JsonError(json, kLooks);
        const Json* like = json.Find("like");
        if (!like) return;
        next = PathOf(like->text);
        if (!ReadText(next))
          throw JsonError(*like, Text("There is no ", next, Suggestion(like->text, Names())));
        for (const Source& known : sources)
          if (known.path == next) throw JsonError(*like, Text(next, " would be like itself"));
      });
    }
    return sources;
  }

  /// As the file says, or else the one that it is like.
  const TypeInfo& TypeOf(const std::vector<Source>& sources) const {
    const TypeInfo* chosen = &type();
    for (const auto& [path, json] : sources) {
      const Json* name = HasOwnType() ? nullptr : json.Find("type");
      if (!name) continue;
      chosen = TypeInfo::Find(name->text);
      if (!chosen || !chosen->make || !chosen->IsA(type()))
        throw ContentError(path,
                           JsonError(*name, Text("There is no asset of type ", name->Describe(),
                                                 Suggestion(name->text, type()))));
    }
    if (!chosen->make) throw JsonError(sources.back().json, kLooks);
    return *chosen;
  }
  static constexpr std::string_view kLooks = "An asset looks like { \"type\": \"...\", ... }";

  /// On a shelf for one class that has such a field of its own, "type" is that field.
  bool HasOwnType() const { return type().FindField("type"); }
  bool IsAboutFile(const Json& item) const {
    return item.key == "like" || (item.key == "type" && !HasOwnType());
  }

  static std::optional<std::string> ReadText(const std::string& path) {
    return File::Read(Text(Application::dataPath(), "/", path));
  }

  /// Runs `work`; its errors get the path.
  template <class Work>
  static void In(const std::string& path, Work work) {
    try {
      work();
    } catch (const JsonError& fault) {
      throw ContentError(path, fault);
    }
  }
};

void Resources::TellFault(const Asset& asset, std::string_view word, std::string_view fault) {
  const auto [shelf, path] = Shelf::Of(asset);
  shelf ? TellOnce(shelf->FaultAt(path, word, fault)) : Log::Error(fault, &asset);
}

bool Resources::Says(const Asset& asset, std::string_view word) {
  const auto [shelf, path] = Shelf::Of(asset);
  return shelf && shelf->PlaceOf(path, word).second > 0;
}

std::string Resources::Find(std::string_view home, std::string_view name,
                            std::string_view extension) {
  const std::string path = Text(home, "/", name, ".", extension);
  const auto [place, isNew] = places.try_emplace(path, path);
  std::error_code none;
  if (isNew && !std::filesystem::exists(Text(Application::dataPath(), "/", path), none))
    place->second.erase(0, home.size() + 1);
  return place->second;
}

void Resources::Keep(std::string_view home, std::string_view extension, const TypeInfo& (*type)(),
                     void (*read)(Asset&, const std::string&)) {
  auto& all = Shelf::All();
  all.insert(all.end() - 1, {home, extension, type, read});  // *.asset can hold any class
}

static auto& StandIns() {
  static std::vector<std::pair<const TypeInfo& (*)(), Ref<Object> (*)()>> all;
  return all;
}

void Resources::StandInFor(const TypeInfo& (*type)(), Ref<Object> (*standIn)()) {
  StandIns().emplace_back(type, standIn);
}

Ref<Object> Resources::StandIn(const std::type_info& type) {
  const TypeInfo* info = InfoOf(type);
  for (const auto& [known, standIn] : StandIns())
    if (info && info->IsA(known())) return standIn();
  return {};
}

Ref<Object> Resources::Load(std::string_view name, const std::type_info& type) {
  if (name.empty() || name.find("..") != name.npos) return {};
  for (const Shelf& shelf : Shelf::All()) {
    if (!shelf.MayHold(type)) continue;
    const Ref<Object> found = shelf.Open(shelf.PathOf(name));
    if (found && (shelf.HoldsPrefabs() || found->Type().IsA(*InfoOf(type)))) return found;
  }
  return {};
}

bool Resources::IsBroken(std::string_view name, const std::type_info& type) {
  for (const Shelf& shelf : Shelf::All()) {
    const auto known = shelf.MayHold(type) ? entries.find(shelf.PathOf(name)) : entries.end();
    if (known != entries.end() && known->second.isBroken) return true;
  }
  return false;
}

bool Resources::IsAnyBroken(const std::type_info& type) {
  return std::ranges::any_of(entries, [&](const auto& known) {
    return known.second.isBroken && std::ranges::any_of(Shelf::All(), [&](const Shelf& shelf) {
             return shelf.MayHold(type) && !shelf.NameOf(known.first).empty();
           });
  });
}

std::string Resources::WhyNone(std::string_view name, const std::type_info& type) {
  if (IsBroken(name, type)) return Text('"', name, "\" can't be read");
  const std::string wanted = type == typeid(GameObject) ? "prefab" : TypeName(type);
  const std::vector<std::string> names = Names(type);
  if (std::find(names.begin(), names.end(), name) != names.end())
    return Text('"', name, "\" is no ", wanted);
  std::string others;  // files of that name, but of other kinds
  for (const Shelf& shelf : Shelf::All())
    if (std::ranges::binary_search(Files(), shelf.PathOf(name)))
      others += Text(others.empty() ? ", only its ." : ", .", shelf.extension);
  std::string_view meant = name.substr(0, name.rfind('.'));  // it may be copied from a folder
  if (meant.starts_with("assets/")) meant.remove_prefix(7);
  return Text("There is no ", wanted, " \"", name, '"',
              others.empty() ? Suggestion(meant, names) : others);
}

std::vector<std::string> Resources::Scenes() { return Shelf{"scenes", "scene", {}, {}}.Names(); }

std::vector<std::string> Resources::Names(const std::type_info& type, std::string_view folder) {
  std::vector<std::string> names;
  for (const Shelf& shelf : Shelf::All()) {
    if (!shelf.MayHold(type)) continue;
    for (std::string& name : shelf.Names())
      if (name.starts_with(folder)) names.push_back(std::move(name));
  }
  return names;
}

static void AddTree(GameObject& root, std::vector<Ref<Object>>& to) {
  for (Component* component : root.Components()) to.push_back(component);
  for (Transform* child : root.transform->Children()) AddTree(*child->gameObject, to);
}

std::vector<Ref<Object>> Resources::Loaded() {
  std::vector<Ref<Object>> loaded;
  for (const auto& [path, entry] : entries) {
    if (auto* prefab = dynamic_cast<GameObject*>(entry.object.Get()))
      AddTree(*prefab, loaded);
    else if (entry.object)
      loaded.push_back(entry.object);
  }
  return loaded;
}

std::string Resources::NameOf(const Object& asset) {
  const auto* component = dynamic_cast<const Component*>(&asset);
  const Object& kept = component ? *component->gameObject : asset;
  for (const auto& [path, entry] : entries) {
    if (entry.object.Get() != &kept) continue;
    for (const Shelf& shelf : Shelf::All())
      if (std::string name = shelf.NameOf(path); !name.empty()) return name;
  }
  return {};
}

int Resources::LoadEverything() {
  const std::vector<std::string>& files = Files();
  for (const std::string& path : files) {
    if (path.ends_with(".md") || path.ends_with(".glsl")) continue;  // notes; parts of shaders
    const auto& shelves = Shelf::All();
    const auto shelf = std::find_if(shelves.begin(), shelves.end(), [&](const Shelf& shelf) {
      return !shelf.NameOf(path).empty();
    });
    if (shelf != shelves.end()) {
      shelf->Open(path);
    } else if (path.ends_with(".scene")) {
      if (const auto roots = ReadScene(path.substr(0, path.size() - 6)))
        for (GameObject* root : *roots) Object::DestroyImmediate(root);
    } else {
      Log::Error(Text("assets/", path, ": Nobody knows what to do with this file"));
    }
  }
  return static_cast<int>(files.size());
}

}  // namespace engine
