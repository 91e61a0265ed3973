#pragma once

#include <deque>
#include <string_view>
#include <vector>

namespace engine {

enum class ProfilerCategory { Render, Scripts, Memory, Internal };
enum class ProfilerUnit { Count, Bytes, Nanoseconds };

/// A number about the running program.
struct ProfilerCounter {
  ProfilerCategory category;
  std::string_view name;
  ProfilerUnit unit;
  long long (*read)();

  static const std::vector<ProfilerCounter>& All();
  std::string_view CategoryName() const;
  std::string_view UnitName() const;
};

/// Keeps the last values of a counter. Whoever has one calls Sample in every frame.
class ProfilerRecorder {
 public:
  ProfilerRecorder() = default;
  /// Of a counter that does not exist it records nothing.
  ProfilerRecorder(ProfilerCategory category, std::string_view name, int capacity = 1);

  void Start() { isRunning_ = true; }
  void Sample();

  long long LastValue() const { return samples_.empty() ? 0 : samples_.back(); }
  const std::deque<long long>& Samples() const { return samples_; }  ///< the newest last

 private:
  const ProfilerCounter* counter_ = nullptr;
  std::size_t capacity_ = 1;
  bool isRunning_ = false;
  std::deque<long long> samples_;
};

}  // namespace engine
