#include "halvorn/hud/panels/TimedEffectRunner.h"

#include <cmath>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

DESCRIBE(TimedEffectRunner, FIELDS(panelPrefab))

Routine TimedEffectRunner::CountDown(Ref<ContentDefinition> item, float seconds) {
  const auto panel = Instantiate(panelPrefab, transform);
  panel->SetFolded(true);
  panel->ShowFull();
  panel->ShowRunningOut();
  panel->SetIcon(item->Icon());
  panel->SetNameText(item->Label());
  for (const float whole = seconds; seconds > 0; --seconds) {
    panel->SetLabelText(Text(std::round(seconds * 10) / 10, " s"));
    panel->SetProgress(seconds / whole);
    co_await Seconds(1);
  }
  Destroy(panel->gameObject);
}

void TimedEffectRunner::ClearAll() {
  StopAllCoroutines();
  for (Transform* panel : transform->Children()) Destroy(panel->gameObject);
}

}  // namespace halvorn
