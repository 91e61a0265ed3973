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

RoutineHandle HudManager::ShowPanelB(float seconds) {
  return Fade(mainGroupFade_, mainGroup, 1, seconds);
}
RoutineHandle HudManager::HidePanelB(float seconds) {
  return Fade(mainGroupFade_, mainGroup, 0, seconds);
}

RoutineHandle HudManager::Fade(RoutineHandle& fade, Ref<CanvasGroup> group, float alpha,
                               float seconds) {
  StopCoroutine(fade);
  return fade = TweenUtility::FadeCanvasGroup(this, group, seconds, alpha);
}

void HudManager::ShowPlayerName() {
  const bool shown = FrontEndSettings::Instance()->showPlayerName;
  nameText->gameObject->SetActive(shown);
  if (shown) nameText->text = SteamClient::Name();
}

bool HudLayoutSet::Contains(ControllerKind) const { return false; }
void HudLayoutSet::Activate() const {}
bool HudManager::IsInputBlocked() { return false; }
void HudManager::SetMenuInputBlocking() {}
void HudManager::ShowLocalizedNotice(float) {}
Ref<Label> HudManager::SpawnUiElement(std::string_view, bool, float, bool) { return {}; }
Ref<Label> HudManager::SpawnPooledUnderParent() { return {}; }
std::vector<Ref<Image>> HudManager::BuildIconRow(const std::vector<int>&) { return {}; }
Ref<NoticeFader> HudManager::SpawnMarkerUnderParent() { return {}; }
Ref<PromptWidget> HudManager::SpawnPromptA() { return {}; }
Ref<PromptWidget> HudManager::SpawnPromptB() { return {}; }
void HudManager::ShowPanelA(float) {}
void HudManager::HidePanelA(float) {}
RoutineHandle HudManager::ShowSidePanel(float) { return {}; }
RoutineHandle HudManager::HideSidePanel(float) { return {}; }
void HudManager::ShowCaptionGroupSlow() {}
void HudManager::HideCaptionGroup(float) {}
void HudManager::ClearCaptionGroup() {}
void HudManager::RefreshItemSlots() {}
void HudManager::AddGadgetIcon(Ref<ContentDefinition>) {}
void HudManager::RemoveGadgetIcon(Ref<ContentDefinition>) {}
void HudManager::ResetCounter() {}

}  // namespace halvorn
