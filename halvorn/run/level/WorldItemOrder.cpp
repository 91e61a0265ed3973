/*
 * Sorts world items by a small rank, where a lower number chooses its place earlier.
 */
#include "halvorn/run/level/WorldItemOrder.h"

#include <algorithm>

#include "halvorn/util/ListUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

static int Rank(const Ref<WorldItem>& item) {
  if (!item) return 6;
  if (item->kind == WorldItemKind::Objective) return 0;
  if (item->kind == WorldItemKind::Sealer) return 1;
  // Gives 2 to 5: avoiding flagged spots without using reserved ones is 2 + 0 + 1 = 3.
  return 2 + 2 * !item->avoidsFlaggedSpots + !item->mayUseReservedSpots;
}

int WorldItemOrder::Compare(const Ref<WorldItem>& a, const Ref<WorldItem>& b) {
  return Rank(a) - Rank(b);
}

void WorldItemOrder::Sort(std::vector<Ref<WorldItem>>& items) {
  // The shuffle must come first, as the stable sort then keeps its random order among equal ranks.
  ListUtility::Shuffle(items);
  std::stable_sort(items.begin(), items.end(),
                   [](const auto& a, const auto& b) { return Compare(a, b) < 0; });
}

}  // namespace halvorn
