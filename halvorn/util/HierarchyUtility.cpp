/*
 * Finds the number of an enum value by its name; the spelling must match exactly, and an unknown
 * name throws.
 */
#include "halvorn/util/HierarchyUtility.h"

#include <stdexcept>

#include "engine/base/Text.h"

namespace halvorn {

std::int64_t HierarchyUtility::EnumValue(const std::type_info& type, std::string_view name) {
  for (const EnumName& entry : EnumNames(type))
    if (entry.name == name) return entry.value;
  throw std::invalid_argument(Text("\"", name, "\" is none of the values of ", TypeName(type)));
}

}  // namespace halvorn
