/*
 * Each effect gets a coroutine of its own, which makes a panel below this object, updates it each
 * frame and destroys it when the time is up.
 */
#include "halvorn/hud/panels/TimedEffectRunner.h"

#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(TimedEffectRunner, FIELDS(panelPrefab))

void TimedEffectRunner::Run(Ref<ContentDefinition> item, float seconds) {
  Run(item->Icon(), item->Label(), seconds);
}

void TimedEffectRunner::Run(Ref<Asset> icon, std::string name, float seconds) {
  // While this object is inactive the call is dropped, and nothing is kept for later.
  if (gameObject->activeInHierarchy()) StartCoroutine(CountDown(icon, std::move(name), seconds));
}

Routine TimedEffectRunner::CountDown(Ref<Asset> icon, std::string name, float seconds) {
  constexpr float kLast = 3;  // seconds that are heard to go by: he may rely on it in a fight
  const auto panel = Instantiate(panelPrefab, transform);
  panel->SetFolded(true);
  panel->ShowFull();
  panel->ShowRunningOut();
  panel->SetIcon(icon);
  panel->SetNameText(name);
  for (float whole = seconds, told = 0; seconds > 0; seconds -= Time::deltaTime) {
    // Text and sound change once for each whole second: 2.4 s left reads 3, and the next change
    // comes at 2.
    if (const float left = std::ceil(seconds); std::exchange(told, left) != left) {
      panel->SetLabelText(Text(left, " s"));
      if (left <= kLast && LevelManager::CanAct()) SoundEventManager::PostEvent("Gadget_Fades");
    }
    panel->SetProgress(seconds / whole);
    co_await NextFrame();
  }
  Destroy(panel->gameObject);
}

void TimedEffectRunner::ClearAll() {
  // A stopped countdown never gets to its own Destroy, so the panels are removed here, with
  // whatever else is a child.
  StopAllCoroutines();
  for (Transform* panel : transform->Children()) Destroy(panel->gameObject);
}

}  // namespace halvorn
