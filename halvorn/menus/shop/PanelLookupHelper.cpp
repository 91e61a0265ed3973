/*
 * Passes the selection between the panels of a page. StepTo() selects just the new panel; the old
 * one is deselected by the host, which Select() tells of the change. Deselected panels are dimmed
 * to the alpha that the host gives.
 */
#include "halvorn/menus/shop/PanelLookupHelper.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/pages/ChosenLook.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(PanelLookupHelper, FIELDS(previous, next))

IPanelHost* PanelLookupHelper::CurrentHost() {
  if (ScrollMenuScreen::IsOpen()) return ScrollMenuScreen::Instance().Get();
  return RewardPresentation::Instance().Get();
}

float PanelLookupHelper::DimAlpha() {
  const IPanelHost* host = CurrentHost();
  return host ? host->DimAlpha() : 1;
}

void PanelLookupHelper::Awake() { group_ = GetComponent<CanvasGroup>(); }

void PanelLookupHelper::SetAlpha(float alpha) {
  if (group_) group_->SetAlpha(alpha);
}
void PanelLookupHelper::Dim() { SetAlpha(DimAlpha()); }
void PanelLookupHelper::FadeToDim(float seconds) {
  TweenUtility::FadeCanvasGroup(this, group_, seconds, DimAlpha());
}
void PanelLookupHelper::RefreshDim() {
  if (!selected_) Dim();
}

// selected_ and the look are set after SetCurrentPanel(): a host that still has this panel as its
// current one calls Deselect() on it, which would undo them. A second call warns, but goes on.
void PanelLookupHelper::Select() {
  if (selected_) Log::Warning(Text(gameObject->Name(), " is selected already"), this);
  if (IPanelHost* host = CurrentHost()) host->SetCurrentPanel(this);
  selected_ = true;
  SetAlpha(1);
  if (const auto look = GetComponent<ChosenLook>()) look->Show(true);
}

void PanelLookupHelper::Deselect() {
  selected_ = false;
  Dim();
  if (const auto look = GetComponent<ChosenLook>()) look->Show(false);
}

// A neighbour that is missing, inactive or the panel itself ends the step without a sound; the one
// beyond it isn't tried.
void PanelLookupHelper::StepTo(Ref<PanelLookupHelper> panel) {
  if (!panel || panel == this || !panel->gameObject->activeInHierarchy()) return;
  panel->Select();
  SoundLibrary::PlayOptionCue();
}
void PanelLookupHelper::SelectNext() { StepTo(next); }
void PanelLookupHelper::SelectPrevious() { StepTo(previous); }

}  // namespace halvorn
