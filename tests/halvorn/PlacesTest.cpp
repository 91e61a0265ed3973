#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "engine/base/Application.h"
#include "engine/base/TypeInfo.h"
#include "engine/base/TypeNames.h"
#include "engine/scene/Component.h"
#include "halvorn/Engine.h"

namespace halvorn {
namespace {

/// Components that the game does without, and why. Whoever finds one a place takes it off the list;
/// whoever adds a class gives it a place.
const std::map<std::string_view, std::string_view> kUnmet = {
    {"VideoPlayer", "nothing decodes films; the introduction is played by the game itself"},
};

std::string TextOf(const std::filesystem::path& file) {
  std::stringstream text;
  text << std::ifstream(file).rdbuf();
  return text.str();
}

/// The names between `begin` and `end` in all files of a folder.
void Gather(const std::filesystem::path& folder, std::string_view begin, std::string_view end,
            std::set<std::string>& names) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    const std::string text = TextOf(entry);
    for (auto at = text.find(begin); at != std::string::npos; at = text.find(begin, at)) {
      const auto first = at += begin.size();
      while (at < text.size() && (std::isalnum(text[at]) || text[at] == '_')) ++at;
      if (text.compare(at, end.size(), end) == 0) names.insert(text.substr(first, at - first));
    }
  }
}

/// Commands of the console are called by name, and nobody makes an object of them.
bool IsListOfCommands(const TypeInfo& type) {
  return type.fields.size() == type.base->fields.size() && type.messages == type.base->messages &&
         std::all_of(type.operations.begin() + std::ssize(type.base->operations),
                     type.operations.end(),
                     [](const Operation& operation) { return operation.isStatic; });
}

}  // namespace

TEST(Places, OtherNamesLeadToComponentsToo) {
  EXPECT_FALSE(OtherTypeNames::All().empty());
  for (const std::string_view name : OtherTypeNames::All())
    EXPECT_NE(TypeInfo::Find(name), nullptr) << name;
}

/// Assets name it, or code adds it to an object, if only when it is first asked for. Bases count if
/// one of their own does.
TEST(Places, ThereAreSomeForEachComponent) {
  const std::filesystem::path assets = Application::dataPath(), root = assets.parent_path();
  std::set<std::string> used, known;
  Gather(assets, "\"", "\":", used);
  for (const char* code : {"halvorn", "engine"}) {
    Gather(root / code, "AddComponent<", ">", used);
    Gather(root / code, "PersistentSingletonBehaviour<", ">", used);
    Gather(root / code, "TYPE(", ",", known);  // and not in a test
  }

  std::set<const TypeInfo*> bases;
  for (const TypeInfo* type : TypeInfo::All()) bases.insert(type->base);
  for (const TypeInfo* type : TypeInfo::All()) {
    const std::string name(type->name);
    if (!type->make || !type->IsA(Component::Info()) || bases.contains(type)) continue;
    if (!known.contains(name) || IsListOfCommands(*type)) continue;
    const bool isUsed = used.contains(name);
    const bool isSpared = kUnmet.contains(type->name);
    if (!isUsed && !isSpared)
      ADD_FAILURE() << type->name << " is in no asset, and no code makes it";
    if (isUsed && isSpared) ADD_FAILURE() << type->name << " has its place: take it off the list";
  }
}

}  // namespace halvorn
