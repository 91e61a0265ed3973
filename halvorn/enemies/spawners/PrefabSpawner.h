#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/combat/damage/Attacker.h"

namespace halvorn {

class ModuleIdentity;
class SpatialGridTag;
class StunnableBody;

/// Lets something appear after it has announced itself: sits beside a ScalePulseSequence and acts
/// when that has settled.
class PrefabSpawner : public Behaviour {
 public:
  Ref<GameObject> prefab;         ///< appears here; none if it is told by Setup
  bool alwaysSeesPlayer = false;  ///< what appears knows where he is

  /// Whose doing it is, if it is a blast. He may fall before that.
  void SetOwner(Ref<StunnableBody> owner);
  /// An actor of the level's roster, at a spot of the level. One that is in the level already may
  /// come from its place to there.
  void Setup(Ref<ModuleIdentity> module, Ref<SpatialGridTag> spot, Ref<StunnableBody> mover = {});

 protected:
  void Start() override;
  void Update() override;

 private:
  void SpawnPrefab();
  void SpawnModule();
  void Alert(GameObject& spawned) const;

  Ref<StunnableBody> owner_;
  Attacker ownerAs_;
  Ref<ModuleIdentity> module_;
  Ref<SpatialGridTag> anchor_;
  Ref<StunnableBody> mover_;
  bool moves_ = false;

  TYPE(PrefabSpawner, Behaviour)
};

}  // namespace halvorn
