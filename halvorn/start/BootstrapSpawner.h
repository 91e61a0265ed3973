#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Starts the game in a scene that is opened by itself; does nothing when it runs already.
class BootstrapSpawner : public SingletonBehaviour<BootstrapSpawner> {
 public:
  Ref<GameObject> bootstrapPrefab;
  std::vector<Ref<GameObject>> extraPrefabs;  ///< instantiated in any case

  bool HasStartedGame() const { return hasStartedGame_; }

 protected:
  void Awake() override;

 private:
  bool hasStartedGame_ = false;

  TYPE(BootstrapSpawner, SingletonBehaviour<BootstrapSpawner>)
};

}  // namespace halvorn
