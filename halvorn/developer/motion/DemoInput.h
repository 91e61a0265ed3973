#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "halvorn/animation/kit/EffectTriggers.h"

namespace engine {
class Rigidbody;
class Selectable;
}  // namespace engine

namespace halvorn {

// What steers the scenes for those who build. Keys have the names of engine/input/Controller.cpp:
// "W", "Left Shift".

/// One of many: the one selected last. What hangs on it reads no keys otherwise.
class SelectionToggle : public Behaviour, public BindingReceiver {
 public:
  bool selected = false;

  static inline Static<Ref<SelectionToggle>> current;

  void Receive() override { selected = true; }

 protected:
  void Update() override;

 private:
  bool wasSelected_ = false;

  TYPE(SelectionToggle, Behaviour)
};

/// A button on the screen that is dark while its key is held.
class KeyStateButton : public Behaviour {
 public:
  static constexpr std::string_view kLabel = "label";  ///< the button's text names the key

  std::string keyName{kLabel};
  bool useKeyboardKey = true;  ///< off: the name of an action, see InputService

 protected:
  void Awake() override;
  void Update() override;

 private:
  bool IsHeld() const;

  Ref<Selectable> selectable_;

  TYPE(KeyStateButton, Behaviour)
};

/// Shows what to press on the device in use.
class DeviceHints : public Behaviour {
 public:
  std::vector<Ref<GameObject>> keyboardHints;  ///< also for the mouse
  std::vector<Ref<GameObject>> padHints;

 protected:
  void Update() override;

  TYPE(DeviceHints, Behaviour)
};

/// Goes off while an action's button is held, again and again.
class ButtonEffectTrigger : public Behaviour {
 public:
  Ref<SelectionToggle> toggle;  ///< none for the one beside it, or for always
  bool useButtonDown = false;   ///< once for each press
  std::string buttonName = "Interact";
  std::string keyName;  ///< held, it does the same; may be none
  float cooldown = 1;   ///< seconds at least from one time to the next
  Ref<Transform> root;  ///< whose effects they are; none for its own object

  void Fire();

 protected:
  void Awake() override;
  void Update() override;

 private:
  EffectGroup effects_;
  float sinceLastFire_ = 0;

  TYPE(ButtonEffectTrigger, Behaviour)
};

/// A key that gives a body a blow from here.
class KeyImpulseAction : public Behaviour {
 public:
  Ref<GameObject> animatedObject;  ///< its animator gets the trigger "Hit"; may be none
  Ref<GameObject> effectPrefab;    ///< seen for half a second; may be none
  Ref<Transform> pushedBody;
  std::string keyName;
  std::string padAction;     ///< does the same on a controller; may be empty
  Vector3 force{-20, 0, 0};  ///< newtons, in this object's space, for one fixed step

 protected:
  void Awake() override;
  void Update() override;
  void OnDrawGizmos() override;

 private:
  Ref<Rigidbody> bodyRigidbody_;

  TYPE(KeyImpulseAction, Behaviour)
};

struct NamedKey {
  static bool IsHeld(std::string_view name);
  static bool WentDown(std::string_view name);
};

}  // namespace halvorn
