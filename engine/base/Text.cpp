#include "engine/base/Text.h"

#include <cxxabi.h>

#include <charconv>
#include <cstdlib>

namespace engine {
namespace {

template <class Number>
void AppendNumber(std::string& text, Number number) {
  char digits[64];
  const auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
  text.append(digits, end);
}

}  // namespace

void AppendText(std::string& text, std::string_view part) { text += part; }
void AppendText(std::string& text, char part) { text += part; }
void AppendText(std::string& text, double part) { AppendNumber(text, part); }
void AppendText(std::string& text, float part) { AppendNumber(text, part); }
void AppendText(std::string& text, long long part) { AppendNumber(text, part); }
void AppendText(std::string& text, unsigned long long part) { AppendNumber(text, part); }

std::string TypeName(const std::type_info& type) {
  int status = 0;
  char* full = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
  std::string name = full ? full : type.name();
  std::free(full);
  const std::size_t arguments = name.find('<');
  const std::size_t colon = name.rfind(':', arguments);
  return colon == name.npos ? name : name.substr(colon + 1);
}

}  // namespace engine
