/*
 * Carries the bindings of each player's maps to and from a KeyValueStorage, as one JSON text per
 * map. Save and Load share a convention: an empty list means that the player cleared the action, a
 * missing one that the stored text doesn't know it. Without a loaded storage both do nothing.
 */
#include "engine/input/InputDataStore.h"

#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"

namespace engine {

DESCRIBE(InputDataStore)

namespace {

std::string KeyOf(const InputPlayer& player, const ControllerMap& map) {
  // In the order of ControllerKind, whose value is the index. The words are part of the stored
  // keys, so with other words Load would not find what was saved before.
  static constexpr const char* kKinds[] = {"keyboard", "mouse", "joystick"};
  return Text("player", player.id, "/", kKinds[static_cast<int>(map.kind)], "/", map.category, "/",
              map.layout);
}

/// What the game itself binds there.
InputBindings DefaultsOf(const ControllerMap& map) {
  for (const InputMapData& data : InputKit::DefaultMaps())
    if (data.controller == map.kind && data.category == map.category && data.layout == map.layout)
      return data.bindings;
  return {};
}

/// One that is damaged costs him none of his other keys.
InputBindings ReadBindings(std::string_view text) {
  InputBindings bindings;
  // Only the reading of a single action is guarded here. An error from Parse leaves for Load,
  // before the map has been touched.
  for (const Json& action : Json::Parse(text).items) {
    try {
      std::vector<std::string> elements;
      JsonReader().Read(action, elements);
      bindings[action.key] = std::move(elements);
    } catch (const JsonError& error) {
      Log::Warning(Text("The stored keys for ", action.key, " can't be read: ", error.what()));
    }
  }
  return bindings;
}

}  // namespace

void InputDataStore::Load() {
  if (!storage || !storage->IsLoaded()) return;
  for (Ref<InputPlayer> player : InputKit::Players()) {
    for (Ref<ControllerMap> map : player->Maps()) {
      const std::string key = KeyOf(*player, *map);
      if (!storage->HasKey(key)) continue;
      try {
        const InputBindings stored = ReadBindings(storage->Get(key));
        map->Read(stored);
        InputBindings bindings = map->Write();
        // Stored are Jump with nothing and Fire with Q, the defaults bind Jump, Fire and Run: Jump
        // stays empty, Fire keeps Q and only Run gets its default, because merge adds just the
        // actions that are missing.
        for (const auto& [action, elements] : stored)
          if (elements.empty()) bindings[action];  // he wants none
        // Actions that are younger than what is stored, or for which nothing in it makes sense.
        bindings.merge(DefaultsOf(*map));
        map->Read(bindings);
      } catch (const JsonError& error) {
        Log::Warning(Text("The stored bindings ", key, " can't be read: ", error.what()));
      }
    }
  }
}

void InputDataStore::Save() {
  if (!storage || !storage->IsLoaded()) return;
  for (Ref<InputPlayer> player : InputKit::Players())
    for (Ref<ControllerMap> map : player->Maps()) {
      InputBindings bindings = map->Write();
      // Leaves alone what is bound and adds an empty list for the rest.
      for (const auto& [action, elements] : DefaultsOf(*map)) bindings.try_emplace(action);
      storage->Set(KeyOf(*player, *map), ToJsonText(bindings, false));
    }
  storage->Save();
}

Ref<InputDataStore> InputDataStore::Current() { return FindObjectOfType<InputDataStore>(); }

}  // namespace engine
