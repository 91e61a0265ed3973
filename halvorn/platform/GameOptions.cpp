#include "halvorn/platform/GameOptions.h"

#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/services/File.h"

namespace halvorn {

RECORD(GameOptions, values, saveSlot, language)

static std::string Path() { return Application::persistentDataPath() + "/options.json"; }

void GameOptions::Load(const Delegate<void(const GameOptions*)>& callback) {
  GameOptions options;
  const GameOptions* loaded = nullptr;
  try {
    if (const auto text = File::Read(Path())) {
      JsonReader().Read(Json::Parse(*text), options);
      loaded = &options;
    }
  } catch (const JsonError& error) {
    Log::Error(Text("The options can't be read: ", error.what(), ". They are kept as ",
                    File::SetAside(Path())));
  } catch (const FileError& error) {
    Log::Error(error.what());
  }
  callback(loaded);
}

void GameOptions::Save() const {
  File::Write(Path(), ToJson(KindOf<GameOptions>(), this).ToText());
}

}  // namespace halvorn
