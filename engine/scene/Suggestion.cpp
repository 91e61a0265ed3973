#include "engine/scene/Suggestion.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/base/TypeInfo.h"

namespace engine {

/// How many letters have to be put in, taken out or changed to make one of the other.
static std::size_t LettersBetween(std::string_view a, std::string_view b) {
  std::vector<std::size_t> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (std::size_t i = 0; i < a.size(); ++i) {
    std::size_t diagonal = std::exchange(row[0], i + 1);
    for (std::size_t j = 0; j < b.size(); ++j) {
      const std::size_t changed = diagonal + (a[i] != b[j]);
      diagonal = row[j + 1];
      row[j + 1] = std::min({changed, row[j] + 1, diagonal + 1});
    }
  }
  return row.back();
}

/// "mole" and "enemies/mole" stand for "enemies/mole/mole".
static bool LacksOnlyFolders(std::string_view unknown, std::string_view name) {
  const std::string_view last = unknown.substr(unknown.rfind('/') + 1);
  return name.ends_with(Text('/', unknown)) || name == Text(unknown, '/', last);
}

/// "mloe" may be meant for "enemies/mole/mole", too.
static std::size_t LettersBesideFolders(std::string_view unknown, std::string_view name) {
  if (LacksOnlyFolders(unknown, name)) return 0;
  if (unknown.find('/') == unknown.npos) name.remove_prefix(name.rfind('/') + 1);
  return LettersBetween(ToLower(unknown), ToLower(name));
}

/// "RoomDoor" isn't meant for "RoomLamp", however long the name is of the room that both are in.
static bool DiffersWholly(std::string_view unknown, std::string_view name, std::size_t letters) {
  const auto end = std::ranges::mismatch(unknown, name);
  const auto rest = std::max(unknown.end() - end.in1, name.end() - end.in2);
  return letters > std::max<std::size_t>((rest + 1) / 2, 2);  // two may have changed places
}

std::string Suggestion(std::string_view unknown, const std::vector<std::string>& names) {
  std::size_t least = unknown.size() / 4 + 2;
  const std::string* nearest = nullptr;
  for (const std::string& name : names) {
    const std::size_t letters = LettersBesideFolders(unknown, name);
    if (letters >= least || DiffersWholly(unknown, name, letters)) continue;
    least = letters;
    nearest = &name;
  }
  return nearest ? Text("; did you mean \"", *nearest, "\"?") : "";
}

std::string Suggestion(std::string_view unknown, const TypeInfo& kind) {
  std::vector<std::string> names;
  for (const TypeInfo* type : TypeInfo::All())
    if (type->make && type->IsA(kind)) names.emplace_back(type->name);
  return Suggestion(unknown, names);
}

}  // namespace engine
