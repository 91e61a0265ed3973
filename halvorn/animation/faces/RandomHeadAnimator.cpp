/*
 * Waits for a random time, ramps a blend shape up, changes the head pose at the peak and ramps the
 * shape down again. Update starts the routine, the routine only changes weight_, and LateUpdate
 * writes that to the renderers. busy_ allows one routine at a time, and clearing it ends the ramps
 * early.
 */
#include "halvorn/animation/faces/RandomHeadAnimator.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(RandomHeadAnimator,
         FIELDS(primaryRenderer, secondaryRenderer, shapeIndex, rampTime, minInterval, maxInterval,
                weightOffset, headBones, minAngles, maxAngles),
         CALLS(ResetSchedule))

float RandomHeadAnimator::ClampedFrameTime() { return std::min(Time::unscaledDeltaTime, 0.1f); }

void RandomHeadAnimator::ResetSchedule() {
  elapsed_ = 0;
  busy_ = false;
  nextInterval_ = Looks::Chance().Range(minInterval, maxInterval);
}

void RandomHeadAnimator::Update() {
  elapsed_ += Time::unscaledDeltaTime;
  if (nextInterval_ <= elapsed_ && !busy_) StartCoroutine(ExpressionRoutine());
}

Routine RandomHeadAnimator::ExpressionRoutine() {
  busy_ = true;
  // Without a ramp the shape is there for a frame. A long frame carries it past its rest, where it
  // then stays.
  static constexpr float kFurthest = 1.25f;
  const auto weightAt = [this](float ramp) {
    // With a rampTime of 0.1 and frames of 0.04 the weights are 40, 80 and 120.
    return rampTime > 0 ? std::min(ramp / rampTime, kFurthest) * 100 : 100;
  };
  for (float ramp = 0; ramp <= rampTime && busy_;) {
    ramp += ClampedFrameTime();
    weight_ = weightAt(ramp) + weightOffset;
    co_await EndOfFrame();
  }
  // Between the ramps, while the shape is at its strongest.
  RandomizeHeadPose();
  for (float ramp = 0; ramp <= rampTime && busy_;) {
    ramp += ClampedFrameTime();
    weight_ = 100 - weightAt(ramp) + weightOffset;
    co_await EndOfFrame();
  }
  // The next rest counts from here, as elapsed_ also ran during the ramps.
  ResetSchedule();
}

void RandomHeadAnimator::RandomizeHeadPose() {
  RandomStream& chance = Looks::Chance();
  const float x = chance.Range(minAngles.x, maxAngles.x);
  const float y = chance.Range(minAngles.y, maxAngles.y);
  const float z = chance.Range(minAngles.z, maxAngles.z);
  // Replaces the local angles of each bone; nothing adds up from pose to pose.
  for (Transform& bone : Alive(headBones)) bone.SetLocalEulerAngles({x, y, z});
}

void RandomHeadAnimator::ApplyWeight() {
  for (const Ref<SkinnedMeshRenderer>& renderer : {primaryRenderer, secondaryRenderer})
    if (renderer) renderer->SetBlendShapeWeight(shapeIndex, weight_);
}

}  // namespace halvorn
