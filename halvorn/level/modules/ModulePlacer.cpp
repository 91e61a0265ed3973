#include "halvorn/level/modules/ModulePlacer.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Room.h"

namespace halvorn {

DESCRIBE(ModulePlacer, FIELDS(volume, useHostItemModules, neighbours, nameFilter))

void ModulePlacer::Awake() {}
void ModulePlacer::TryPlace() {}
void ModulePlacer::ForcePlace() {}
void ModulePlacer::InstantiateModule() {}

void ModulePlacer::ResetPosition() { transform->SetPosition(homePosition); }
void ModulePlacer::RaiseOneLayer() {
  transform->SetPosition(homePosition + Vector3::Up * kLayerHeight);
}
void ModulePlacer::LowerOneLayer() {
  transform->SetPosition(homePosition - Vector3::Up * kLayerHeight);
}
void ModulePlacer::SetHomePosition(Vector3 position) {
  homePosition = position;
  ResetPosition();
}

int ModulePlacer::PlacementPriority() const {
  const int count = static_cast<int>(neighbours.size());
  if (!volume.IsHuge()) return count;
  return count < 2 ? 20 : -20;
}

}  // namespace halvorn
