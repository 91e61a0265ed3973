#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/level/modules/ModuleVolume.h"

namespace halvorn {

class Room;

/// A slot of a level's plan: where it stands, how large it is, whom it must be joined to, and which
/// room it has chosen for itself.
class ModulePlacer : public Behaviour {
 public:
  ModuleVolume volume;
  bool useHostItemModules = false;            ///< only rooms for what the level is about
  std::vector<Ref<ModulePlacer>> neighbours;  ///< that it must be joined to
  Ref<Room> chosenModule;                     ///< a prefab; none until one fits
  int failureCount = 0;                       ///< rounds in which nothing fitted
  std::string nameFilter;  ///< when forced, only a room of this name; empty for any
  Ref<Room> placedRoom;
  Vector3 homePosition;

  static constexpr float kLayerHeight = 32;  ///< metres

  /// Looks for a room with ways to all neighbours from where the slot stands. The slot turns along.
  bool TryPlace();
  /// Takes a room of its size, whatever its ways.
  void ForcePlace();
  void InstantiateModule();
  bool HasModule() const { return bool(chosenModule); }

  void SetHomePosition(Vector3 position);
  /// So many layers above home.
  void SetLayerOffset(int layers);

  /// Slots with the least go first: large ones in the middle of things.
  int PlacementPriority() const;

 protected:
  void Awake() override;

 private:
  bool IsMadeFor(const Room& module) const;
  /// A neighbour of the same family: they share a tag.
  bool HasRelativeBeside(const Room& module) const;
  std::vector<Ref<Room>> Candidates() const;
  std::vector<Vector3> WaysOn();
  bool FindTurn(Room& module, const std::vector<std::vector<Vector3>>& waysOfOthers);
  void Turn(int quarters);
  void Choose(Room& module);

  TYPE(ModulePlacer, Behaviour)
};

}  // namespace halvorn
