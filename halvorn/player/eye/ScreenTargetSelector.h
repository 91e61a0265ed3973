#pragma once

#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class StunnableBody;

/// Something that can be aimed at, and where it is seen: pixels from the upper left corner.
struct ScreenTarget {
  Rect rect;
  Ref<Transform> transform;
  Vector3 middle;  ///< in the world
};

/// Helps those who aim with a controller: it bends what the stick says towards what is under the
/// crosshair, if they want that. A stick that is held fully over turns faster and faster.
class ScreenTargetSelector : public Behaviour {
 public:
  bool debugDraw = false;      ///< frames round all targets
  Ref<Transform> rangeOrigin;  ///< none for itself
  float searchRange = 50;      ///< metres; 0 for no end
  LayerMask sightMask;         ///< what hides a target

  bool slowdownEnabled = false;     ///< the view turns slower near a target
  float slowdownRadius = 0.1f;      ///< of the picture's width
  float slowdownMinScale = 0.5f;    ///< how slow, in its middle
  float slowdownDotOffset = 2;      ///< 0 only for turns towards it; 2 for all
  bool magnetEnabled = false;       ///< turns towards it lead straight there
  float magnetStrength = 1;         ///< 0 to 1
  float magnetDotOffset = 0.5f;     ///< how far off a turn may point
  bool centeringEnabled = true;     ///< the view drifts to its middle while the stick rests
  AnimationCurve centeringCurve;    ///< how much, by how far off it is; 0.5 is its edge
  float centeringInputZone = 0.5f;  ///< a stick this little moved rests
  bool accelerationEnabled = true;
  float accelerationInput = 1;  ///< from which a stick is fully over, at usual sensitivity
  float accelerationRate = 1;   ///< per second
  float accelerationMax = 2;

  static bool IsAimAssistActive();
  void UpdateTarget();
  /// How far the view shall turn: degrees, x to the right, y down, in a sixtieth of a second.
  Vector2 ModifyLookInput(Vector2 input);
  void ResetTarget();
  Ref<Transform> Target() const { return target_.transform; }

 protected:
  void OnGUI() override;

 private:
  void GatherTargets();
  void AddTargetsOf(const StunnableBody& body);
  void AddScreenTarget(Ref<Transform> place, const Bounds& bounds);
  bool HasLineOfSight(const ScreenTarget& target) const;
  Vector2 CenterOnTarget(Vector2 input) const;
  Vector2 Accelerate(Vector2 input);

  std::vector<ScreenTarget> candidates_;
  ScreenTarget target_;
  float screenDistance_ = 0;  ///< pixels from the middle of the picture to the target's
  Vector2 direction_;         ///< there
  Vector2 lookAcceleration_;

  TYPE(ScreenTargetSelector, Behaviour)
};

}  // namespace halvorn
