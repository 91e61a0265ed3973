#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/menus/shop/PanelLookupHelper.h"

namespace engine {
class Graphic;
class Image;
class Label;
class Outline;
class RectTransform;
class RectTransform;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class IconTextGroup;
class WeaponController;

/// A place of the player's equipment, with what it holds.
class EquipmentSlotPanel : public PanelLookupHelper {
 public:
  Ref<IconTextGroup> iconGroup;
  Ref<Label> nameText;           ///< there while it is selected
  Ref<Label> infoText;           ///< its ammunition
  Ref<RectTransform> infoPlate;  ///< what that stands on; there while it says something
  Ref<Graphic> frame;            ///< pale while it isn't selected

  Ref<WeaponController> shown;  ///< holds it for the player; may be none

  void Show(Ref<WeaponController> holder);
  Ref<ContentDefinition> ShownItem() const;
  /// It works by itself: nothing else can be put there.
  static bool IsFixedGadget(const EquipmentSlotPanel& panel);
  bool IsSpent() const;  ///< an empty weapon that can't be filled again

  void RefreshDim() override;
  void Select() override;
  void Deselect() override;
  void OnSubmit(const PointerEventData& = {}) override;

  void SelectThis();  ///< and opens its list
  void ShowNormalColours();
  void ShowHighlightColours();
  void RefreshOnChange();

 protected:
  void Awake() override;

 private:
  void SetFrameAlpha(float alpha);
  void SetOutlines(Color colour);

  std::vector<Ref<Outline>> outlines_;

  TYPE(EquipmentSlotPanel, PanelLookupHelper)
};

/// What a page has to do when the player changes from keys to a controller or back.
class IDeviceChangeListener {
 public:
  virtual void OnDeviceChanged() = 0;

 protected:
  ~IDeviceChangeListener() = default;
};

/// Says beside the selected place what a press does.
class SlotHint : public Behaviour, public IDeviceChangeListener {
 public:
  Ref<CanvasGroup> group;
  Ref<Label> text;
  std::string key;  ///< its words

  void AttachTo(Ref<EquipmentSlotPanel> panel);
  void LocalizeText();
  void Hide();
  void OnDeviceChanged() override { AttachTo(attached_); }  // keys differ in width

 private:
  Routine SlideFrom(Vector2 way);  ///< canvas units

  Ref<EquipmentSlotPanel> attached_;
  RoutineHandle slide_;

  TYPE(SlotHint, Behaviour)
};

/// The player's health as a row of discs, one for each point he can have.
class HealthPipsPanel : public Behaviour {
 public:
  Ref<Label> captionText;
  std::vector<Ref<Image>> pips;
  Color fullColour, emptyColour;

  void Refresh();

 protected:
  void OnEnable() override { Refresh(); }

 private:
  TYPE(HealthPipsPanel, Behaviour)
};

}  // namespace halvorn
