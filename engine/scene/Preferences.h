#pragma once

#include <string>
#include <string_view>

namespace engine {

/// A few texts that outlive the program, in the user's folder. Each change is on disk at once.
struct Preferences {
  static std::string GetString(std::string_view key, std::string_view fallback = "");
  static void SetString(std::string_view key, std::string_view value);
  static bool HasKey(std::string_view key);
};

}  // namespace engine
