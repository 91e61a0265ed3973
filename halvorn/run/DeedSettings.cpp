#include "halvorn/run/DeedSettings.h"

#include <algorithm>

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(DeedWay, what, times)
RECORD(Deed, name, ways)
DESCRIBE(DeedSettings, FIELDS(deeds))

bool Deed::IsDoneBy(std::string_view what, int times) const {
  return std::ranges::any_of(
      ways, [&](const DeedWay& way) { return way.what == what && way.times == times; });
}

const Deed* DeedSettings::Find(std::string_view name) const {
  const auto found = std::ranges::find(deeds, name, &Deed::name);
  return found == deeds.end() ? nullptr : &*found;
}

}  // namespace halvorn
