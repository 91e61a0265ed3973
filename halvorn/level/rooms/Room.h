#pragma once

#include <string>
#include <vector>

#include "halvorn/level/modules/ModuleVolume.h"
#include "halvorn/level/rooms/RoomArea.h"

namespace engine {
class Material;
class Renderer;
class Texture;
}  // namespace engine

namespace halvorn {

class ActorSpawnPoint;
class Doorway;
class DormancySwitch;
class FlashToggler;
class InteractableDevice;
class ItemSpawnPoint;
class ModulePlacer;
class MountSpawnPoint;
class NavNode;
class ObjectSpawnPoint;
class WorldItem;

/// Where one of the things goes that the level is about.
struct FixedItemAnchor {
  Ref<WorldItem> item;  ///< its prefab
  Ref<ItemSpawnPoint> spot;
};

/// A room of a level, which is built of copies of their prefabs. It knows its ways on and what is
/// in it, and puts that to sleep while nobody is near.
class Room : public RoomArea {
 public:
  /// Of all rooms that there are: the prefabs below assets/modules.
  static std::vector<Ref<Room>> Prefabs();

  // What kind of room it is; placement reads it off the prefab.
  ModuleVolume moduleVolume;
  std::vector<ConnectionCell> doorCells;  ///< where its ways on are; none leaves it to the volume
  std::vector<std::string> tags;
  bool excluded = false;       ///< never chosen by itself
  bool fixedRotation = false;  ///< never turned
  int minConnections = 0;      ///< fewest neighbours it is good for
  int maxConnections = 0;      ///< most neighbours it takes; 0 for any number

  Ref<Texture> ground;  ///< what its floors are of, for whoever walks there; none is stone
  Ref<Material> walls;  ///< where a way could be, and none is; none leaves them in plain paint

  bool hostsFixedItems = false;  ///< the things that the level is about may stand here
  std::vector<FixedItemAnchor> fixedItemAnchors;

  std::vector<Ref<GameObject>> awakeObjects;     ///< only there while the room is awake
  std::vector<Ref<GameObject>> exteriorObjects;  ///< only there while the player is in no room
  std::vector<Ref<Renderer>> bakedRenderers;     ///< take the colours of the level

  // Found when it starts, on active objects.
  std::vector<Ref<FlashToggler>> flashToggles;
  std::vector<Ref<ItemSpawnPoint>> itemSpawnPoints;
  std::vector<Ref<NavNode>> navNodes;
  std::vector<Ref<ActorSpawnPoint>> actorSpawnPoints;
  std::vector<Ref<ObjectSpawnPoint>> objectSpawnPoints;
  std::vector<Ref<MountSpawnPoint>> mountSpawnPoints;
  std::vector<Ref<Doorway>> doorways;           ///< one for each way on
  std::vector<Ref<GameObject>> sleepingLights;  ///< lamps and particles

  // Written while the level is built.
  Ref<ModulePlacer> placer;
  int useCount = 0;  ///< of the prefab: slots that have chosen it in this round
  bool hasSpecialItem = false;
  bool hasKindSixItem = false;                       ///< a Sealer
  bool unreached = true;                             ///< from outside
  std::vector<Ref<InteractableDevice>> doors;        ///< that lead outside
  std::vector<Ref<InteractableDevice>> connections;  ///< that lead to its neighbours
  std::vector<Ref<Room>> neighbours;
  std::vector<int> placedCategories;  ///< each a FindKind
  std::vector<Ref<GameObject>> placedObjects;
  int actorCount = 0;
  int itemsPlaced = 0;
  std::vector<Ref<MountSpawnPoint>> freeMountPoints;
  std::vector<Ref<MountSpawnPoint>> usedMountPoints;
  std::vector<Ref<DormancySwitch>> extraSwitches;  ///< of things put here; they sleep with it

  bool dormant = false;

  /// Wakes what is in it. What is awake already only learns whether the player is here.
  void Activate(bool force = false);
  void Deactivate(bool force = false);

  /// Whatever acts is a scene root of its own. This makes it one that still sleeps with the room.
  void SetFree(Ref<DormancySwitch> thing);

  engine::Bounds Bounds() override;
  /// Where its ways on are, turned and placed as the room is.
  const std::vector<ConnectionPoint>& ConnectionPoints();
  bool CanTakeConnection() const;
  bool HasAnyTag(const std::vector<std::string>& texts) const;  ///< in any case
  /// Items for each place there is for them.
  float FillRatio() const;

  void HideExteriorObjects();
  void ShowExteriorObjects();
  /// Takes away what would stick into other rooms.
  void TrimExteriorObjects();
  /// Gives what is painted in it the colours of the chosen level, each face in one.
  void ApplyPalette();

 protected:
  void Awake() override;

 private:
  void GroupFlashToggles();

  std::vector<ConnectionPoint> doorPoints_;

  TYPE(Room, RoomArea)
};

}  // namespace halvorn
