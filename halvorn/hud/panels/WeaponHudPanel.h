#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/hud/Notices.h"

namespace engine {
class CanvasGroup;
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
  Ref<Label> discText;     ///< in its disc while that is all there is; may be none
  Ref<CanvasGroup> group;  ///< may be none
  Ref<Image> fill;         ///< shows how much is left; may be none
  Ref<Image> frame;
  Ref<CanvasGroup> slideGroup;  ///< stands for the number of what works by itself; may be none
  Ref<RectTransform> slideRect;
  float slideWay = 24;     ///< canvas units that it slides in
  Ref<GameObject> marker;  ///< there while something waits to be set off; may be none
  bool keepShadowColours = false;

  // Its colours: all is well, runs out, has run out, never runs out.
  void ShowReady();
  void ShowRunningOut();
  void ShowEmpty();
  void ShowEndless();

  void ShowFull();
  void ShowDimmed();
  void HideGroup();
  void Clear();  ///< nothing is carried here

  void SetCountText(float value, float fraction);
  void SetValueText(float value, float maximum);
  void SetValueTextWithSuffix(float value, float maximum);
  void SetPercentText(float fraction);
  /// Unfolds it, unless that only says how it is.
  void SetLabelText(std::string_view label, bool instructs = true);
  void SetNameText(std::string_view name);
  void SetIcon(Ref<Asset> sprite);                           ///< none hides it
  void ShowReadiness(float fraction, bool isQuick = false);  ///< 1 when it is ready

  void SlideIn();  ///< in the place of the number
  void HideSlide();
  void HideSlideAndClearValue();
  void SetMarkerActive(bool active);
  void ColourShadows();
  void ApplyPaletteB();
  void SetProgress(float fraction) { SetFill(fraction); }
  float GetLinkedValue() const;  ///< how full it shows
  void Swell();                  ///< for a moment, so that it is seen from the corner of an eye

  // On which side of its picture the texts stand; the prefab has them on the right.
  void ArrangeLeft();
  void ArrangeRight();

  /// Only its disc, with the number in it: names and words have no room.
  void SetFolded(bool folded);
  /// Whether its words matter: what it is called, as long as that is new, and what to do with it.
  bool HasNews() const;
  /// Whether it would say what to do, had it the room.
  bool LacksRoomToTell() const { return instructs_ && isFolded_; }

  // Further names for the same; the game uses those above.
  void SwitchToLayout1() { ShowReady(); }
  void SwitchToLayout2() { ShowRunningOut(); }
  void SwitchToLayout3() { ShowEmpty(); }
  void SwitchToLayout4() { ShowEndless(); }
  void ApplyPaletteA() { ColourShadows(); }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  void Switch(int layout, Color content, Color shadow, Color frameColour);
  void Colour(Color content);
  void Show(float alpha);
  void SetFill(float fraction);
  void Arrange(bool mirrored);
  void Align();
  void Write(std::string text);
  void Fade(float step);
  void Fold(bool folded);
  void FillDisc();
  Routine Slide();

  struct Paints {
    Color content, frame;
  };
  void Paint(const Paints& paints);

  Paints before_, wanted_, shown_;
  float alpha_ = 1;    ///< that the group goes to, unless somebody has hidden it
  float changed_ = 1;  ///< 0 to 1, of the way from one look to the next
  float swells_ = 0;   ///< 1 to 0
  std::vector<Ref<Shadow>> shadows_;
  int layout_ = 0;  ///< 1 to 4; none at first
  bool isMirrored_ = false, isFolded_ = false, wantsFold_ = false;
  bool instructs_ = false;        ///< its value says what to do
  float namedTime_ = -kNewsTime;  ///< game time
  RoutineHandle slide_;

  /// Where a part stands while the panel isn't folded.
  struct Home {
    Vector2 anchorMin, anchorMax, pivot, position, size;
    void Keep(const RectTransform& part);
    void Restore(RectTransform& part) const;
  };
  Home iconHome_;
  float width_ = 0;

  TYPE(WeaponHudPanel, Behaviour)
};

}  // namespace halvorn
