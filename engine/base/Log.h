#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Text.h"

namespace engine {

class Object;

enum class LogLevel { Info, Warning, Error };

struct LogLine {
  LogLevel level;
  std::string text;
};

/// The game's log: one line each, on the standard error stream. May be called from any thread.
struct Log {
  static void Info(std::string_view line, const Object* about = nullptr);
  static void Warning(std::string_view line, const Object* about = nullptr);
  static void Error(std::string_view line, const Object* about = nullptr);

  /// Logs the exception being handled; call it from a catch block.
  static void Exception(std::string_view where, const Object* about = nullptr);

  /// Does some work and logs what it throws, so that whoever comes next still has his turn.
  template <class Work>
  static void Guard(std::string_view where, const Object* about, Work&& work) {
    try {
      work();
    } catch (...) {
      Exception(where, about);
    }
  }

  /// The text of the exception being handled.
  static std::string CurrentException();

  /// The last 200 lines, the newest last.
  static std::vector<LogLine> Recent();
};

/// Holds back the log while it lives, so that a test can read it.
class LogCapture {
 public:
  using Line = LogLine;

  LogCapture();
  ~LogCapture();
  LogCapture(const LogCapture&) = delete;

  std::vector<Line> Lines() const;  ///< so far; other threads may go on
  int Count(LogLevel level) const;
  bool Contains(std::string_view words) const;
  void Clear();

 private:
  friend struct Log;
  std::vector<Line> lines_;
  LogCapture* outer_;
};

}  // namespace engine
