#pragma once

#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

/// Lets data call a class by another name, too: `{other name, its own}`. What is read with it is
/// written under the class's own name.
struct OtherTypeNames {
  OtherTypeNames(std::initializer_list<std::pair<std::string_view, std::string_view>> names);

  static std::vector<std::string_view> All();
};

}  // namespace engine
