#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class Label;
class RectTransform;
class Shadow;
}  // namespace engine

namespace halvorn {

/// Shows a weapon, a tool or something carried: its picture, what is left of it, and its name.
class WeaponHudPanel : public Behaviour {
 public:
  Ref<Image> icon;
  Ref<Label> valueText, nameText;
  Ref<CanvasGroup> group;       ///< may be none
  Ref<RectTransform> textRect;  ///< holds the texts
  Ref<Image> fill;              ///< shows how much is left; may be none
  Ref<Image> frame;
  Ref<CanvasGroup> slideGroup;  ///< may be none, as what follows
  Ref<RectTransform> slideRect;
  Ref<GameObject> marker;
  bool keepShadowColours = false;

  // Its colours: all is well, runs out, has run out, never runs out.
  void SwitchToLayout1();
  void SwitchToLayout2();
  void SwitchToLayout3();
  void SwitchToLayout4();

  void ShowFull();
  void ShowDimmed();
  void HideGroup();
  void Clear();  ///< nothing is carried here

  void SetCountText(float value, float fraction);
  void SetValueText(float value, float maximum);
  void SetValueTextWithSuffix(float value, float maximum);
  void SetPercentText(float fraction);
  void SetLabelText(std::string_view label);
  void SetNameText(std::string_view name);
  void ShowReadiness(float fraction);  ///< 1 when it is ready

  void HideSlide();
  void HideSlideAndClearValue();
  void SetMarkerActive(bool active);
  void ApplyPaletteA();
  void ApplyPaletteB();
  float GetLinkedValue() const;  ///< how full it shows

  // On which side of the screen it hangs.
  void ArrangeLeft();
  void ArrangeRight();

  TYPE(WeaponHudPanel, Behaviour)
};

}  // namespace halvorn
