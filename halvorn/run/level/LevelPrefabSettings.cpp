/*
 * Describes to the engine the prefabs, the shader and the chances that levels share, field by
 * field.
 */
#include "halvorn/run/level/LevelPrefabSettings.h"

#include "engine/graphics/surfaces/Shader.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LevelPrefabSettings,
         FIELDS(linePrefab, spriteEffectPrefab, mapIconPrefab, moduleLabelPrefab, vertexColorShader,
                layerChangeChance, maxLayerOffset, categoryOneChance))

}  // namespace halvorn
