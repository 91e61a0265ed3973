/*
 * Compares the handlers declared in the game's headers with what the classes describe and what the
 * routers send. The headers are scanned as text for pairs of class and operation. Then each router
 * class among them is created once and its slots are filed under the full handler name, and each
 * pair is looked up in both places.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Text.h"
#include "halvorn/core/router/MessageRouter.h"

namespace halvorn {
namespace {

using Handlers = std::set<std::pair<std::string, std::string>>;  ///< class and operation

/// What the game's headers declare. Only they know of handlers that were forgotten in CALLS.
Handlers DeclaredHandlers(std::set<std::string>& classes) {
  std::string words;
  for (const std::string_view word : HandlerWords::kAll)
    words += Text(words.empty() ? "" : "|", word);
  // A handler counts if its line is indented and has no slash before the name, which leaves out
  // comments. A class counts if its line starts at the margin and has no semicolon, which leaves
  // out forward declarations.
  const std::regex handler("^  [^/]*\\b((" + words + ")\\w+)\\("), type("^class (\\w+)[^;]*$");
  const auto code = std::filesystem::path(Application::dataPath()).parent_path() / "halvorn";

  Handlers declared;
  for (const auto& file : std::filesystem::recursive_directory_iterator(code)) {
    if (file.path().extension() != ".h") continue;
    std::istringstream lines(File::Read(file.path()).value());
    std::string line, owner;
    for (std::smatch found; std::getline(lines, line);) {
      // The owner stays set until the next class line, so the class must be looked for before the
      // handler.
      if (std::regex_search(line, found, type)) classes.insert(owner = found[1]);
      if (std::regex_search(line, found, handler)) declared.emplace(owner, found[1]);
    }
  }
  return declared;
}

const Operation* Find(const TypeInfo& type, std::string_view name) {
  for (const Operation& operation : type.operations)
    if (operation.name == name) return &operation;
  return nullptr;
}

TEST(Handlers, AllFitAMessageOfSomeRouter) {
  World world;
  std::set<std::string> classes;
  const Handlers declared = DeclaredHandlers(classes);
  // Guards against a scan that finds next to nothing, with which the loop below would pass without
  // checking much.
  ASSERT_GT(declared.size(), 50u);

  // Several routers may have a message of the same name with different signatures; a handler is
  // right if it fits one of them. The slots belong to routers that live in the world above.
  std::multimap<std::string, const HandlerSlot*> slots;
  for (const TypeInfo* type : TypeInfo::All()) {
    if (!type->make || !type->IsA(MessageRouter::Info()) ||
        !classes.contains(std::string(type->name)))
      continue;
    auto& router = static_cast<MessageRouter&>(*world.Create()->AddComponent(*type));
    for (const RouterMessage* message : router.Messages())
      for (const HandlerSlot* slot : message->Slots())
        slots.emplace(Text(slot->word, message->name), slot);
  }

  for (const auto& [owner, name] : declared) {
    SCOPED_TRACE(owner + "::" + name);
    const TypeInfo* type = TypeInfo::Find(owner);
    ASSERT_TRUE(type);
    const Operation* operation = Find(*type, name);
    const auto [begin, end] = slots.equal_range(name);
    EXPECT_TRUE(operation) << "is missing in its CALLS";
    EXPECT_NE(begin, end) << "No router has such a message";
    // A missing operation or message has been reported by now, and there would be nothing to
    // compare.
    if (operation && begin != end) {
      EXPECT_TRUE(std::any_of(begin, end, [&](auto& it) { return it.second->Fits(*operation); }))
          << "has another parameter or result than its message";
    }
  }
}

}  // namespace
}  // namespace halvorn
