#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
}

namespace halvorn {

/// Somebody on show who looks at a point: the body turns, the head nods, both as far as they can.
class ShowcaseCharacter : public Behaviour {
 public:
  Ref<GameObject> bodyObject, headObject;
  float yawSpeed = 2, pitchSpeed = 2;  ///< degrees a second, or shares of the way if simple
  Vector2 yawLimits, pitchLimits;      ///< degrees, lowest and highest; 360 of them are no limits
  bool simpleAim = false;              ///< eases towards the point instead of turning evenly
  std::vector<Ref<Animator>> animators;
  bool superseded = false;  ///< another one above it does the work

  void SetAimPoint(Vector3 point) { aimPoint_ = point; }
  void PlayAction();
  void BeginHeldAction() { SetHeld(true); }
  void EndHeldAction() { SetHeld(false); }
  float AngleToAim() const;  ///< degrees

 protected:
  void Start() override;
  void Update() override;
  void OnDrawGizmos() override;

 private:
  void SetHeld(bool held);
  // Degrees that are left to turn, and to nod.
  float YawError() const;
  float PitchError() const;
  float Turn(float angle, float error, float speed, Vector2 limits) const;

  Vector3 aimPoint_;
  float yaw_ = 0, pitch_ = 0;  ///< degrees from how they stood

  TYPE(ShowcaseCharacter, Behaviour)
};

/// Lets characters look where the camera does; the mouse buttons are their actions.
class ShowcaseCharacterInput : public Behaviour {
 public:
  std::vector<Ref<ShowcaseCharacter>> characters;

 protected:
  void Update() override;
  void OnDisable() override;
  void OnDrawGizmos() override;

 private:
  Vector3 lastAimPoint_;

  TYPE(ShowcaseCharacterInput, Behaviour)
};

/// Aims at the point under the mouse, and shows the chosen effect while its button is held.
class ShowcaseTrigger : public Behaviour {
 public:
  bool fires = true;  ///< off: it only aims

 protected:
  void Update() override;
  void OnDisable() override;

  virtual void Aim(Vector3 point) = 0;

 private:
  bool firing_ = false;

  TYPE(ShowcaseTrigger, Behaviour)
};

/// Lets a character aim and fire.
class ShowcaseAimTrigger : public ShowcaseTrigger {
 public:
  Ref<ShowcaseCharacter> aimedCharacter;

 private:
  void Aim(Vector3 point) override;

  TYPE(ShowcaseAimTrigger, ShowcaseTrigger)
};

/// A mount that aims: one part turns, the other nods.
class MouseAimTurret : public ShowcaseTrigger {
 public:
  Ref<Transform> yawPart, pitchPart;

 private:
  void Aim(Vector3 point) override;

  TYPE(MouseAimTurret, ShowcaseTrigger)
};

}  // namespace halvorn
