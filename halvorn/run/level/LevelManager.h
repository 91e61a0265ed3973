#pragma once

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/core/events/GameEvent.h"
#include "halvorn/run/FindKind.h"

namespace halvorn {

class ActorSpawnPoint;
class Doorway;
class InteractableDevice;
class ItemDisplayStand;
class ItemSpawnPoint;
class ModuleIdentity;
class ModulePlacer;
class MountSpawnPoint;
class NavNode;
class ObjectSpawnPoint;
class Room;
class RoomArea;
class SpatialGridTag;
class StunnableBody;
class TargetTracker;
class UsablePickup;
class WeaponItem;
class WorldItem;
enum class WorldItemKind;
struct ContentRoller;

/// The level that is being played, from its first wall to its end. There is a new one for each.
///
/// It comes about in steps, each spread over frames: see Stage.
class LevelManager : public SingletonBehaviour<LevelManager> {
 public:
  // Prefabs.
  Ref<ModulePlacer> slotPrefab;         ///< where a room will stand
  Ref<GameObject> categoryZeroPrefab;   ///< keys for sealed devices
  Ref<GameObject> categoryOnePrefab;    ///< pickups
  Ref<GameObject> categoryThreePrefab;  ///< stands with gadgets
  Ref<GameObject> categoryTwoPrefab;    ///< stands with weapons
  Ref<GameObject> tripwirePrefab;       ///< its line leaves it forwards

  std::string musicEvent;                   ///< of this level; empty for the usual one
  std::string ambienceEvent = "Room_Tone";  ///< what the place itself sounds like

  static inline GameEvent LevelReady;  ///< the level stands and can be played

  Ref<ContentRoller> levelChoice;  ///< what the level is made from

  /// How far it has come.
  enum class Stage {
    Empty,     ///< it hasn't begun
    Planned,   ///< there is a floor plan; LevelLayout.cpp
    Placed,    ///< each place in it has its room
    Standing,  ///< the rooms are there
    Filled,    ///< and so is what is in them; LevelBuild.cpp
    Ready,     ///< it can be played
  };
  Stage stage = Stage::Empty;
  float buildProgress = 0;      ///< 0 to 1
  bool gameplayActive = false;  ///< the player has left the dock
  bool musicStarted = false;
  bool timeRunning = false;
  bool levelCleared = false;
  bool runLost = false;

  bool holdPlayer = false;        ///< the player waits at the start until the level stands
  bool refreshActivation = true;  ///< rooms wake and sleep anew in the next frame
  bool sleepOtherRooms = false;   ///< then, once, only the player's room stays awake
  bool allocationDone = false;    ///< devices have their states
  float levelTime = 0;            ///< seconds
  Vector3 startPoint;
  Ref<Doorway> startDoorway;                            ///< may be none
  float deviceRate = 0.7f;                              ///< keys for each sealed device
  float typeTwoSealFactor = 0, typeZeroSealFactor = 0;  ///< parts of those ways that are sealed
  Ref<RoomArea> currentArea;                            ///< the player's, as last seen

  // Placing rooms.
  std::vector<Ref<Room>> moduleList;  ///< prefabs that may be used
  std::vector<Ref<ModulePlacer>> moduleSlots;

  // What it consists of.
  std::vector<Ref<Room>> levelRooms;
  std::vector<Ref<Doorway>> levelDoorways;
  std::vector<Ref<WorldItem>> itemPrefabs;  ///< to be scattered
  std::vector<Ref<WorldItem>> fixedItems;   ///< those that have a room of their own
  std::vector<Ref<NavNode>> navNodes;
  std::vector<Ref<ActorSpawnPoint>> actorSpawnPoints, specialActorSpawnPoints,
      standardActorSpawnPoints;
  std::vector<Ref<ItemSpawnPoint>> itemSpawnPoints;
  std::vector<Ref<ObjectSpawnPoint>> objectSpawnPoints;
  std::vector<Ref<MountSpawnPoint>> mountSpawnPoints;
  std::vector<Ref<ItemDisplayStand>> itemStands;
  std::vector<Ref<UsablePickup>> usablePickups;

  // Who is in it. Each of these joins and leaves by itself.
  std::vector<Ref<StunnableBody>> allBodies;
  std::vector<Ref<StunnableBody>> firstKindBodies;   ///< props and machines
  std::vector<Ref<StunnableBody>> secondKindBodies;  ///< great machines, shields, what is sealed
  std::vector<Ref<WorldItem>> worldItems;
  std::array<std::vector<Ref<WorldItem>>, 16> itemRegistry;  ///< by kind
  std::array<int, 16> kindCounts{};                          ///< of each kind, when it was built
  std::vector<Ref<InteractableDevice>> devices;
  std::vector<Ref<InteractableDevice>> typeZeroDevices;  ///< ways from room to room
  std::vector<Ref<InteractableDevice>> typeTwoDevices;   ///< ways outside
  std::vector<Ref<InteractableDevice>> passageDevices;   ///< doors of the player's room
  std::vector<Ref<TargetTracker>> trackers;              ///< the eyes of all machines
  std::vector<Ref<TargetTracker>> kindZeroTrackers;      ///< of those that stay where they are
  std::vector<Ref<TargetTracker>> kindOneTrackers;       ///< of those that move
  int trackedTotalZero = 0, trackedTotalOne = 0;         ///< when it was built
  int machinesBeaten = 0;                                ///< also of those that were called later
  /// How many shots of a weapon are on their way, for weapons that limit them.
  std::unordered_map<Ref<WeaponItem>, int> liveShotCounts;

