#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Sums up a run.
class TimedEventPage : public SingletonBehaviour<TimedEventPage> {
 public:
  void Show();
  bool IsShown() const { return isShown_; }

 private:
  bool isShown_ = false;

  TYPE(TimedEventPage, SingletonBehaviour<TimedEventPage>)
};

}  // namespace halvorn
