#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
}

namespace halvorn {

class EnemyBase;

/// How a great machine goes: it stops, and burns away shard by shard until its wreck is left.
/// The machine begins it when it dies; begun by itself, it kills the machine.
class DissolveOnDeath : public Behaviour {
 public:
  Ref<EnemyBase> enemy;  ///< none for the one above it
  float duration = 4;    ///< seconds

  std::vector<Ref<GameObject>> keptObjects;  ///< stay whole, with all below them

  void Begin();

 private:
  Routine Dissolve();
  void TakeMaterials();

  bool begun_ = false;
  std::vector<Ref<Material>> materials_;

  TYPE(DissolveOnDeath, Behaviour)
};

}  // namespace halvorn
