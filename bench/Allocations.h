#pragma once

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <new>

// Counts what a benchmark allocates. It replaces the program's operators: include it in one file.

inline long allocations = 0;

[[gnu::noinline]] void* operator new(std::size_t size) {
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

/// Reports the allocations of one round, from here to the end of the block.
struct AllocationCount {
  benchmark::State& state;
  long before = allocations;
  ~AllocationCount() {
    state.counters["allocations"] = benchmark::Counter(static_cast<double>(allocations - before),
                                                       benchmark::Counter::kAvgIterations);
  }
};
