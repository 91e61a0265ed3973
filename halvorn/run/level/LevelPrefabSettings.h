#pragma once

#include "halvorn/core/SingletonAsset.h"

namespace engine {
class GameObject;
class Shader;
}  // namespace engine

namespace halvorn {

/// What levels are made of, whichever they are; `assets/settings/LevelPrefabSettings.asset`.
class LevelPrefabSettings : public SingletonAsset<LevelPrefabSettings> {
 public:
  Ref<GameObject> linePrefab;          ///< of tethers and all that links two things
  Ref<GameObject> spriteEffectPrefab;  ///< made when a level has none
  Ref<GameObject> mapIconPrefab;       ///< of things without an icon of their own
  Ref<GameObject> moduleLabelPrefab;   ///< tells the name of a room, for who builds
  Ref<Shader> vertexColorShader;       ///< of the rooms' palette

  float layerChangeChance = 0.2f;  ///< 0 to 1; that the layout steps a layer up or down
  int maxLayerOffset = 2;          ///< the furthest layer from the middle one
  float categoryOneChance = 0.7f;  ///< 0 to 1; that a spot for things of the first kind is used

  TYPE(LevelPrefabSettings, SingletonAsset<LevelPrefabSettings>)
};

}  // namespace halvorn
