#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The average of the last so many numbers.
class RollingAverage {
 public:
  explicit RollingAverage(int capacity = 0) { Reset(capacity); }

  void Reset(int capacity);
  void Add(int value);     ///< throws without a capacity
  float Average() const {  ///< 0 before the first number
    return count_ ? static_cast<float>(sum_) / static_cast<float>(count_) : 0;
  }

 private:
  std::vector<int> samples_;
  std::size_t count_ = 0;
  std::size_t next_ = 0;
  std::int64_t sum_ = 0;
};

/// What was written down in each of the last frames, by name.
class SlotList {
 public:
  using Record = std::unordered_map<std::string, float>;

  explicit SlotList(int count) : records_(count) {}

  /// Begins a new record with the time in it, in place of the oldest.
  void Advance();
  Record& Current() { return records_[current_]; }
  /// Counted on from the current one, so that 1 is the oldest.
  Record& Get(int offset) { return records_.at((current_ + offset) % records_.size()); }
  void SetCurrentValue(const std::string& name, float value) { Current()[name] = value; }

 private:
  std::vector<Record> records_;
  std::size_t current_ = 0;
};
using ValueHistory = SlotList;

/// The names under which walkers write down how their legs do.
struct MotionChannels {
  static constexpr const char* kTime = "time";
  static constexpr const char* kLift = "lift";
  static constexpr const char* kPlanted = "planted";
  static constexpr const char* kStepNeed = "step need";
  static constexpr const char* kPhase = "phase";
  static constexpr const char* kOverstretched = "overstretched";
  static constexpr const char* kDescending = "descending";
  static constexpr const char* kHeight = "height";
  static constexpr const char* kSwingProgress = "swing progress";
  static constexpr const char* kStepUrge = "step urge";
  static constexpr const char* kPlantedTimeUrge = "urge by planted time";
  static constexpr const char* kFreshPlantUrge = "urge by fresh plant";
  static constexpr const char* kBehindBodyUrge = "urge behind body";
};

/// One line of a graph of recorded values.
struct GraphChannel {
  std::string name;
  Color color;
  bool visible = true;
};

}  // namespace halvorn
