#include "halvorn/developer/LevelPreview.h"

#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(LevelPreview, FIELDS(seed, kind, floor, paletteKey, showPlan))

Routine LevelPreview::Build() {
  Palette::UseKey(paletteKey);
  LevelManager& level = *GetComponent<LevelManager>();
  choice_ = std::make_shared<ContentRoller>();
  choice_->seed = seed;
  choice_->layoutKind = kind;
  choice_->floorDefinition = floor;
  level.levelChoice = choice_.get();
  for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>("modules"))
    if (const auto room = prefab->GetComponent<Room>()) level.moduleList.push_back(room);

  if (showPlan) GameSettings::Instance()->debugSwitches.logLayout = true;
  level.GenerateLayout();
  co_await level.PlaceModules();

  for (const Room& room : Alive(level.levelRooms))
    for (const Ref<Doorway> doorway : room.doorways) level.levelDoorways.push_back(doorway);
  for (Doorway& doorway : Alive(level.levelDoorways)) doorway.Connect();
  for (Doorway& doorway : Alive(level.levelDoorways)) doorway.PlaceDoorOrWall();
  for (Room& room : Alive(level.levelRooms)) room.Activate();
  level.stage = LevelManager::Stage::Ready;
  const auto spot = level.levelRooms.front()->itemSpawnPoints.front();
  if (const auto player = PlayerCharacter::Instance())
    player->motor->SetPosition(spot->transform->Position() + Vector3::Up);
}

}  // namespace halvorn
