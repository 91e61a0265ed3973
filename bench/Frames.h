#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "engine/World.h"

/// Milliseconds that this thread has worked: what others do meanwhile doesn't count.
inline double ProcessorTime() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

/// Lets frames pass and reports the longest: a player feels that one, and no mean shows it.
class FrameWatch {
 public:
  explicit FrameWatch(benchmark::State& state) : state_(state) {}
  ~FrameWatch() { state_.counters["longest frame, ms"] = longest_; }

  void Step(engine::World& world) {
    const double begin = ProcessorTime();
    world.Step();
    longest_ = std::max(longest_, ProcessorTime() - begin);
  }

 private:
  benchmark::State& state_;
  double longest_ = 0;
};
