/*
 * Small behaviours read keys, actions and the pad once a frame and turn them into button colours,
 * hints, effects and pushes. Key names go through NamedKey, which looks them up anew on each call.
 * SelectionToggle keeps one shared current selection, and ButtonEffectTrigger ignores input while
 * its toggle is not selected.
 */
#include "halvorn/developer/motion/DemoInput.h"

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/graphics/Gizmos.h"
#include "engine/input/Controller.h"
#include "engine/input/Input.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "halvorn/core/InputService.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

DESCRIBE(SelectionToggle, FIELDS(selected))
DESCRIBE(KeyStateButton, FIELDS(keyName, useKeyboardKey))
DESCRIBE(DeviceHints, FIELDS(keyboardHints, padHints))
DESCRIBE(ButtonEffectTrigger, FIELDS(toggle, useButtonDown, buttonName, keyName, cooldown, root),
         CALLS(Fire))
DESCRIBE(KeyImpulseAction,
         FIELDS(animatedObject, effectPrefab, pushedBody, keyName, padAction, force))

static KeyCode KeyOf(std::string_view name) {
  // A name the keyboard lacks gives KeyCode::None and no error. The cast needs the ids of keyboard
  // elements to be KeyCode values.
  const auto element = InputElement::Find(ControllerKind::Keyboard, name);
  return element ? static_cast<KeyCode>(element->id) : KeyCode::None;
}
bool NamedKey::IsHeld(std::string_view name) { return Input::GetKey(KeyOf(name)); }
bool NamedKey::WentDown(std::string_view name) { return Input::GetKeyDown(KeyOf(name)); }

void SelectionToggle::Update() {
  // Acts only in the frame that selected turns on. If two are selected in one frame, the one
  // updated later wins. Switching one off leaves current unchanged.
  if (selected && !wasSelected_) {
    if (*current && *current != this) (*current)->selected = false;
    *current = this;
  }
  wasSelected_ = selected;
}

// ---- Keys on the screen ------------------------------------------------------------------------

void KeyStateButton::Awake() { selectable_ = GetComponent<Selectable>(); }

bool KeyStateButton::IsHeld() const {
  std::string name = keyName;
  // The text is read again on each call, so a relabelled button follows its new key at once;
  // without a label it counts as not held.
  if (name == kLabel) {
    const Ref<Label> label = GetComponentInChildren<Label>();
    if (!label) return false;
    name = label->text;
  }
  return useKeyboardKey ? NamedKey::IsHeld(name) : InputService::GetButton(name);
}

void KeyStateButton::Update() {
  if (!selectable_) return;
  const Color color = IsHeld() ? Color(0.5f, 0.5f, 0.5f) : Color::White;
  if (selectable_->colors.normalColor == color) return;
  selectable_->colors.normalColor = color;
  selectable_->ApplyState(selectable_->CurrentState(), false);
}

void DeviceHints::Update() {
  const bool usesPad = InputManager::IsUsingJoystick();
  for (GameObject& hint : Alive(padHints)) hint.SetActive(usesPad);
  for (GameObject& hint : Alive(keyboardHints)) hint.SetActive(!usesPad);
}

// ---- Keys that do something --------------------------------------------------------------------

void ButtonEffectTrigger::Awake() {
  if (!toggle) toggle = GetComponent<SelectionToggle>();
  effects_.Gather(root ? *root : *transform, false);
}

void ButtonEffectTrigger::Update() {
  // Counts while unselected too, so the cooldown runs out meanwhile. It starts at 0: with a
  // cooldown of 1 the first effect comes after a second at the earliest.
  sinceLastFire_ += Time::deltaTime;
  if (toggle && !toggle->selected) return;
  if ((useButtonDown ? InputService::GetButtonDown(buttonName)
                     : InputService::GetButton(buttonName)) ||
      NamedKey::IsHeld(keyName))
    Fire();
}

void ButtonEffectTrigger::Fire() {
  if (cooldown > sinceLastFire_) return;
  sinceLastFire_ = 0;
  effects_.Fire(*this);
}

void KeyImpulseAction::Awake() {
  if (pushedBody) bodyRigidbody_ = pushedBody->GetComponent<Rigidbody>();
}

void KeyImpulseAction::Update() {
  // Without a Rigidbody on pushedBody the key does nothing, not even the animation or the effect.
  if (!bodyRigidbody_ || !(NamedKey::WentDown(keyName) || PadPresses(padAction))) return;
  if (const auto animator = animatedObject ? animatedObject->GetComponent<Animator>() : nullptr)
    animator->SetTrigger("Hit");
  // The blow lands at this object's place, so off the body's centre of mass it also sets the body
  // turning.
  bodyRigidbody_->AddForceAtPosition(transform->TransformDirection(force), transform->Position());
  if (effectPrefab)
    Destroy(Instantiate(effectPrefab, transform->Position(), transform->Rotation()), 0.5f);
}

void KeyImpulseAction::OnDrawGizmos() {
  Gizmos::color = Color(1, 0, 0);
  Gizmos::DrawWireSphere(transform->Position(), 0.4f);
}

}  // namespace halvorn
