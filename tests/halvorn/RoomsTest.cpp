/*
 * Holds the folders of the game to the order in which halvorn/README.md lists them. RoomsInOrder
 * reads that order, and a room's index in it is its height: a header may include from its own room
 * or a lower one. Files of the engine may include nothing from halvorn at all.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "engine/base/Application.h"

namespace halvorn {
namespace {

namespace fs = std::filesystem;

std::vector<std::string> LinesOf(const fs::path& file) {
  std::vector<std::string> lines;
  std::ifstream text(file);
  for (std::string line; std::getline(text, line);) lines.push_back(line);
  return lines;
}

/// From the ground up, as the first table of halvorn/README.md lists them: | `core/` | ... |
std::vector<std::string> RoomsInOrder(const fs::path& root) {
  std::vector<std::string> rooms;
  for (const std::string& line : LinesOf(root / "halvorn/README.md")) {
    // Tables under later headings don't count.
    if (line.starts_with("## ")) break;
    if (!line.starts_with("| `")) continue;
    // Just the first cell, so that a folder mentioned in the description doesn't become a room.
    const std::string first = line.substr(0, line.find('|', 1));
    // One cell may name several rooms: "`core/`, `combat/`" gives "core", then "combat".
    for (auto end = first.find("/`"); end != first.npos; end = first.find("/`", end + 1)) {
      const auto begin = first.rfind('`', end) + 1;
      rooms.push_back(first.substr(begin, end - begin));
    }
  }
  return rooms;
}

/// "combat" for `#include "halvorn/combat/..."`; empty for anything else.
std::string IncludedRoom(const std::string& line) {
  constexpr std::string_view kBegin = "#include \"halvorn/";
  // A header directly in halvorn has no further slash after the prefix, so it belongs to no room
  // and any room may include it.
  const auto end = line.find('/', kBegin.size());
  return line.starts_with(kBegin) && end != line.npos
             ? line.substr(kBegin.size(), end - kBegin.size())
             : "";
}

}  // namespace

/// Else whoever needs a tool of one room gets half of the game with it.
TEST(Rooms, HaveHeadersThatKnowNoneAboveThem) {
  const fs::path root = fs::path(engine::Application::dataPath()).parent_path();
  const auto rooms = RoomsInOrder(root);
  const auto placeOf = [&](const std::string& room) {
    // A name that isn't listed gets rooms.size(), which is above each listed room. So an unlisted
    // folder fails the first check, and including from one fails the second.
    return std::ranges::find(rooms, room) - rooms.begin();
  };
  for (const auto& room : fs::directory_iterator(root / "halvorn")) {
    if (!room.is_directory()) continue;
    const auto own = placeOf(room.path().filename());
    EXPECT_LT(own, std::ssize(rooms)) << "halvorn/README.md doesn't list " << room.path();
    for (const auto& file : fs::recursive_directory_iterator(room)) {
      // Source files are free to include from higher rooms.
      if (file.path().extension() != ".h") continue;
      for (const std::string& line : LinesOf(file.path())) {
        const std::string other = IncludedRoom(line);
        // With "core" at 0 and "combat" at 1, a header in core that includes one of combat fails,
        // as 1 > 0; the reverse passes.
        EXPECT_TRUE(other.empty() || placeOf(other) <= own)
            << file.path() << ": " << line << ", a room above its own in halvorn/README.md";
      }
    }
  }
  for (const auto& entry : fs::recursive_directory_iterator(root / "engine"))
    for (const std::string& line : LinesOf(entry.path()))
      EXPECT_FALSE(line.starts_with("#include \"halvorn/")) << entry.path() << ": " << line;
}

}  // namespace halvorn
