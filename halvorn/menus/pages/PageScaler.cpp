#include "halvorn/menus/pages/PageScaler.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(PageScaler)

constexpr float kMostScale = 1.1f;  ///< of the highest pages on a screen of 16 to 9

void PageScaler::Start() {
  SaveManager::InterfaceScaleChanged.AddListener(Bind<&PageScaler::Apply>(this));
  Apply();
}

void PageScaler::Apply() {
  referenceResolution =
      Vector2(1920, 1080) / std::min(SaveManager::Options().interfaceScale, kMostScale);
}

}  // namespace halvorn
