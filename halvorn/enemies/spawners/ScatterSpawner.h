#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

/// Lets things appear at some of its spots, again and again while the player is near.
class ScatterSpawner : public StunPart {
 public:
  float interval = 5;       ///< seconds
  float nearDistance = 55;  ///< metres
  bool randomRotation = false;
  Ref<GameObject> prefab;
  std::vector<Ref<Transform>> spawnPoints;
  int count = 0;  ///< each time; one at most for each spot
  bool active = true;

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Scatter() const;

  float timer_ = 0;

  TYPE(ScatterSpawner, StunPart)
};

}  // namespace halvorn
