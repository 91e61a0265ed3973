#include "engine/input/InputDataStore.h"

#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"

namespace engine {

DESCRIBE(InputDataStore)

namespace {

std::string KeyOf(const InputPlayer& player, const ControllerMap& map) {
  static constexpr const char* kKinds[] = {"keyboard", "mouse", "joystick"};
  return Text("player", player.id, "/", kKinds[static_cast<int>(map.kind)], "/", map.category, "/",
              map.layout);
}

}  // namespace

void InputDataStore::Load() {
  if (!storage || !storage->IsLoaded()) return;
  for (Ref<InputPlayer> player : InputKit::Players()) {
    for (Ref<ControllerMap> map : player->Maps()) {
      const std::string key = KeyOf(*player, *map);
      if (!storage->HasKey(key)) continue;
      try {
        map->Read(FromJsonText<InputBindings>(storage->Get(key)));
      } catch (const JsonError& error) {
        Log::Warning(Text("The stored bindings ", key, " can't be read: ", error.what()));
      }
    }
  }
}

void InputDataStore::Save() {
  if (!storage || !storage->IsLoaded()) return;
  for (Ref<InputPlayer> player : InputKit::Players())
    for (Ref<ControllerMap> map : player->Maps())
      storage->Set(KeyOf(*player, *map), ToJsonText(map->Write(), false));
  storage->Save();
}

Ref<InputDataStore> InputDataStore::Current() { return FindObjectOfType<InputDataStore>(); }

}  // namespace engine
