/*
 * Checks the order in which items choose their places: objectives, then sealers, then plain items
 * by how particular they are.
 */
#include "halvorn/run/level/WorldItemOrder.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

TEST(WorldItemOrder, LetsThePickiestChooseFirst) {
  World world;
  const auto make = [&](const char* name, WorldItemKind kind, bool avoids, bool reserved) {
    const auto item = world.Create<WorldItem>();
    item->gameObject->SetName(name);
    item->kind = kind;
    item->avoidsFlaggedSpots = avoids;
    item->mayUseReservedSpots = reserved;
    return item;
  };
  using Kind = WorldItemKind;
  // The names are the expected ranks. Among plain items, avoidsFlaggedSpots weighs more than
  // mayUseReservedSpots: 3 has both, 4 only the first, 5 only the second. The null starts in front
  // and must end last.
  std::vector<Ref<WorldItem>> items{
      nullptr,
      make("6", Kind::Plain, false, false),
      make("4", Kind::Plain, true, false),
      make("5", Kind::Plain, false, true),
      make("2", Kind::Sealer, false, false),
      make("3", Kind::Plain, true, true),
      make("1", Kind::Objective, false, false),
  };
  WorldItemOrder::Sort(items);
  std::string order;
  for (const auto& item : items) order += item ? item->Name() : "none";
  EXPECT_EQ(order, "123456none");
}

}  // namespace
}  // namespace halvorn
