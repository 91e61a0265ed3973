/*
 * Creates the plain PlatformService on waking; Platform() must not be called earlier.
 */
#include "halvorn/platform/SaveFiles.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(SaveFiles)

void SaveFiles::Awake() {
  SingletonBehaviour::Awake();
  platform_ = std::make_shared<PlatformService>();
}

}  // namespace halvorn
