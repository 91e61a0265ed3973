#include "halvorn/menus/results/RunResultsPresenter.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(RunResultsPresenter)

void RunResultsPresenter::ShowOutcome(Outcome) {}
void RunResultsPresenter::CloseBoard() {}
void RunResultsPresenter::FadeToEntryGroup() {}
void RunResultsPresenter::FadeToEventGroup() {}
void RunResultsPresenter::PlaceForMode() {}
void RunResultsPresenter::MovePlayerToStandPoint() {}
void RunResultsPresenter::FocusPlayerOnBoard(float) {}

}  // namespace halvorn
