#pragma once

#include <string>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Animator;
class Collider;
}  // namespace engine

namespace halvorn {

/// The two doors of the base: the exit leads to the level, the entry back from it.
class AnimatorBoolSwitch : public SingletonBehaviour<AnimatorBoolSwitch> {
 public:
  Ref<Animator> entryAnimator, exitAnimator;
  Ref<Collider> exitBlocker;  ///< off only while both are open
  std::string exitSound, entrySound;

  void OpenEntry();
  void OpenExit();
  void OpenBoth();
  void CloseEntry();
  void CloseExit();
  void CloseBoth();

 protected:
  void Start() override;

 private:
  void SetBlocker();

  bool exitOpen_ = true, entryOpen_ = true;

  TYPE(AnimatorBoolSwitch, SingletonBehaviour<AnimatorBoolSwitch>)
};

/// The space behind a door of the base. Who leaves the base floats until he is back, here or in the
/// level.
class BaseDoorTrigger : public Behaviour {
 public:
  bool entering = false;  ///< he leaves the base: the level begins
  Ref<AnimatorBoolSwitch> doors;

  static void EnterBase();
  void OpenExit() { doors->OpenExit(); }

 protected:
  void OnTriggerEnter(Collider& other) override;

 private:
  TYPE(BaseDoorTrigger, Behaviour)
};

/// The space before the way back into the base.
class BaseEntryTrigger : public Behaviour {
 public:
  Ref<AnimatorBoolSwitch> doors;

 protected:
  void OnTriggerEnter(Collider& other) override;

 private:
  TYPE(BaseEntryTrigger, Behaviour)
};

}  // namespace halvorn
