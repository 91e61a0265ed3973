#include "halvorn/player/PlayerArrivalPoint.h"

#include <algorithm>

#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/effects/movers/ScaleDownAndDestroy.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/zones/PlayerStateZone.h"

namespace halvorn {

DESCRIBE(PlayerArrivalPoint)
DESCRIBE(RandomDeviceTeleporter, FIELDS(arrivalSound))

static void TakePlayerTo(Vector3 place) {
  SoundEventManager::PostEvent("Arrival");
  const auto player = PlayerCharacter::Instance();
  // He runs on; but whoever leaves in the middle of a fall lands no harder for it.
  const Vector3 legs = SpatialMath::Flatten(player->hub->MotorThrottle.Get());
  player->motor->Stop();
  player->hub->MotorThrottle.Set(legs);
  player->MoveToPosition(place);
  const auto level = LevelManager::Instance();
  if (!player->runMode || !level || level->levelRooms.empty()) return;
  // In or out, he comes past what tells the level so.
  const bool isOutside = !RoomArea::FindContaining(player->transform);
  if (isOutside == player->outOfPlay) return;
  player->SetActiveState(isOutside);
  if (!isOutside) PlayerStateZone::ReturnToPlay();
}

constexpr LayerMask kSeen = FirstPersonMotor::kCollisionMask;

static bool Fits(const CharacterController& body, Vector3 feet) {
  constexpr float kBelow = 0.15f;  // metres; he steps onto what is so low
  const Vector3 knees = feet + Vector3::Up * (kBelow + body.radius);
  const Vector3 head = feet + Vector3::Up * (body.height - body.radius);
  return !Physics::CheckCapsule(knees, head, body.radius, kSeen) &&
         !SceneObjectUtility::IsBuried(head);
}

/// As near there as he fits: beside a wall, below a ceiling, and before a gap that is too narrow or
/// too low for him. In one he would be stuck for good.
static Vector3 FindRoom(Vector3 place) {
  constexpr float kStep = 0.3f, kSlim = 0.35f, kAbove = 0.05f;  // metres
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const CharacterController& body = *player.motor->Controller();
  const float height = body.height + kAbove;
  const auto roomFrom = [&](Vector3 spot, Vector3 way) {
    const RaycastHit hit = Physics::SphereCast(spot, kSlim, way, height, kSeen);
    return kSlim + (hit ? hit.distance : height);
  };

  const Vector3 here = player.transform->Position(), back = here + Vector3::Up / 2 - place;
  for (float way = 0; way < back.Magnitude(); way += kStep)
    for (const float x : {0.f, -kStep, kStep})
      for (const float z : {0.f, -kStep, kStep}) {
        const Vector3 spot = place + back.Normalized() * way + Vector3(x, 0, z);
        if (Fits(body, spot)) return spot;
        if (Physics::CheckSphere(spot, kSlim, kSeen)) continue;
        const float above = roomFrom(spot, Vector3::Up);
        const Vector3 lower = spot + Vector3::Down * std::max(0.f, height - above);
        if (above + roomFrom(spot, Vector3::Down) >= height && Fits(body, lower)) return lower;
      }
  return here;
}

void PlayerArrivalPoint::Start() {
  TakePlayerTo(FindRoom(transform->Position()));
  if (const auto effect = GetComponent<EffectRelay>()) effect->Trigger();
  Destroy(this);
}

/// The middle of a door is high above its sill.
static Vector3 Below(Vector3 place) {
  constexpr float kHigh = 8;  // metres
  const RaycastHit ground = Physics::Raycast(place, Vector3::Down, kHigh, kSeen);
  return ground ? ground.point : place;
}

void RandomDeviceTeleporter::Start() {
  SoundEventManager::PostEvent(arrivalSound, gameObject);
  std::vector<Ref<Transform>> doors;
  for (const InteractableDevice& device : Alive(LevelManager::Instance()->devices))
    if (!device.IsSpent() && device.navNode) doors.push_back(device.navNode->transform);
  // Not to where he stands, unless there is no other.
  const auto isHere = [here = PlayerCharacter::Instance()->transform->Position()](const auto& it) {
    constexpr float kNear = 10;  // metres
    return Vector3::Distance(it->Position(), here) < kNear;
  };
  if (!std::ranges::all_of(doors, isHere)) std::erase_if(doors, isHere);
  if (const auto door = SharedHelpers::RandomElement(doors)) {
    PlayerCharacter::Instance()->TeleportToTransform(door, door);
    TakePlayerTo(Below(door->Position()));
  }
  Destroy(this);
}

}  // namespace halvorn
