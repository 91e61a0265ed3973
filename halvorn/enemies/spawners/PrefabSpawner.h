#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ModuleIdentity;
class SpatialGridTag;

/// Lets something appear after it has announced itself: sits beside a ScalePulseSequence and acts
/// when that has settled.
class PrefabSpawner : public Behaviour {
 public:
  Ref<GameObject> prefab;         ///< appears here; none if it is told by Setup
  bool alwaysSeesPlayer = false;  ///< what appears knows where he is

  /// An actor of the level's roster, at a spot of the level.
  void Setup(Ref<ModuleIdentity> module, Ref<SpatialGridTag> spot);

 protected:
  void Start() override;

 private:
  void SpawnPrefab();
  void SpawnModule();
  void Alert(GameObject& spawned) const;

  Ref<ModuleIdentity> module_;
  Ref<SpatialGridTag> anchor_;

  TYPE(PrefabSpawner, Behaviour)
};

}  // namespace halvorn
