/*
 * Answers the request for all world items with an empty list.
 */
#include "halvorn/run/ItemRoster.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ItemRoster)

std::vector<Ref<WorldItem>> ItemRoster::AllItems() const { return {}; }

}  // namespace halvorn
