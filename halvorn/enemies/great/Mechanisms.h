#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/enemies/Switchable.h"
#include "halvorn/enemies/great/EnemyPart.h"

namespace halvorn {

class DamageableBody;
class EnemyBase;
class LocalRotationSlerp;

// What the great machines are built of besides; parts switch most of it.

/// Turns two joints to one pose while it is on, and to another while it isn't.
class PairedRotationToggle : public Behaviour, public Switchable {
 public:
  Ref<LocalRotationSlerp> rotatorA, rotatorB;  ///< may be gone
  Ref<Transform> onTargetA, onTargetB;         ///< are turned as the joints are then
  Ref<Transform> offTargetA, offTargetB;       ///< none for their rest
  float turnTime = 2;                          ///< seconds
  std::string onSound, offSound;

  void SwitchOn() override { Turn(onTargetA, onTargetB, onSound); }
  void SwitchOff() override { Turn(offTargetA, offTargetB, offSound); }

 private:
  void Turn(Ref<Transform> a, Ref<Transform> b, const std::string& sound);

  TYPE(PairedRotationToggle, Behaviour)
};

/// Switches others on for a while.
class TimedBehaviourSwitch : public Behaviour, public Switchable {
 public:
  float duration = 3;  ///< seconds
  std::vector<Ref<Behaviour>> behaviours;

  void SwitchOn() override { Switch(true); }  ///< the time begins anew
  void SwitchOff() override { Switch(false); }

 protected:
  void Update() override;

 private:
  void Switch(bool on);

  bool running_ = false;
  float timer_ = 0;

  TYPE(TimedBehaviourSwitch, Behaviour)
};

/// Doors before something that can be hurt unless they are shut. A part that opens them waits until
/// they are.
class FlapOpener : public Behaviour, public Switchable, public Condition {
 public:
  std::vector<Ref<Transform>> flaps;  ///< turn about their own upright
  Ref<DamageableBody> guardedBody;
  float openAngle = -50;                    ///< degrees
  float openTime = 0.4f, closeTime = 0.4f;  ///< seconds
  int easing = 3;                           ///< of TweenUtility

  void SwitchOn() override { opening_ = true; }
  void SwitchOff() override { opening_ = false; }
  bool IsShut() const { return openness_ == 0; }
  bool IsMet() const override { return IsShut(); }

 protected:
  void Start() override;
  void Update() override;

 private:
  bool opening_ = false;
  float openness_ = 0;  ///< 0 to 1
  std::vector<Quaternion> closedRotations_;

  TYPE(FlapOpener, Behaviour)
};

/// Fins that stand still in the world while their machine turns, and lift as it falls.
class TiltBySpeed : public Behaviour {
 public:
  std::vector<Ref<Transform>> fins;         ///< turn about their own x
  float minSpeed = -12, maxSpeed = 12;      ///< metres a second, upwards
  float angleAtMin = 70, angleAtMax = -10;  ///< degrees
  float maxAcceleration = 60;               ///< metres per second squared that they follow

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  Quaternion heldRotation_;
  float previousHeight_ = 0;
  float speed_ = 0;  ///< metres a second

  TYPE(TiltBySpeed, Behaviour)
};

/// Nobody is safe on a great machine that fights: under whoever stands on it, high above the floor,
/// it rattles, and then it throws him off.
class RiderThrower : public Behaviour {
 public:
  float patience = 1.2f;   ///< seconds
  float minHeight = 3;     ///< metres above the floor; lower he may stand
  float push = 0.5f;       ///< metres per step, aside; below 0 inwards, where it has a hole
  bool isHollow = false;   ///< whoever gets into it would sit there, unharmed
  Ref<Transform> middle;   ///< he flies away from there; itself if none
  std::string throwSound;  ///< an event

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  bool IsRidden() const;
  bool IsItsOwn(const Ref<Transform>& part) const;
  Vector3 WayOut() const;
  bool Release() const;
  void TakeAlong();
  void Throw() const;

  Ref<EnemyBase> machine_;
  Vector3 before_;    ///< its place in the last step
  float ridden_ = 0;  ///< seconds

  TYPE(RiderThrower, Behaviour)
};

}  // namespace halvorn
