#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The lift between a level and the next one: up to the board, where the next choice is made, and
/// down into the level that was chosen.
class RunFlowController : public SingletonBehaviour<RunFlowController> {
 public:
  enum class State { Idle, Rise, Browse, Close, SwitchLevels, Descend, Arrive, Finish, Release };

  /// Begins the way to the board.
  void StartSequence();
  bool IsActive() const { return state_ != State::Idle; }
  bool IsBrowsing() const { return state_ == State::Browse; }

 private:
  State state_ = State::Idle;

  TYPE(RunFlowController, SingletonBehaviour<RunFlowController>)
};

}  // namespace halvorn
