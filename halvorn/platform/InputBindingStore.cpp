/*
 * Backs the engine's input data with a map held in memory and a JSON file. Load reads the file
 * into a new store and lets the base class go on from there; changes reach the disk only through
 * Save, which writes the whole map.
 */
#include "halvorn/platform/InputBindingStore.h"

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/input/InputSettings.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/services/File.h"

namespace halvorn {

DESCRIBE(InputBindingStore)

namespace {

using Entries = std::map<std::string, std::string>;

std::string Path() { return Application::persistentDataPath() + "/bindings.json"; }

struct KeyValueStore : KeyValueStorage {
  explicit KeyValueStore(Entries entries) : entries(std::move(entries)) {}

  bool IsLoaded() const override { return true; }
  void Set(const std::string& key, const std::string& value) override { entries[key] = value; }
  // Throws for an unknown key, so HasKey has to be asked first.
  std::string Get(const std::string& key) const override { return entries.at(key); }
  bool HasKey(const std::string& key) const override { return entries.count(key); }
  void Save() override {
    try {
      File::Write(Path(), ToJsonText(entries));
    } catch (const FileError& error) {
      // A failed write is only logged; the entries stay in memory for another Save.
      Log::Error(Text("The bindings are not saved: ", error.what()));
    }
  }

  Entries entries;
};

Entries ReadEntries() {
  std::string fault;
  try {
    const auto text = File::Read(Path());
    if (!text) return {};
    Entries entries = FromJsonText<Entries>(*text);
    // The results are thrown away: parsing only proves that each text holds bindings. One that
    // doesn't throws, and the whole file is rejected.
    for (const auto& [map, bindings] : entries) FromJsonText<InputBindings>(bindings);
    return entries;
  } catch (const std::runtime_error& error) {
    fault = error.what();
  }
  // Setting the file aside can fail as well, hence a second try; either way the store starts
  // empty.
  try {
    Log::Error(
        Text("The bindings can't be read: ", fault, ". They are kept as ", File::SetAside(Path())));
  } catch (const FileError& error) {
    Log::Error(Text("The bindings can't be read: ", fault, ". ", error.what()));
  }
  return {};
}

}  // namespace

void InputBindingStore::Load() {
  storage = std::make_shared<KeyValueStore>(ReadEntries());
  InputDataStore::Load();
}

}  // namespace halvorn
