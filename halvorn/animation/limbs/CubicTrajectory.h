#pragma once

#include <array>
#include <vector>

#include "engine/base/Matrix4x4.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

/// A limb or a cable of four joints: the first one is held, the others trail after their places or
/// slide to others. Whatever likes may run along the smooth curve through all four.
class CubicTrajectory : public Behaviour {
 public:
  std::vector<Ref<Transform>> nodes;  ///< exactly four
  /// One place for each joint; the first isn't used. None for a bow that hangs from the first.
  std::vector<Ref<Transform>> targetSetA;
  std::vector<Ref<Transform>> targetSetB;  ///< where StartFromFourPoints leads
  float followSpeed = 6;                   ///< share of their way a second
  bool following = true, snapToTargets = false;

  float swayPeriod = 0;   ///< seconds in which the two inner joints rock; 0 for not at all
  float swayPhase = 0;    ///< 0 to 1
  Vector2 swayAmplitude;  ///< degrees about their z axes

  void StartFromWaypoints();         ///< they trail
  void StartSnappedFromWaypoints();  ///< they are there at once
  void StartFromFourPoints(float duration);

  /// How far along it the tip is.
  float Length() const { return lengths_[3]; }
  Vector3 PointAt(float s);  ///< metres from the first joint on
  void StepOnCurve(Ref<Transform> target, float s);

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Follow();
  void Slide();
  void Sway();
  Vector3 RestPlace(std::size_t joint) const;

  std::array<float, 4> lengths_{};  ///< metres to each joint, along the limb
  std::array<Vector3, 4> restAngles_, moveStart_;
  Matrix4x4 inversePowers_ = Matrix4x4::Identity;
  std::array<Vector3, 4> coefficients_;  ///< highest power first
  float coefficientTime_ = -1;           ///< game time at which they were worked out
  float moveDuration_ = 0, moveElapsed_ = 0, swayTime_ = 0;
  bool movingToPoints_ = false;

  TYPE(CubicTrajectory, Behaviour)
};

/// Draws a line through a chain of things, or along a limb's curve. Its object has the
/// LineRenderer.
class LineChainRenderer : public Behaviour {
 public:
  std::vector<Ref<Transform>> links;
  Ref<CubicTrajectory> curve;  ///< in their place; may be none
  bool orientLinks = true;     ///< each link looks at the next one

 protected:
  void LateUpdate() override;

 private:
  std::vector<Vector3> positions_;

  TYPE(LineChainRenderer, Behaviour)
};

}  // namespace halvorn
