/*
 * Turns the JSON text of mesh recipes into shapes and keeps finished ones in a process-wide table,
 * by that text. MakeAhead starts a thread that reads the files in turn, claims a recipe's text
 * with Begin, shapes it without holding the lock and hands it over with End. Take removes a shape
 * from the table, first waiting if that very text is in work. One mutex guards the table, the
 * hashes of texts asked for and the text in work.
 */
#include "engine/graphics/shapes/recipes/RecipeStore.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <stdexcept>
#include <system_error>
#include <thread>
#include <unordered_map>
#include <unordered_set>

#include "engine/base/File.h"
#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

struct MeshFile {
  std::vector<MeshPart> parts;
  std::map<std::string, std::vector<MeshPart>> shapes;
};
RECORD(MeshFile, parts, shapes)

void KeepLines(const Json& from, std::vector<MeshPart>& parts) {
  // Items and parts are matched by position, so this has to run after the reader has filled the
  // parts.
  for (std::size_t i = 0; i < parts.size(); ++i) {
    parts[i].line = from.items[i].line;
    if (const Json* inner = from.items[i].Find("parts")) KeepLines(*inner, parts[i].parts);
  }
}

void AddUses(const std::vector<MeshPart>& parts, const ShapedRecipe::FindRecipe& find,
             std::map<std::string, std::size_t>& uses) {
  for (const MeshPart& part : parts) {
    if (part.use.empty()) {
      AddUses(part.parts, find, uses);
      continue;
    }
    try {
      // The right side is worked out first, so a `find` that throws leaves no entry behind.
      if (!uses.contains(part.use)) uses[part.use] = find(part.use).key;
    } catch (const std::invalid_argument& fault) {
      throw JsonError(part.line, fault.what());
    }
  }
}

std::mutex mutex;  // of all that follows but for the last two
std::condition_variable isMade;
auto& shapes = *new std::unordered_map<std::string, ShapedRecipe>;
std::unordered_set<std::size_t> taken;  ///< hashes of the texts that this game has asked for
std::string inWork;                     ///< a text
std::atomic<bool> isMaking;
// Declared last and so destroyed first: it is stopped and joined while the mutex above still
// exists.
std::jthread maker;

/// Reads files as they are needed.
class Files {
 public:
  explicit Files(std::map<std::string, std::string> paths) : paths_(std::move(paths)) {}

  const ShapedRecipe& Read(const std::string& name) {
    // The empty entry goes in before the file is read. A mesh that leads back to itself finds it
    // still empty and throws below instead of recursing, and a broken file isn't read again.
    const auto [entry, isNew] = known_.try_emplace(name);
    const auto path = paths_.find(name);
    if (isNew && path != paths_.end())
      if (auto text = File::Read(path->second))
        entry->second.emplace(
            std::move(*text), [this](const auto& used) -> auto& { return Read(used); });
    if (!entry->second) throw std::invalid_argument("it is missing, broken or uses itself");
    return *entry->second;
  }

 private:
  const std::map<std::string, std::string> paths_;
  std::map<std::string, std::optional<ShapedRecipe>> known_;
};

/// False when somebody has it, or works it out himself.
bool Begin(const std::string& text) {
  const std::lock_guard lock(mutex);
  if (taken.contains(std::hash<std::string>()(text)) || shapes.contains(text)) return false;
  inWork = text;
  return true;
}

// Has to follow a Begin that gave true, with nothing if shaping failed, or a Take of that text
// would wait for ever.
void End(std::optional<ShapedRecipe> made) {
  const std::lock_guard lock(mutex);
  if (made) shapes.insert_or_assign(inWork, std::move(*made));
  inWork.clear();
  isMade.notify_all();
}

void Make(const std::string& name, Files& files) {
  ShapedRecipe recipe = files.Read(name);
  if (!Begin(recipe.text)) return;
  try {
    recipe.Shape([&](const std::string& used) -> auto& { return files.Read(used).parts; });
    End(std::move(recipe));
  } catch (...) {
    End({});
    throw;
  }
}

}  // namespace

ShapedRecipe::ShapedRecipe(std::string source, const FindRecipe& find) : text(std::move(source)) {
  MeshFile file;
  JsonReader reader;
  reader.refuseUnknown = true;
  const Json json = Json::Parse(text);
  reader.Read(json, file);
  if (const Json* from = json.Find("parts")) KeepLines(*from, file.parts);
  parts = std::move(file.parts);
  shapes = std::move(file.shapes);
  AddUses(parts, find, uses);
  for (const auto& [name, bent] : shapes) AddUses(bent, find, uses);
  // The keys of used meshes go in too, so a change deep down climbs up: if A uses B and B uses C,
  // a new text of C alters the keys of all three. The map is sorted, which keeps the order of
  // hashing fixed.
  std::string all = text;
  for (const auto& [name, used] : uses) all += Text(name, used);
  key = std::hash<std::string>()(all);
}

void ShapedRecipe::Shape(const FindParts& find) {
  shape = ShapeParts(parts, find);
  for (const auto& [name, bent] : shapes) shape.AddBlendShape(name, ShapeParts(bent, find));
}

bool ShapedRecipe::HoldsFor(const FindRecipe& find) const {
  for (const auto& [name, used] : uses)
    if (find(name).key != used) return false;
  return true;
}

void RecipeStore::Put(ShapedRecipe recipe) {
  const std::lock_guard lock(mutex);
  std::string text = recipe.text;
  shapes.insert_or_assign(std::move(text), std::move(recipe));
}

std::optional<ShapedRecipe> RecipeStore::Take(const std::string& text) {
  std::unique_lock lock(mutex);
  // Noted before the wait, so that Begin refuses this text from now on.
  taken.insert(std::hash<std::string>()(text));
  isMade.wait(lock, [&] { return inWork != text; });
  auto node = shapes.extract(text);
  if (!node) return {};
  return std::move(node.mapped());
}

void RecipeStore::MakeAhead(std::map<std::string, std::string> paths) {
  // Stops and joins the former thread. That comes before the flag is set, as the old thread clears
  // it when it ends.
  maker = {};  // one at a time
  isMaking = true;
  const auto make = [paths = std::move(paths)](const std::stop_token& stop) {
    Files files(paths);
    for (const auto& [name, path] : paths) {
      if (stop.stop_requested()) break;
      try {
        Make(name, files);
      } catch (const std::exception&) {
        // Whoever loads it will say what is wrong with it.
      }
    }
    isMaking = false;
  };
  try {
    maker = std::jthread(make);
  } catch (const std::system_error&) {
    isMaking = false;  // no thread is to be had: each is made when it is needed
  }
}

bool RecipeStore::IsMaking() { return isMaking; }

void RecipeStore::Close() {
  // Joined before the lock is taken: the thread needs the mutex in End, and would never finish if
  // it were held here.
  maker = {};
  const std::lock_guard lock(mutex);
  taken.clear();
}

}  // namespace engine
