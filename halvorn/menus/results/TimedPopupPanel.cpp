#include "halvorn/menus/results/TimedPopupPanel.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimedPopupPanel)

void TimedPopupPanel::SetTitle(std::string) {}
void TimedPopupPanel::SetCount(int, int) {}
void TimedPopupPanel::SetCountNow(int) {}
void TimedPopupPanel::SetTime(float) {}
void TimedPopupPanel::SetTitleAndCount(std::string, int) {}
void TimedPopupPanel::ShowModifier(const RunModifier&) {}
void TimedPopupPanel::ShowRecord(const RunModifier&) {}
void TimedPopupPanel::ResetCount() {}
void TimedPopupPanel::Dim() {}
void TimedPopupPanel::Hide() {}
void TimedPopupPanel::Show() {}
void TimedPopupPanel::BeginReveal() {}
void TimedPopupPanel::SkipFade() {}
void TimedPopupPanel::ResetFade() {}
void TimedPopupPanel::ApplyStyleAToTexts() {}
void TimedPopupPanel::ApplyStyleBToTexts() {}
void TimedPopupPanel::Update() {}
void TimedPopupPanel::UpdateValueText(bool) {}
void TimedPopupPanel::UpdateValueTextPlain() {}
void TimedPopupPanel::Finish() {}

}  // namespace halvorn
