/*
 * Offers a fixed table of counters about the running program and recorders that keep their latest
 * readings. Each counter carries a function that fetches its value at the moment of the call. A
 * recorder finds its counter once, when it is made, and then reads it with each Sample after
 * Start.
 */
#include "engine/services/Profiler.h"

#include <malloc.h>
#include <unistd.h>

#include <cstdio>

#include "engine/base/Time.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Object.h"

namespace engine {

// The first two numbers in statm are the total and the resident size in pages, hence the page
// size: 300 pages of 4096 bytes are 1228800 bytes. If the file can't be opened or read, the result
// is 0.
static long long ResidentMemory() {
  long long total = 0, resident = 0;
  if (std::FILE* file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%lld %lld", &total, &resident) != 2) resident = 0;
    std::fclose(file);
  }
  return resident * sysconf(_SC_PAGESIZE);
}

const std::vector<ProfilerCounter>& ProfilerCounter::All() {
  using Category = ProfilerCategory;
  using Unit = ProfilerUnit;
  // Built at the first call and constant from then on, so the pointers that recorders keep into it
  // stay valid.
  static const std::vector<ProfilerCounter> all = {
      {Category::Internal, "Frame Time", Unit::Nanoseconds,
       [] { return static_cast<long long>(Time::unscaledDeltaTime * 1e9); }},
      {Category::Memory, "Heap Memory", Unit::Bytes,
       [] { return static_cast<long long>(mallinfo2().uordblks); }},
      {Category::Memory, "Resident Memory", Unit::Bytes, &ResidentMemory},
      {Category::Render, "Renderers", Unit::Count,
       [] { return static_cast<long long>(Renderer::All().size()); }},
      {Category::Render, "Textures", Unit::Count,
       [] { return static_cast<long long>(Device::Get().Count().textures); }},
      {Category::Render, "Buffers", Unit::Count,
       [] { return static_cast<long long>(Device::Get().Count().buffers); }},
      {Category::Render, "Framebuffers", Unit::Count,
       [] { return static_cast<long long>(Device::Get().Count().framebuffers); }},
      {Category::Scripts, "Components", Unit::Count,
       [] { return static_cast<long long>(Object::ComponentCount()); }},
  };
  return all;
}

std::string_view ProfilerCounter::CategoryName() const {
  // Indexed by the value of the enum, so the names must stand in the order of ProfilerCategory.
  constexpr std::string_view kNames[] = {"Render", "Scripts", "Memory", "Internal"};
  return kNames[static_cast<int>(category)];
}

std::string_view ProfilerCounter::UnitName() const {
  // In the order of ProfilerUnit, for the same reason.
  constexpr std::string_view kNames[] = {"count", "bytes", "nanoseconds"};
  return kNames[static_cast<int>(unit)];
}

ProfilerRecorder::ProfilerRecorder(ProfilerCategory category, std::string_view name, int capacity)
    : capacity_(capacity) {
  for (const ProfilerCounter& counter : ProfilerCounter::All())
    if (counter.category == category && counter.name == name) counter_ = &counter;
}

void ProfilerRecorder::Sample() {
  if (!isRunning_ || !counter_) return;
  // Makes room before adding: with a capacity of 3, the readings 5, 6, 7, 8 leave 6, 7, 8.
  if (samples_.size() == capacity_) samples_.pop_front();
  samples_.push_back(counter_->read());
}

}  // namespace engine