  std::vector<Ref<WorldItem>>& ItemsOf(WorldItemKind kind) { return itemRegistry.at(int(kind)); }

  /// Whether anybody may act at this moment: not before the player has left the dock, not in a menu
  /// and not after the end.
  static bool CanAct();
  static bool IsLevelOver();  ///< won or lost
  int CountSeals() const;     ///< sealed ways, each of which takes a key
  bool HasBegun() const { return stage >= Stage::Planned; }
  bool Stands() const { return stage >= Stage::Standing; }
  bool IsFilled() const { return stage >= Stage::Filled; }
  bool IsBuilt() const;  ///< it can be played, or needn't be built
  /// Seconds, with the one that he has begun, or a limit that he has just missed would look kept.
  float TimeTaken() const;
  Vector3 AverageRoomPosition() const;
  int MachinesLeft() const;             ///< that have to be beaten
  float RemainingTrackedRatio() const;  ///< 1 while no actor is gone, 0 when all are
  void TellWhoIsLeft() const;           ///< the music knows when it is one machine

  /// Its scenes are loaded. Outside a run there are none, and `levelChoice` is set by the caller.
  void BeginLevel();
  /// The level is cleared: the player has won it.
  void AbortLevel();
  /// The player is dead, and so is his run.
  void FinishRun();
  /// Writes down that the run is lost; FinishRun does, if nobody has done it before.
  void CountLoss();
  /// He goes while the wreck of the last machine still lies there, or before he was paid.
  void WinBeforeHeLeaves();

  // The floor plan and its rooms; LevelLayout.cpp.
  void GenerateLayout();
  Routine PlaceModules();

  // What its rooms hold; LevelBuild.cpp.
  void GatherSpots();
  void LinkNavNodes();  ///< joins the points between which machines can fly; wakes all rooms

  // Who is awake.
  void UpdateRoomActivation();
  /// As soon as nothing that the player has left there can burst.
  void LetSleep(const std::vector<Ref<Room>>& rooms);
  void RegisterObject(Ref<StunnableBody> body);
  void UnregisterObject(Ref<StunnableBody> body);

  // Filling rooms, while the level is built.
  /// Whatever stood there would hide the hall from whoever comes in, or fire at him as he lands.
  bool IsBeforeTheWayIn(const SpatialGridTag& point) const;
  std::vector<Ref<SpatialGridTag>> CollectSpawnPoints(const ModuleIdentity& entry,
                                                      const std::vector<Ref<Room>>& rooms) const;
  Ref<SpatialGridTag> FindSpawnPoint(const ModuleIdentity& entry) const;
  Ref<StunnableBody> SpawnActor(Ref<ModuleIdentity> entry);
  Ref<StunnableBody> SpawnAtMountPoint(Ref<ModuleIdentity> entry, Ref<MountSpawnPoint> point);
  Ref<GameObject> SpawnCategoryObject(Ref<GameObject> prefab, int category,
                                      Ref<SpatialGridTag> point);
  /// A category is a FindKind. `chance` is that of a room which can't be reached without a key.
  void SpawnCategory(int category, Ref<GameObject> prefab, int count, float chance);

 protected:
  void Start() override;
  void Update() override;

 private:
  void PlaySounds();
  void MoveToStage();
  void ListContents();
  void PrepareRooms();
  void EndAlert();
  void ListPassages(const Ref<Room>& here);
  void RestoreWhatDoorsHide() const;
  bool IsNextDoor(const Ref<Room>& room) const;
  Routine PayOutSoon();
  void PayOut();

  Routine Arise();
  std::vector<Ref<ModulePlacer>> PlaceRound();  ///< gives those without a room
  Routine InstantiateModules();

  Routine Build();
  Routine Pause();  ///< until the next frame; what is drawn then follows from the seed again
  Routine ScatterItems();
  Routine SettleDoorways(void (Doorway::*settle)());
  Routine SpawnActors();
  Routine BakeRooms();
  void LayTripwires();

  bool isOwed_ = false;  ///< what he has won with the level
  bool lossCounted_ = false;
  float nextSleep_ = 0;  ///< when those rooms are looked at again; 0 for none

  TYPE(LevelManager, SingletonBehaviour<LevelManager>)
};

}  // namespace halvorn
