#pragma once

#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/GameObject.h"
#include "engine/scene/Json.h"

namespace engine {

/// Builds what prefabs, scenes and assets describe; objects stay outside any scene. First all
/// objects and components, then their fields: so everything may refer to everything. A mistake is
/// logged with file and line and costs no more than the value, component or object that it is in;
/// what can't be built at all is thrown. For engine/scene alone.
class ObjectReader : public JsonReader {
 public:
  /// The path is that of an asset; prefabs and scenes are told when they are built.
  explicit ObjectReader(std::string assetPath = {});
  ~ObjectReader() override;

  /// None when there is no such file.
  GameObject* BuildPrefab(const std::string& name, GameObject* parent = nullptr);
  /// False when there is no such file.
  bool BuildScene(const std::string& name);
  void Fill();

  const std::vector<GameObject*>& Roots() const { return roots_; }
  /// Destroys what was built, after an error.
  void Discard();

 private:
  /// One use of a file: ids hold within it.
  struct Scope {
    std::string path;
    const Scope* outer;
    std::map<std::string, GameObject*, std::less<>> ids;
  };
  struct Part {
    Component* component;
    const Json* fields;
    const Scope* scope;
  };

  const Json* Open(const std::string& path);
  GameObject& Nest(const Json& prefab, GameObject* parent);
  /// Layer and static flag hold for everything below, up to the `isRoot` of a nested prefab.
  GameObject& Build(const Json& node, GameObject* parent, bool isRoot);
  void Note(Component& component, const Json& node);
  void Apply(const Json& node, GameObject& object);
  void ApplyItem(const Json& item, GameObject& object);
  void ApplyComponent(const Json& item, GameObject& object);
  void FillPart(const Part& part);
  void ReadReference(const Json& from, const Kind& kind, void* value) override;
  void ReadMember(const Json& from, const Field& field, void* owner) override;
  bool ReadEntry(const Json& from, const Kind& kind, void* value) override;
  void MeetUnknown(const JsonError& fault) override;
  GameObject* Find(std::string_view reference) const;
  const std::string& Path() const;  ///< of what is being read

  /// Runs `work` inside a new scope; errors get its path.
  template <class Work>
  void In(const std::string& path, Work work);
  /// Goes on without what fails, and tells why. False if it did.
  template <class Work>
  bool Try(Work work);

  const std::string assetPath_;
  std::list<Scope> scopes_;
  std::vector<GameObject*> roots_;
  std::vector<Part> parts_;
  int objects_ = 0;
  Scope* scope_ = nullptr;      ///< being built
  const Part* part_ = nullptr;  ///< being filled
  const bool wasPlaying_;
};

/// The roots of a scene, ready for Life::EnterScene. None when it is missing or broken; that is
/// logged.
std::optional<std::vector<GameObject*>> ReadScene(const std::string& name);

}  // namespace engine
