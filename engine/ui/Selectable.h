#pragma once

#include <string>

#include "engine/scene/WiredEvent.h"
#include "engine/ui/Graphic.h"

namespace engine {

class RectTransform;

enum class SelectionState { Normal, Highlighted, Pressed, Selected, Disabled };

/// The tints of the states.
struct ColorBlock {
  Color normalColor = Color::White;
  Color highlightedColor = Color::White;
  Color pressedColor{0.8f, 0.8f, 0.8f};
  Color selectedColor = Color::White;
  Color disabledColor{0.8f, 0.8f, 0.8f, 0.5f};
  float fadeDuration = 0.1f;  ///< real seconds
};

/// Something on a canvas that answers to the pointer, and to its first button alone.
class Selectable : public Behaviour {
 public:
  bool interactable = true;
  ColorBlock colors;
  Ref<Graphic> targetGraphic;  ///< gets the tints; none for the one on its own object
  /// Shared by those that come up in one another's place and do the same, as the way back does: a
  /// quick second click is meant for the next one, and no double click.
  std::string series;

  /// Whether it and all canvas groups above can be used.
  bool IsInteractable() const;
  SelectionState CurrentState() const;

  /// Called whenever the state changes; tints the target graphic.
  virtual void ApplyState(SelectionState state, bool instant);

  /// Notices groups that were switched off and on; a part of each frame.
  static void RefreshAll();

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(const PointerEventData&) override { SetPointer(true, pressed_); }
  void OnPointerExit(const PointerEventData&) override { SetPointer(false, pressed_); }
  void OnPointerDown(const PointerEventData& event) override;
  void OnPointerUp(const PointerEventData& event) override;
  void OnSelect(const PointerEventData&) override { Refresh(); }
  void OnDeselect(const PointerEventData&) override { Refresh(); }

 private:
  void SetPointer(bool inside, bool pressed);
  void Refresh();

  bool inside_ = false, pressed_ = false;
  SelectionState applied_ = SelectionState::Normal;

  TYPE(Selectable, Behaviour)
};

class Button : public Selectable {
 public:
  WiredEvent onClick;

 protected:
  void OnPointerClick(const PointerEventData& event) override;
  void OnSubmit(const PointerEventData&) override { Click(); }

 private:
  void Click();

  TYPE(Button, Selectable)
};

/// A switch with a mark that shows whether it is on.
class Toggle : public Selectable {
 public:
  Ref<Graphic> graphic;  ///< the mark
  WiredEvent onValueChanged;

  bool IsOn() const { return isOn_; }
  void SetIsOn(bool on);  ///< raises the event when it changes

 protected:
  void OnPointerClick(const PointerEventData&) override;
  void OnSubmit(const PointerEventData& event) override { OnPointerClick(event); }
  void OnFieldsChanged() override;

 private:
  bool isOn_ = false;

  TYPE(Toggle, Selectable)
};

/// A bar that shows a value, and lets it be dragged when it is interactable.
class Slider : public Selectable {
 public:
  Ref<RectTransform> fillRect;  ///< its right anchor follows the value
  float minValue = 0, maxValue = 1;
  WiredEvent onValueChanged;

  float Value() const { return value_; }
  void SetValue(float value);  ///< clamped; raises the event when it changes

 protected:
  void OnPointerDown(const PointerEventData& event) override;
  void OnDrag(const PointerEventData& event) override;
  void OnPointerClick(const PointerEventData&) override {}  ///< isn't meant for what lies behind
  void OnFieldsChanged() override;

 private:
  void ShowValue();

  float value_ = 0;

  TYPE(Slider, Selectable)
};

}  // namespace engine
