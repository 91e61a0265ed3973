#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <typeinfo>

namespace engine {

void AppendText(std::string& text, std::string_view part);
void AppendText(std::string& text, char part);
void AppendText(std::string& text, double part);  ///< as few digits as read back the same
void AppendText(std::string& text, float part);
void AppendText(std::string& text, long long part);
void AppendText(std::string& text, unsigned long long part);

/// Puts words and numbers together: Text("at ", 3, ":", 0.5f).
template <class... Parts>
std::string Text(const Parts&... parts) {
  std::string text;
  auto append = [&](const auto& part) {
    using Part = std::remove_cvref_t<decltype(part)>;
    if constexpr (std::same_as<Part, bool>) {
      AppendText(text, std::string_view(part ? "true" : "false"));
    } else if constexpr (std::same_as<Part, char> || std::floating_point<Part>) {
      AppendText(text, part);
    } else if constexpr (std::signed_integral<Part>) {
      AppendText(text, static_cast<long long>(part));
    } else if constexpr (std::unsigned_integral<Part>) {
      AppendText(text, static_cast<unsigned long long>(part));
    } else {
      AppendText(text, std::string_view(part));
    }
  };
  (append(parts), ...);
  return text;
}

/// Whether small and capital letters alone tell them apart.
bool IsSameIgnoringCase(char a, char b);
bool IsSameIgnoringCase(std::string_view a, std::string_view b);

/// "engine::Transform" as "Transform".
std::string TypeName(const std::type_info& type);

}  // namespace engine
