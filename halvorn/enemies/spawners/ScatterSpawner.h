#pragma once

#include <vector>

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

/// Lets things appear at some of its spots, again and again while the player is near, and one on
/// the floor where he will be.
class ScatterSpawner : public StunPart {
 public:
  float interval = 5;       ///< seconds
  float nearDistance = 55;  ///< metres
  bool randomRotation = false;
  Ref<GameObject> prefab;
  std::vector<Ref<Transform>> spawnPoints;
  int count = 0;         ///< each time; one at most for each spot
  bool onFloor = false;  ///< lies on what is up to 3 m below a spot; else nothing appears
  bool active = true;
  float foresight = -1;  ///< seconds ahead of him that one more appears; below 0 for none

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Scatter() const;
  void SpawnAt(Vector3 place, Quaternion turn, Ref<Transform> lift = {}) const;
  bool SpawnOnFloor(Vector3 place) const;
  void SpawnBeforePlayer() const;

  float timer_ = 0;

  TYPE(ScatterSpawner, StunPart)
};

}  // namespace halvorn
