#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Shows what a run has just unlocked.
class TimedEntryPage : public SingletonBehaviour<TimedEntryPage> {
 public:
  void Show();
  bool IsShown() const { return isShown_; }

 private:
  bool isShown_ = false;

  TYPE(TimedEntryPage, SingletonBehaviour<TimedEntryPage>)
};

}  // namespace halvorn
