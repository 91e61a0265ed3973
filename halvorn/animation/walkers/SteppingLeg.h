#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Transform.h"
#include "halvorn/animation/kit/GroundProbe.h"
#include "halvorn/util/motion/MotionHistory.h"

namespace halvorn {

/// What a value does to another thing: it adds gain times itself, and the offset.
template <class Target>
struct LabeledValue {
  Target* target;
  float offset, gain;
  const char* label = "";  ///< under which the target writes it down
};

/// One foot: it stands on what carries it, or swings to where it is needed next. It flies by time
/// and not by speed, so that it is down when the body needs it, however fast that goes.
struct SteppingLeg {
  using Link = LabeledValue<SteppingLeg>;

  bool keepHipOffset = false;   ///< otherwise hipOffset is measured once where the limb rests
  Vector3 hipOffset{0, -1, 0};  ///< where the foot rests (not the hip), in the body's space
  Vector3 footOffset;           ///< added to it
  float strideScale = 1;        ///< a stride goes half a leg to each side, times this
  float liftHeight = 0.3f;      ///< metres
  float liftDelay = 0;          ///< seconds between deciding and lifting: a heavy tread
  float swingDuration = 0.3f;   ///< seconds at a stroll; 0.25 times the root of a leg looks right
  float minFootSpeed = 0;       ///< metres per second; a quick one is back before it has to be
  bool holdTarget = false;      ///< steps to its rest only, never ahead
  bool rejectHighTargets = false;  ///< it never treads on what lies too high for a step
  float maxStepRise = 0.5f;        ///< metres above where it stood; a leap leads higher
  bool avoidOtherFoot = false;     ///< stays on its own side of it; the body says where that is

  // Brought by the body that it carries.
  Ref<Transform> transform;  ///< the hip
  std::shared_ptr<GroundProbe> groundProbe;
  std::vector<Link> swingLinks, stanceLinks;        ///< to whose urge to step it adds
  float legLength = 1;                              ///< metres, stretched
  float scale = 1;                                  ///< of the lengths above
  Quaternion frameRotation = Quaternion::Identity;  ///< the body's heading
  Vector3 hipPosition, restFoot;
  bool leaps = false;                   ///< held up until the body comes down
  Vector3 leap;                         ///< the velocity of a body that leaps
  float fall = 0;                       ///< metres a second at which any body comes down
  Vector3 otherFootPosition, sideAxis;  ///< the axis points from there to its own side
  float haste = 1;                      ///< how much faster than by itself it swings

  // How it does.
  bool planted = false;
  bool overstretched = false;  ///< it can hardly reach its foot
  float plantedTime = 0;       ///< seconds
  float timeSinceLift = 0;     ///< seconds
  float swingProgress = 1;     ///< 0 to 1
  float stepNeed = 0;          ///< how far it is from where it should be, in strides
  float stepUrge = 0;          ///< the highest one above 0 lifts
  Vector3 stepTarget, footPosition, footVelocity;
  Vector3 barredWay;  ///< to what is too high for it: the body shouldn't go there; zero for none
  Quaternion groundAlignRotation = Quaternion::Identity;  ///< of a sole on that ground
  std::unique_ptr<ValueHistory> history;                  ///< there only while somebody wants it

  float StrideRadius() const { return legLength * 0.5f * strideScale; }
  float Stretch() const { return Vector3::Distance(hipPosition, footPosition) / legLength; }

  /// Looks where it would step now, and how quickly. `moving` is the body's velocity over the
  /// ground, `catching` the way to where a foot would catch it.
  void SupportUpdate(Vector3 moving, Vector3 catching);
  float SwingTime() const { return swing_; }  ///< seconds that a step takes now
  /// Where it is between one landing and the next, 0 to 1, if it stands as long as the last time.
  float GaitPhase() const;
  void Lift();
  /// Stands on the ground below a place, if it can reach that.
  void Reset(Vector3 place);
  /// The same, but a foot that hangs in the air comes down from there.
  void GoOnFrom(Vector3 place);
  void StepUpdate(float dt);
  /// Whether what it stands on has gone or moved on since the last step.
  bool IsLeftBehind() const;
  void AddUrge(float value, const char* label);

 private:
  bool Reaches(Vector3 point) const;
  Quaternion Sole() const;
  Vector3 KeepOut(Vector3 point) const;
  Vector3 HeldPlace() const;
  bool Lands() const;
  bool IsTooHigh(Vector3 point) const;
  void StepBack(Vector3 high);
  void FindGround(float start);
  void Plant();
  void Swing(float share, float dt);
  void Place(Vector3 wanted, float dt);
  void RecordValues();

  float swing_ = 0.3f;
  Vector3 barrier_;        ///< where it last was too high
  float stoodTime_ = 0;    ///< seconds, before it was lifted
  float stoodHeight_ = 0;  ///< then, or since a leap where it rests
  Vector3 liftPosition_;
  Vector3 landing_;     ///< follows the target, which leaps with the ground and the body's speed
  Vector3 liftOffset_;  ///< from the foot to its rest when it was lifted
  bool targetFound_ = false;
  Ref<Transform> targetGround_, ground_;
  Vector3 targetNormal_ = Vector3::Up;
  Vector3 placeOnGround_;  ///< in the ground's space
  Vector3 trailed_;        ///< the leap, which begins and ends at once
  float folded_ = 0;       ///< 0 to 1: drawn up, since there is nothing to stand on
};

}  // namespace halvorn
