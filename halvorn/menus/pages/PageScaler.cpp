/*
 * Sets the reference resolution of a canvas from the interface scale in the options, capped at
 * kMostScale. A change of scale reaches Follow, which applies it at once or, if it came with a
 * click on a row of the current page, leaves it to Update until the pointer has been off the rows
 * for a moment.
 */
#include "halvorn/menus/pages/PageScaler.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/EventSystem.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(PageScaler)

/// Whether the pointer is over one of its rows.
static bool IsPointedAt(const MenuPage& page) {
  const Ref<GameObject> object = EventSystem::Raycast(Input::mousePosition());
  return object && std::ranges::any_of(page.elements, [&](const Ref<SelectableElement>& row) {
           return row && object->transform->IsChildOf(*row->transform);
         });
}

void PageScaler::Start() {
  SaveManager::InterfaceScaleChanged.AddListener(Bind<&PageScaler::Follow>(this));
  Apply();
}

void PageScaler::Follow() {
  clicked_ = Input::GetMouseButtonUp(0) ? MenuPage::CurrentPage() : nullptr;
  if (!clicked_ || !IsPointedAt(*clicked_)) Apply();
}

void PageScaler::Update() {
  if (!clicked_) return;
  constexpr float kBetweenRows = 0.25f;  // seconds that he may take from one to the next
  // Back on a row the count starts again, so crossing the gap between two rows doesn't rescale the
  // page.
  beside_ = IsPointedAt(*clicked_) ? 0 : beside_ + Time::unscaledDeltaTime;
  if (beside_ > kBetweenRows || MenuPage::CurrentPage() != clicked_) Apply();
}

void PageScaler::Apply() {
  clicked_ = {};
  beside_ = 0;
  // A smaller reference makes everything larger: a scale of 1.1 gives about 1745 by 982.
  referenceResolution =
      Vector2(1920, 1080) / std::min(SaveManager::Options().interfaceScale, kMostScale);
}

}  // namespace halvorn
