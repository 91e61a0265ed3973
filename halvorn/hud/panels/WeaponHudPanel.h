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
  Ref<CanvasGroup> group;  ///< may be none
  Ref<Image> fill;         ///< shows how much is left; may be none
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
  void SetIcon(Ref<Asset> sprite);                           ///< none hides it
  void ShowReadiness(float fraction, bool isQuick = false);  ///< 1 when it is ready

  void HideSlide();
  void HideSlideAndClearValue();
  void SetMarkerActive(bool active);
  void ApplyPaletteA();
  void ApplyPaletteB();
  float GetLinkedValue() const;  ///< how full it shows

  // On which side of its picture the texts stand; the prefab has them on the right.
  void ArrangeLeft();
  void ArrangeRight();

 protected:
  void Awake() override;
  void Start() override;

 private:
  void Switch(int layout, Color content, Color shadow, Color frameColour);
  void Colour(Color content, Color shadow);
  void Show(float alpha);
  void SetFill(float fraction);
  void Arrange(bool mirrored);

  std::vector<Ref<Shadow>> shadows_;
  int layout_ = 0;  ///< 1 to 4; none at first
  bool isMirrored_ = false;

  TYPE(WeaponHudPanel, Behaviour)
};

}  // namespace halvorn
