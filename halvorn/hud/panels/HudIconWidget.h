#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Image;
class Label;
class Sprite;
}  // namespace engine

namespace halvorn {

/// Shows how far something has come, how much is left of it, or how long it takes.
class HudIconWidget : public Behaviour {
 public:
  std::vector<Ref<Image>> images;  ///< show what it stands for
  Ref<Image> fillImage;            ///< a bar, as long as the value or the count
  Ref<CanvasGroup> group;
  Ref<Label> titleText, valueText;
  float threshold = 0.01f;  ///< smaller changes of the value aren't shown
  bool dismissed = false;   ///< nobody needs it any more

  void SetValue(float value);            ///< 0 to 1, in percent
  void Show(float seconds, float fill);  ///< what is left; `fill` of 0 to 1
  void ShowCountdown(float seconds);
  void HideCountdown();
  /// What it stands for, and nothing to count.
  void ShowName(const std::string& name);
  /// Whether a row for both would tell as much as two.
  bool TellsTheSame(const HudIconWidget& other) const;
  void ShowNumber(int number);  ///< of things that share this row; not told of a single one
  void Hide();                  ///< softly; its place stays
  void Dismiss();               ///< with its place. Whoever shows it again in the meantime keeps it
  void SetTextures(Ref<Sprite> sprite);
  void SetShadowColour(Color colour);
  void ClearFills();

  // In a list: with its name and words, or only as a sign with its number.
  /// What is new is told for a while that he can see it; what counts, as long as it does.
  bool IsNew() const { return isPlain_ && newsLeft_ > 0; }
  bool Counts() const { return !isPlain_; }
  /// Whoever has no room for its name yet is as new when it has.
  void LetRead(float seconds) { newsLeft_ -= isNamed_ ? seconds : 0; }
  /// He can't see it; once he can, it stays for a moment, or it would only blink.
  void Interrupt();
  float SignWidth() const;
  /// Canvas units from the upper right corner of the list. Where others would be in its way, it
  /// goes out here and comes up there.
  void Stand(Vector2 place, bool isNamed);

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  void Appear();
  void Leave(Ref<CanvasGroup> part) const;

  Ref<CanvasGroup> whole_;  ///< with its place; may be none
  bool isHidden_ = false;
  bool isPlain_ = false;  ///< shows its name, and nothing to count
  bool isCountdownShown_ = false;
  int lastSeconds_ = 0;
  float lastValue_ = -1;
  int number_ = 0;
  float newsLeft_ = 0;  ///< seconds
  bool isPlaced_ = false, isNamed_ = false;
  float wholeWidth_ = 0;  ///< with its name
  float titleAlpha_ = 0;

  TYPE(HudIconWidget, Behaviour)
};

}  // namespace halvorn
