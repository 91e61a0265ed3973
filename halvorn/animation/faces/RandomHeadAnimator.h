#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class SkinnedMeshRenderer;
}

namespace halvorn {

/// Now and then changes a face and holds the head another way: the one hides the other. Goes on
/// while the game is halted.
class RandomHeadAnimator : public Behaviour {
 public:
  Ref<SkinnedMeshRenderer> primaryRenderer, secondaryRenderer;  ///< the second may be none
  int shapeIndex = 0;                      ///< the shape that comes and goes, on both
  float rampTime = 0;                      ///< seconds that it takes to come, and to go
  float minInterval = 0, maxInterval = 0;  ///< seconds of rest between
  float weightOffset = 0;                  ///< added to its weight, which is 0 to 100
  std::vector<Ref<Transform>> headBones;   ///< all get the same pose
  Vector3 minAngles, maxAngles;            ///< degrees, of that pose

  /// Rests anew.
  void ResetSchedule();
  static float ClampedFrameTime();

 protected:
  void Start() override { ResetSchedule(); }
  void OnDisable() override { busy_ = false; }  // its routine may end with it
  void Update() override;
  void LateUpdate() override { ApplyWeight(); }

 private:
  Routine ExpressionRoutine();
  void RandomizeHeadPose();
  void ApplyWeight();

  bool busy_ = false;
  float elapsed_ = 0, nextInterval_ = 0;
  float weight_ = 0;

  TYPE(RandomHeadAnimator, Behaviour)
};

}  // namespace halvorn
