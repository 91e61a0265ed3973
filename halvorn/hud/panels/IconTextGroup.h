#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Graphic;
class Image;
class Label;
class Sprite;
}  // namespace engine

namespace halvorn {

class ContentDefinition;

/// The picture and the name of an item.
class IconTextGroup : public Behaviour {
 public:
  Ref<Image> icon;
  Ref<Label> label;  ///< may be none
  Color dimColour{1, 1, 1, 100 / 255.f};
  static constexpr float kRing = 4;  ///< canvas units of line round nothing

  /// Nothing, or the item of an empty hand, shows an empty place. Without a sprite the item's own
  /// icon is shown.
  void SetIcon(Ref<ContentDefinition> item, Ref<Sprite> sprite = {});

  void FadeInAll(float seconds);   ///< to the dim colour
  void FadeOutAll(float seconds);  ///< back from it

  void SetShadowColour(Color colour);
  // The same with colours of the HUD.
  void UseLowShadow();      ///< runs out
  void UseUsualShadow();    ///< as usual
  void UseNeutralShadow();  ///< can't be had
  void UseAccentShadow();   ///< better than others

  // Further names for the same; the game uses those above.
  void ApplyPaletteColorA() { UseLowShadow(); }
  void ApplyPaletteColorB() { UseUsualShadow(); }
  void ApplyPaletteColorC() { UseNeutralShadow(); }
  void ApplyPaletteColorD() { UseAccentShadow(); }

 protected:
  void Awake() override;

 private:
  void FadeTo(Color colour, float seconds);

  std::vector<Ref<Graphic>> graphics_;

  TYPE(IconTextGroup, Behaviour)
};

}  // namespace halvorn
