#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The board that shows how a level ended, the map of the run and what each choice offers.
class RunResultsPresenter : public SingletonBehaviour<RunResultsPresenter> {
 public:
  enum class Outcome { Choices, Level, Event };

  void ShowOutcome(Outcome outcome);
  void CloseBoard();
  void FadeToEntryGroup();
  void FadeToEventGroup();
  /// Lays the board so that the present place on the map lies before the player.
  void PlaceForMode();
  bool IsShown() const { return isShown_; }

  static void MovePlayerToStandPoint();
  /// Turns the player to the board and keeps him there.
  void FocusPlayerOnBoard(float seconds);

 private:
  bool isShown_ = false;

  TYPE(RunResultsPresenter, SingletonBehaviour<RunResultsPresenter>)
};

}  // namespace halvorn
