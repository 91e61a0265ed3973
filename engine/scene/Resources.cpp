#include "engine/scene/Resources.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <typeindex>
#include <unordered_map>
#include <utility>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/scene/Frame.h"
#include "engine/scene/ObjectReader.h"

namespace engine {
namespace {

struct Entry {
  Ref<Object> object;
  bool isBroken = false;
};

/// By path, from assets/ on.
std::map<std::string, Entry, std::less<>> entries;

const bool forgotten = Frame::On(Frame::kReset, [] { entries.clear(); });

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

/// The files in a folder of assets/ and below it, by path from assets/ on.
std::vector<std::string> FilesIn(std::string_view folder) {
  namespace fs = std::filesystem;
  std::vector<std::string> files;
  std::error_code none;  // an unreadable folder has no files
  const fs::path root = Application::dataPath();
  for (fs::recursive_directory_iterator it(root / folder, none), end; it != end; it.increment(none))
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
      Log::Error(fault.what());
    } catch (const std::exception& fault) {
      entry.isBroken = true;
      Log::Error(ContentError(path, fault).what());
    }
    if (entry.isBroken) Object::DestroyImmediate(std::exchange(entry.object, {}));
    return entry.object;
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
    const auto text = File::Read(Text(Application::dataPath(), "/", path));
    if (!text) return;
    ObjectReader reader(path);
    const Json json = read ? Json::Object() : Json::Parse(*text);
    // On a shelf for one class that has such a field of its own, "type" is that field.
    const Json* typeName = type().FindField("type") ? nullptr : json.Find("type");
    auto* asset = static_cast<Asset*>(TypeOf(json, typeName).make());
    entry.object = asset;
    const std::string name = NameOf(path);
    asset->SetName(name.substr(name.rfind('/') + 1));
    asset->SetPath(path.substr(0, path.rfind('.')));

    if (read) read(*asset, *text);
    for (const Json& item : json.items)
      if (&item != typeName)
        reader.ReadField(item, asset->Type().fields, static_cast<Object*>(asset),
                         asset->Type().name);
    asset->OnLoaded();
  }

  const TypeInfo& TypeOf(const Json& json, const Json* typeName) const {
    const TypeInfo* chosen = typeName ? TypeInfo::Find(typeName->text) : &type();
    if (json.shape == Json::kObject && chosen && chosen->make && chosen->IsA(type()))
      return *chosen;
    if (typeName)
      throw JsonError(*typeName, Text("There is no asset of type ", typeName->Describe()));
    throw JsonError(json, "An asset looks like { \"type\": \"...\", ... }");
  }
};

std::string Resources::Find(std::string_view home, std::string_view name,
                            std::string_view extension) {
  std::string path = Text(home, "/", name, ".", extension);
  std::error_code none;
  if (!std::filesystem::exists(Text(Application::dataPath(), "/", path), none))
    path.erase(0, home.size() + 1);
  return path;
}

bool Resources::Keep(std::string_view home, std::string_view extension, const TypeInfo& (*type)(),
                     void (*read)(Asset&, const std::string&)) {
  auto& all = Shelf::All();
  all.insert(all.end() - 1, {home, extension, type, read});  // *.asset can hold any class
  return true;
}

static auto& StandIns() {
  static std::vector<std::pair<const TypeInfo& (*)(), Ref<Object> (*)()>> all;
  return all;
}

bool Resources::StandInFor(const TypeInfo& (*type)(), Ref<Object> (*standIn)()) {
  StandIns().emplace_back(type, standIn);
  return true;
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

std::vector<std::string> Resources::Names(const std::type_info& type, std::string_view folder) {
  std::vector<std::string> names;
  for (const Shelf& shelf : Shelf::All()) {
    if (!shelf.MayHold(type)) continue;
    for (const std::string& path : FilesIn(""))
      if (std::string name = shelf.NameOf(path); !name.empty() && name.starts_with(folder))
        names.push_back(std::move(name));
  }
  return names;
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
  const std::vector<std::string> files = FilesIn("");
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
