/*
 * Counts real seconds from the first call, by a clock that never goes backwards.
 */
#include "engine/base/Time.h"

#include <chrono>

namespace engine {

double Time::realtimeSinceStartupAsDouble() {
  using Clock = std::chrono::steady_clock;
  static const Clock::time_point start = Clock::now();
  return std::chrono::duration<double>(Clock::now() - start).count();
}

}  // namespace engine
