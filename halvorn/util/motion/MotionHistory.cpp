/*
 * Two ring buffers, one of integers and one of named values, each overwriting its oldest entry.
 */
#include "halvorn/util/motion/MotionHistory.h"

#include <algorithm>

#include "engine/base/Time.h"

namespace halvorn {

void RollingAverage::Reset(int capacity) {
  samples_.assign(capacity, 0);
  count_ = next_ = 0;
  sum_ = 0;
}

void RollingAverage::Add(int value) {
  int& oldest = samples_.at(next_);
  // With 1, 2, 3 held, adding 7 gives 6 + 7 - 1 = 12.
  sum_ += value - std::int64_t{oldest};
  oldest = value;
  count_ = std::min(count_ + 1, samples_.size());
  next_ = (next_ + 1) % samples_.size();
}

void SlotList::Advance() {
  current_ = (current_ + 1) % records_.size();
  Current().clear();
  SetCurrentValue(MotionChannels::kTime, Time::time);
}

}  // namespace halvorn
