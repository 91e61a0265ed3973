#include "halvorn/menus/results/RunStatsScreen.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunStatsScreen)

void RunStatsScreen::ShowForDuration() {}
bool RunStatsScreen::IsOnLastPage() const { return false; }
bool RunStatsScreen::IsOnLastTwoPages() const { return false; }
void RunStatsScreen::Open() {}
void RunStatsScreen::Back() {}
void RunStatsScreen::Update() {}
void RunStatsScreen::RevealPages() {}
void RunStatsScreen::ShowAllPages() {}

}  // namespace halvorn
