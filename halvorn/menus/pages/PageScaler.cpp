#include "halvorn/menus/pages/PageScaler.h"

#include <algorithm>

#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/EventSystem.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(PageScaler)

constexpr float kMostScale = 1.1f;  ///< of the highest pages on a screen of 16 to 9

/// Whether it is still chosen, and the pointer over it.
static bool IsPointedAt(Ref<SelectableElement> row) {
  const Ref<MenuPage> page = MenuPage::CurrentPage();
  if (!page || page->selected != row) return false;
  const Ref<GameObject> object = EventSystem::Raycast(Input::mousePosition());
  return object && object->transform->IsChildOf(*row->transform);
}

void PageScaler::Start() {
  SaveManager::InterfaceScaleChanged.AddListener(Bind<&PageScaler::Follow>(this));
  Apply();
}

void PageScaler::Follow() {
  const Ref<MenuPage> page = MenuPage::CurrentPage();
  clicked_ = page && Input::GetMouseButtonUp(0) ? page->selected : nullptr;
  if (!clicked_ || !IsPointedAt(clicked_)) Apply();
}

void PageScaler::Update() {
  if (clicked_ && !IsPointedAt(clicked_)) Apply();
}

void PageScaler::Apply() {
  clicked_ = {};
  referenceResolution =
      Vector2(1920, 1080) / std::min(SaveManager::Options().interfaceScale, kMostScale);
}

}  // namespace halvorn
