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
  int cellId = 0;  ///< of the plan's cell that it was made from
  ModuleVolume volume;
  bool useHostItemModules = false;            ///< only rooms for what the level is about
  std::vector<Ref<ModulePlacer>> neighbours;  ///< that it must be joined to
  Ref<Room> chosenModule;                     ///< a prefab; none until one fits
  int failureCount = 0;                       ///< rounds in which nothing fitted
  std::string nameFilter;  ///< when forced, only a room of this name; may be empty
  Ref<Room> placedRoom;
  Vector3 homePosition;

  static constexpr float kLayerHeight = 32;  ///< metres; rooms may stand this much higher or lower

  /// Looks for a room that is joined to all neighbours as it stands.
  void TryPlace();
  /// Takes any room of its size.
  void ForcePlace();
  void InstantiateModule();
  bool HasModule() const { return bool(chosenModule); }

  void ResetPosition();
  void RaiseOneLayer();
  void LowerOneLayer();
  void SetHomePosition(Vector3 position);

  /// Slots with the least go first.
  int PlacementPriority() const;

 protected:
  void Awake() override;

 private:
  TYPE(ModulePlacer, Behaviour)
};

}  // namespace halvorn
