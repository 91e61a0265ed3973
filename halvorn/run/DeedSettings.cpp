/*
 * Looks up deeds by name and, within a deed, the count that one of its ways asks for; both
 * searches are linear and take the first match.
 */
#include "halvorn/run/DeedSettings.h"

#include <algorithm>

#include "engine/scene/Describe.h"

namespace halvorn {

RECORD(DeedWay, what, times)
RECORD(Deed, name, ways)
DESCRIBE(DeedSettings, FIELDS(deeds))

int Deed::TimesOf(std::string_view what) const {
  const auto way = std::ranges::find(ways, what, &DeedWay::what);
  return way == ways.end() ? 0 : way->times;
}

const Deed* DeedSettings::Find(std::string_view name) const {
  const auto found = std::ranges::find(deeds, name, &Deed::name);
  // Points into deeds, so it holds only until that vector changes.
  return found == deeds.end() ? nullptr : &*found;
}

}  // namespace halvorn
