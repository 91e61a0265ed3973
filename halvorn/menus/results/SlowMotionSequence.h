#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The last moment of a cleared level, slowed down; then the way back to the board.
class SlowMotionSequence : public SingletonBehaviour<SlowMotionSequence> {
 public:
  void Restart();

 private:
  TYPE(SlowMotionSequence, SingletonBehaviour<SlowMotionSequence>)
};

}  // namespace halvorn
