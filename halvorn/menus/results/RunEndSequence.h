#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Tells what a cleared level has earned, line by line, and pays it out.
class RunEndSequence : public SingletonBehaviour<RunEndSequence> {
 public:
  void Begin();
  /// What the level that is about to begin asks for.
  void ShowPendingPopups();
  bool IsActive() const { return isActive_; }

 private:
  bool isActive_ = false;

  TYPE(RunEndSequence, SingletonBehaviour<RunEndSequence>)
};

}  // namespace halvorn
