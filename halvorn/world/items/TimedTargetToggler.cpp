#include "halvorn/world/items/TimedTargetToggler.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(TimedTargetToggler)

static constexpr float kNoticeTime = 2.5f;

std::string TimedTargetToggler::GetPromptText() const {
  return Localizer::Translate("Take the key");
}

void TimedTargetToggler::Use() {
  if (used) return;
  HidePrompt();
  ShowLabel(Localizer::Translate("A key: it opens one spent way"));
  labelHideTime = Time::time + kNoticeTime;
  ++PlayerCharacter::Instance()->keyCount;
  SoundLibrary::PlayWorldCueC(gameObject);
  if (const auto inventory = RunInventory::Instance()) inventory->IncrementCounter(0);
  Finish();
  if (const auto icon = GetComponent<MapIconView>()) icon->DestroyWithIcon();
}

}  // namespace halvorn
