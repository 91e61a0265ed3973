/*
 * Sets a room up as it starts, wakes it and puts it to sleep, and answers what placement asks of
 * it. Awake fills the lists that the rest works on. Activate and Deactivate mirror each other:
 * they share the dormant flag, the lights, the extra switches and the doorways, and look anew for
 * bodies before they switch them. Whatever light or particle system has been put out in an awake
 * room is struck off the list, so that waking doesn't bring it back.
 */
#include "halvorn/level/rooms/Room.h"

#include <algorithm>
#include <utility>

#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/level/modules/RandomChildActivator.h"
#include "halvorn/level/rooms/Doorway.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(FixedItemAnchor, item, spot)
DESCRIBE(Room, FIELDS(moduleVolume, doorCells, tags, excluded, fixedRotation, minConnections,
                      maxConnections, ground, walls, hostsFixedItems, fixedItemAnchors,
                      awakeObjects, exteriorObjects, bakedRenderers))

namespace {

void SetAllActive(const std::vector<Ref<GameObject>>& objects, bool active) {
  for (GameObject& object : Alive(objects)) object.SetActive(active);
}

/// Of an awake room: what has been put out stays so, such as the lamp over a cache that is open.
void LeaveOutUnlit(std::vector<Ref<GameObject>>& lights) {
  std::erase_if(lights, [](const auto& light) { return !light || !light->activeSelf(); });
}

template <class T>
void AddObjectsOf(const Room& room, std::vector<Ref<GameObject>>& objects) {
  // An object with both a light and particles is listed twice when this is called for each type;
  // switching it twice leaves it in the same state.
  for (const Ref<T> component : room.GetComponentsInChildren<T>())
    objects.push_back(component->gameObject);
}

}  // namespace

std::vector<Ref<Room>> Room::Prefabs() {
  std::vector<Ref<Room>> rooms;
  for (const Ref<GameObject>& prefab : Resources::LoadAll<GameObject>("modules"))
    if (const auto room = prefab->GetComponent<Room>()) rooms.push_back(room);
  return rooms;
}

void Room::Awake() {
  // Before anything in it is counted: what isn't chosen has no spots and no bodies.
  for (const Ref<RandomChildActivator> pick : GetComponentsInChildren<RandomChildActivator>())
    pick->Choose();
  const auto level = LevelManager::Instance();
  // Outside a level, as when a room stands alone in a scene, the random choice is still made, but
  // the room gets no doorways and its lists stay empty.
  if (!level) return;
  level->levelRooms.push_back(this);
  transform->SetParent(level->transform);

  for (const ConnectionPoint& point : ConnectionPoints()) {
    const auto object = GameObject::Create("Doorway " + point.cell.ToString());
    object->transform->SetParent(transform, false);
    object->transform->SetLocalPosition(point.localPosition);
    object->transform->SetLocalRotation(point.localRotation);
    const auto doorway = object->AddComponent<Doorway>();
    doorway->room = this;
    doorway->point = point;
    doorways.push_back(doorway);
  }

  itemSpawnPoints = GetComponentsInChildren<ItemSpawnPoint>();
  navNodes = GetComponentsInChildren<NavNode>();
  actorSpawnPoints = GetComponentsInChildren<ActorSpawnPoint>();
  objectSpawnPoints = GetComponentsInChildren<ObjectSpawnPoint>();
  mountSpawnPoints = GetComponentsInChildren<MountSpawnPoint>();
  for (const Ref<SpatialGridTag> spot : GetComponentsInChildren<SpatialGridTag>())
    spot->owner = this;

  AddObjectsOf<Light>(*this, sleepingLights);
  AddObjectsOf<ParticleSystem>(*this, sleepingLights);
  GroupFlashToggles();
  // This comes last because SetFree takes a body out of the room's hierarchy, where the searches
  // above would no longer find what belongs to it. Lights on a body are in sleepingLights by now.
  for (const Ref<StunnableBody> body : GetComponentsInChildren<StunnableBody>()) SetFree(body);
}

void Room::SetFree(Ref<DormancySwitch> thing) {
  thing->transform->SetParent(nullptr);
  // Bodies move, so a room finds them by their place.
  if (!dynamic_cast<StunnableBody*>(thing.Get())) extraSwitches.push_back(thing);
}

