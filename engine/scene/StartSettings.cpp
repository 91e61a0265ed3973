/*
 * Describes StartSettings by its fields title, icon, scene and folder.
 */
#include "engine/scene/StartSettings.h"

#include "engine/scene/Describe.h"

namespace engine {

DESCRIBE(StartSettings, FIELDS(title, icon, scene, folder))

}  // namespace engine
