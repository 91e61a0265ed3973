#include "halvorn/hud/HudManager.h"

#include "engine/scene/Describe.h"
#include "engine/services/SteamClient.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/FrontEndSettings.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(HudManager, FIELDS(mainGroup, nameText))

void HudManager::Start() {
  mainGroup->SetAlpha(0);
  ShowPanelB(0.15f);
  ShowPlayerName();
}

void HudManager::Update() {
  if (CheatCommands::hudHidden) mainGroup->SetAlpha(0);
}

void HudManager::ShowPanelB(float seconds) { Fade(1, seconds); }
void HudManager::HidePanelB(float seconds) { Fade(0, seconds); }

void HudManager::Fade(float alpha, float seconds) {
  StopCoroutine(mainGroupFade_);
  mainGroupFade_ = TweenUtility::FadeCanvasGroup(this, mainGroup, seconds, alpha);
}

void HudManager::ShowPlayerName() {
  const bool shown = FrontEndSettings::Instance()->showPlayerName;
  nameText->gameObject->SetActive(shown);
  if (shown) nameText->text = SteamClient::Name();
}

}  // namespace halvorn
