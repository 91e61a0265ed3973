/*
 * Keeps the bindings as a map of strings in one record of the saved files. Load makes a fresh
 * store, asks for the record and hands the store to the base class as its storage.
 */
#include "halvorn/platform/input/InputBindingStore.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveFiles.h"

namespace halvorn {

DESCRIBE(InputBindingStore)

namespace {

using Entries = std::map<std::string, std::string>;
constexpr const char* kRecord = "bindings";

struct KeyValueStore : KeyValueStorage {
  bool IsLoaded() const override { return true; }
  void Set(const std::string& key, const std::string& value) override { entries[key] = value; }
  // Throws for a key that isn't there, so ask HasKey first.
  std::string Get(const std::string& key) const override { return entries.at(key); }
  bool HasKey(const std::string& key) const override { return entries.count(key); }
  void Save() override { SaveFiles::WriteAsync(kRecord, entries); }

  Entries entries;
};

}  // namespace

void InputBindingStore::Load() {
  const auto store = std::make_shared<KeyValueStore>();
  // The callback shares ownership of the store, which therefore lives until the answer is in, even
  // if another Load has replaced it as storage.
  SaveFiles::ReadAsync<Entries>(kRecord, [store](const Entries* stored) {
    if (stored) store->entries = *stored;
  });
  storage = store;
  InputDataStore::Load();
}

void InputBindingStore::OnApplicationQuit() {
  if (BackgroundWorker::HasFailedWrites()) storage->Save();  // there may be room by now
}

}  // namespace halvorn
