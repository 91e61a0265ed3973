/*
 * Keeps texts by key in memory, backed by one JSON file. The first access reads it; a change
 * writes the whole file at once, and a write that failed is tried again from the frame hook.
 */
#include "engine/scene/Preferences.h"

#include <map>

#include "engine/base/Application.h"
#include "engine/base/AtStart.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

struct Store {
  bool isRead = false;
  bool isStored = true;  ///< as it is now
  std::map<std::string, std::string> texts;
};
Static<Store> store;

std::string Path() { return Text(Application::persistentDataPath(), "/preferences.json"); }

std::map<std::string, std::string>& Texts() {
  // Marked as read before trying, so a file that fails isn't read again on each access.
  if (std::exchange(store->isRead, true)) return store->texts;
  try {
    constexpr std::size_t kMostBytes = 1 << 20;  // or reading it would keep the game from starting
    if (const auto text = File::Read(Path(), kMostBytes)) ReadJsonText(*text, store->texts);
  } catch (const std::exception& fault) {
    File::SetAside(Path(), fault.what());  // the next change would replace it
    // Reading may have filled in some entries before it failed.
    store->texts.clear();
  }
  return store->texts;
}

void Write() {
  // Only a write that gets through sets this back to true.
  store->isStored = false;
  try {
    File::Write(Path(), ToJsonText(store->texts));
    store->isStored = true;
  } catch (const FileError& fault) {
    Log::Error(fault.what());
  }
}

// The disk was full, and may have room by now.
AT_START(Frame::On(Frame::kOver, [] {
  if (!store->isStored) Write();
}));

}  // namespace

std::string Preferences::GetString(std::string_view key, std::string_view fallback) {
  const auto found = Texts().find(std::string(key));
  return found == Texts().end() ? std::string(fallback) : found->second;
}

void Preferences::SetString(std::string_view key, std::string_view value) {
  const auto [place, isNew] = Texts().try_emplace(std::string(key));
  // A new key set to "" equals its fresh entry, yet has to be written; only a known key with the
  // same value skips the disk.
  if (!isNew && place->second == value) return;
  place->second = value;
  Write();
}

bool Preferences::HasKey(std::string_view key) { return Texts().contains(std::string(key)); }

}  // namespace engine
