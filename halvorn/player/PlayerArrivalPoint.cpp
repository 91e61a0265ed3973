#include "halvorn/player/PlayerArrivalPoint.h"

#include "engine/scene/Describe.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/zones/PlayerStateZone.h"

namespace halvorn {

DESCRIBE(PlayerArrivalPoint)
DESCRIBE(RandomDeviceTeleporter, FIELDS(arrivalSound))

static void TakePlayerTo(Vector3 place) {
  SoundEventManager::PostEvent("Arrival");
  const auto player = PlayerCharacter::Instance();
  player->MoveToPosition(place);
  const auto level = LevelManager::Instance();
  if (!player->runMode || !level || level->levelRooms.empty()) return;
  // In or out, he comes past what tells the level so.
  const bool isOutside = !RoomArea::FindContaining(player->transform);
  if (isOutside == player->outOfPlay) return;
  player->SetActiveState(isOutside);
  if (!isOutside) PlayerStateZone::ReturnToPlay();
}

void PlayerArrivalPoint::Start() {
  TakePlayerTo(transform->Position());
  if (const auto effect = GetComponent<EffectRelay>()) effect->Trigger();
  Destroy(this);
}

void RandomDeviceTeleporter::Start() {
  SoundEventManager::PostEvent(arrivalSound, gameObject);
  std::vector<Ref<Transform>> doors;
  for (const InteractableDevice& device : Alive(LevelManager::Instance()->devices))
    if (!device.IsSpent() && device.navNode) doors.push_back(device.navNode->transform);
  if (const auto door = SharedHelpers::RandomElement(doors)) {
    TakePlayerTo(door->Position());
    PlayerCharacter::Instance()->TeleportToTransform(door, door);
  }
  Destroy(this);
}

}  // namespace halvorn
