#pragma once

#include <array>
#include <vector>

#include "engine/base/Matrix4x4.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class BreakApartEnemy;

/// A limb of four joints: the first one is held, the others trail after their places or slide to
/// others. Whatever likes may run along the smooth curve through all four.
class CubicTrajectory : public Behaviour {
 public:
  std::vector<Ref<Transform>> nodes;  ///< exactly four

  // Where its joints go: one place for each, of which the first isn't used. A joint that is its own
  // place is left to whatever moves it.
  std::vector<Ref<Transform>> targetSetA;
  std::vector<Ref<Transform>> targetSetB;  ///< StartFromFourPoints leads there, too
  bool useTargetSetA = false;
  bool useTargetSetB = false;  ///< without either it hangs in a bow
  Ref<Transform> probeParent;  ///< the bow leaves along its x and falls; none for the first joint

  bool active = true;
  bool following = false;      ///< it trails after its places
  float followSpeed = 6;       ///< share of their way a second
  bool snapToTargets = false;  ///< and is there at once

  // Its two inner joints rock about their z axes.
  bool swayA = false, swayB = false;  ///< as widely as its owner says
  Ref<BreakApartEnemy> owner;         ///< none for a limb that doesn't
  float swayPhase = 0;                ///< 0 to 1

  void StartFromWaypoints();         ///< they trail
  void StartSnappedFromWaypoints();  ///< they are there at once
  void StartFromFourPoints(float duration);

  /// How far along it the tip is.
  float Length() const { return cumulativeLengths_[3]; }
  Vector3 PointAt(float s);  ///< metres from the first joint on, where that is seen
  void StepOnCurve(Ref<Transform> target, float s);
  /// Highest power first.
  static float EvaluateCubic(Vector4 coefficients, float t);

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Follow();
  void Slide();
  void Sway();
  Ref<Transform> Target(std::size_t joint) const;
  Vector3 Place(std::size_t joint) const;
  Vector3 LeftBehind(std::size_t joint) const;
  Vector3 SeenJoint(std::size_t joint) const;

  std::array<float, 4> cumulativeLengths_{};  ///< metres to each joint, along the limb
  std::array<Vector3, 4> restEulerAngles_;
  std::array<Vector3, 4> moveStart_;             ///< local places; what it hangs on may fly off
  std::array<Vector3, 4> places_, localPlaces_;  ///< of the joints after its last step
  std::array<Vector3, 4> placesBefore_;          ///< and before it
  Matrix4x4 inversePowerMatrix_ = Matrix4x4::Identity;
  Vector4 coefficientsX_, coefficientsY_, coefficientsZ_;
  double coefficientTime_ = -1;  ///< game time at which they were worked out
  float moveDuration_ = 0, moveElapsed_ = 0, swayTime_ = 0;
  Vector2 swayAmplitudes_;  ///< degrees, now
  bool movingToPoints_ = false;

  TYPE(CubicTrajectory, Behaviour)
};

}  // namespace halvorn
