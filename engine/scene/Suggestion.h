#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct TypeInfo;

/// The end of a message about a name that nobody knows: `; did you mean "ringTime"?` Empty when
/// none of the names there are is like it.
std::string Suggestion(std::string_view unknown, const std::vector<std::string>& names);
/// The same among the classes of a kind.
std::string Suggestion(std::string_view unknown, const TypeInfo& kind);
/// The same among objects, or whatever else has a `name`.
template <class Named>
std::string Suggestion(std::string_view unknown, const std::vector<Named>& known) {
  std::vector<std::string> names;
  for (const Named& it : known) {
    if constexpr (requires { it->Name(); })
      names.push_back(it->Name());
    else
      names.emplace_back(it.name);
  }
  return Suggestion(unknown, names);
}

}  // namespace engine
