#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
}

namespace halvorn {

/// A part of a model, and the name of the bone that it hangs on.
struct ModelPart {
  Ref<GameObject> prefab;
  std::string bone;
};

/// A thing fixed to a model, with one more thing fixed to that.
struct ModelAttachment {
  ModelPart part, subPart;  ///< either may be none
};

/// What a model is put together from.
struct ModelPreset {
  std::string name;
  Ref<GameObject> bodyPrefab;
  std::vector<ModelPart> slots;  ///< the first one is the body when there is none
  std::vector<ModelAttachment> attachments;
  bool buildLods = false;  ///< names of renderers end in the level that they belong to
  bool setupAim = false;   ///< it gets a ShowcaseCharacter
};

class ModelPresetLibrary : public Asset {
 public:
  std::vector<ModelPreset> presets;

  TYPE(ModelPresetLibrary, Asset)
};

/// Shows one of several sets of renderers, by how much of the screen's height the thing fills.
class SizeLevels : public Behaviour {
 public:
  struct Level {
    float smallestShare;  ///< of the height, from which on it is shown
    std::vector<Ref<Renderer>> renderers;
  };
  std::vector<Level> levels;  ///< the finest first

 protected:
  void Update() override;

 private:
  int shown_ = -2;

  TYPE(SizeLevels, Behaviour)
};

/// Puts a model together below its object while its scene is read, and never during play.
class EffectLodBuilder : public Behaviour {
 public:
  Ref<ModelPresetLibrary> library;
  int presetIndex = 0;

  /// Takes the place of what it built before.
  void Build(const ModelPreset& preset);

  void OnFieldsChanged() override;

 private:
  /// Places on the body that have such a name; tells whoever wrote the preset if there are none.
  std::vector<Ref<Transform>> BonesOf(const GameObject& body, const std::string& name) const;
  Ref<GameObject> Place(const Ref<GameObject>& prefab, Transform& on);
  void Attach(const ModelAttachment& attachment, GameObject& body);
  void BuildLods(GameObject& model);
  void SetupAim();

  TYPE(EffectLodBuilder, Behaviour)
};

}  // namespace halvorn