void Room::Activate(bool force) {
  // Read before the exchange below overwrites dormant. The lights may only be pruned if the room
  // was awake: in a sleeping room they are all off, and pruning would empty the list, so nothing
  // would light up again.
  const bool wakes = force || dormant;
  if (!std::exchange(dormant, false)) LeaveOutUnlit(sleepingLights);
  if (wakes) RefreshBodies();
  const auto player = PlayerCharacter::Instance();
  const bool playerIsHere = player && player->GetCurrentRoom() == Ref<Room>(this);
  for (StunnableBody& body : Alive(bodies)) {
    if (wakes) body.Wake();
    // Done on each call, even if the room was awake already. The list of bodies is then the one
    // from the last refresh.
    playerIsHere ? body.ResumeRoomBehaviours() : body.SuspendRoomBehaviours();
  }
  if (wakes) {
    SetAllActive(sleepingLights, true);
    for (DormancySwitch& thing : Alive(extraSwitches)) thing.Wake();
  }

  for (Doorway& doorway : Alive(doorways))
    if (doorway.door && doorway.door->deviceType != InteractableDevice::Type::WayOut)
      doorway.door->RestoreHiddenObject();
  SetAllActive(awakeObjects, true);
}

void Room::Deactivate(bool force) {
  if (CheatCommands::roomCullingDisabled) return;
  const bool fallsAsleep = force || !dormant;
  // Forced to sleep while asleep already, the room must not prune: its own switching has put the
  // lights out, not something in the room.
  if (!std::exchange(dormant, true)) LeaveOutUnlit(sleepingLights);
  if (fallsAsleep) {
    // Bodies wander, so those that have come in since the room woke are put to sleep here, and
    // those that have left are not.
    RefreshBodies();
    for (StunnableBody& body : Alive(bodies)) body.Sleep();
    SetAllActive(sleepingLights, false);
    for (DormancySwitch& thing : Alive(extraSwitches)) thing.Sleep();
  }

  const auto player = PlayerCharacter::Instance();
  // With the player in no room, pieces of wall stay visible while doors to other rooms are still
  // hidden. The loop runs on each call, so a sleeping room that is told again once the player has
  // gone inside hides its walls then.
  const bool seenFromOutside = !player || !player->HasCurrentRoom();
  for (Doorway& doorway : Alive(doorways)) {
    if (!doorway.door || doorway.door->deviceType == InteractableDevice::Type::WayOut) continue;
    if (doorway.door->deviceType == InteractableDevice::Type::Wall && seenFromOutside) continue;
    doorway.door->HideLinkedObject();
  }
  SetAllActive(awakeObjects, false);
}

engine::Bounds Room::Bounds() {
  if (volume) return RoomArea::Bounds();
  // Without a volume the box comes from the size of the module around the room's position, and is
  // worked out on each call.
  return cachedBounds = {transform->Position(), ModuleVolume::Extent(moduleVolume.size)};
}

const std::vector<ConnectionPoint>& Room::ConnectionPoints() {
  if (doorCells.empty()) return moduleVolume.GetConnectionPoints();
  // Worked out on first use and kept, so doorCells must be final by then; later changes to them
  // would go unnoticed.
  if (doorPoints_.empty()) doorPoints_ = moduleVolume.GetConnectionPoints(doorCells);
  return doorPoints_;
}

bool Room::CanTakeConnection() const {
  // With a limit of 2, a room that has one connection takes another, and one that has two refuses.
  return maxConnections == 0 || static_cast<int>(connections.size()) < maxConnections;
}

bool Room::HasAnyTag(const std::vector<std::string>& texts) const {
  return std::ranges::any_of(
      texts, [&](const auto& text) { return TextFormat::ContainsIgnoreCase(tags, text); });
}

float Room::FillRatio() const {
  // Three items on twelve spots give 0.25. The casts keep the division from being cut to a whole
  // number, and a room without spots counts as 0 instead of dividing by zero.
  return itemSpawnPoints.empty()
             ? 0
             : static_cast<float>(itemsPlaced) / static_cast<float>(itemSpawnPoints.size());
}

void Room::HideExteriorObjects() { SetAllActive(exteriorObjects, false); }
void Room::ShowExteriorObjects() { SetAllActive(exteriorObjects, true); }

// Needs a LevelManager and the other rooms in their final places, as it compares world bounds with
// their extra volumes.
void Room::TrimExteriorObjects() {
  std::vector<engine::Bounds> taken;
  for (Room& other : Alive(LevelManager::Instance()->levelRooms)) {
    if (&other == this) continue;
    for (Collider& part : Alive(other.extraVolumes)) taken.push_back(part.WorldBounds());
  }
  for (GameObject& object : Alive(exteriorObjects))
    for (const Ref<Collider> collider : object.GetComponentsInChildren<Collider>()) {
      // Switching an object off takes its children with it. A mesh that has children therefore
      // stays, and the colliders among them are tested one by one, since the search returns them
      // too.
      const bool isFrame = dynamic_cast<MeshCollider*>(collider.Get()) &&
                           collider->transform->ChildCount() > 0;  // of things of their own
      const engine::Bounds bounds = collider->WorldBounds();
      if (!isFrame && std::any_of(taken.begin(), taken.end(),
                                  [&](const auto& room) { return room.Intersects(bounds); }))
        collider->gameObject->SetActive(false);
    }
}

}  // namespace halvorn
