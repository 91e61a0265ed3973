#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Throws the player along its up axis.
class LaunchPad : public Behaviour {
 public:
  float power = 0;  ///< metres per step of 1/60 s
  std::string soundEvent;
  float cooldown = 0.3f;  ///< seconds until it throws him again

  // Where he would fly, for whoever places it.
  float arcShape = 0.85f;  ///< 0 to 1; part of the way on which he rises
  int previewCount = 31;   ///< of points; at least 2
  float horizontalScale = 23.9f, verticalScale = 21.2f;  ///< metres at power 1, as measured
  float heightOffset = 4.4f;                             ///< metres that gravity takes of those

  bool NeedsRebuild() const;
  void RebuildPreview();
  const std::vector<Vector3>& PreviewPoints() const { return previewPoints_; }

 protected:
  void OnTriggerEnter(Collider& other) override;
  void OnDrawGizmos() override;

 private:
  std::unordered_map<Ref<GameObject>, float> readyTimes_;  ///< game times, by who was thrown
  std::vector<Vector3> previewPoints_;
  float lastPower_ = -1, lastArcShape_ = 0;
  std::uint32_t lastPlace_ = 0;  ///< see Transform::ChangeCount

  TYPE(LaunchPad, Behaviour)
};

/// Pulls the player towards itself wherever he is, or pushes him away with strengths below 0.
class PlayerPushField : public Behaviour {
 public:
  float rampTime = 0;      ///< seconds until it has its full strength
  float farStrength = 0;   ///< metres per step of 1/60 s, added in each; from outerRadius on
  float nearStrength = 0;  ///< the same up to innerRadius
  float outerRadius = 0, innerRadius = 0;  ///< metres

 protected:
  void OnEnable() override { elapsed_ = 0; }
  void FixedUpdate() override;

 private:
  float elapsed_ = 0;  ///< seconds

  TYPE(PlayerPushField, Behaviour)
};

}  // namespace halvorn
