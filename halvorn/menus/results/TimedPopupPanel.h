#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

struct RunModifier;

/// Shows panels one after the other.
class IPanelOwner {
 public:
  virtual ~IPanelOwner() = default;
  virtual void Next() = 0;  ///< the last panel is done
};

/// One line of a result: a title and a number that counts up to its value. Its owner dims all of
/// them, fills them and reveals the first; each then asks for the next one.
class TimedPopupPanel : public Behaviour {
 public:
  Ref<CanvasGroup> group;
  Ref<Label> titleText, valueText;
  Ref<Image> disc;            ///< of what was asked for: whole when it was done, else a ring
  bool notifyAtOnce = false;  ///< the next one doesn't wait for this one's end
  bool showSign = true;       ///< "+12"
  Ref<IPanelOwner> owner;

  void SetTitle(std::string title);
  bool HasTitle() const { return bool(titleText); }
  void SetCount(int target, int start);  ///< counts from `start`, which it shows
  void SetCountNow(int value);
  void SetTime(float seconds);
  void SetTitleAndCount(std::string title, int target);
  void ShowModifier(const RunModifier& modifier);  ///< what the run has asked for, done or not
  void ShowRecord(const RunModifier& modifier);    ///< at the start of a level
  void ResetCount();

  void Dim();   ///< waits to be revealed
  void Hide();  ///< is skipped
  void Show();  ///< at once, unless it is hidden
  void BeginReveal();
  void SkipFade();
  void ResetFade();

  void ApplyStyleAToTexts();
  void ApplyStyleBToTexts();

 protected:
  void Update() override;

 private:
  void UpdateValueText(bool isFinished);
  void UpdateValueTextPlain();
  void Count();

  int target_ = 0;
  float shown_ = 0;          ///< the number so far
  float rate_ = 0;           ///< by which it counts in a second
  bool isCounting_ = false;  ///< it shows a number, no time
  bool isHidden_ = false;
  bool isFadingIn_ = false;
  float elapsed_ = 0;  ///< seconds of fading in
  bool isNotifyPending_ = false;
  float notifyTime_ = 0;                      ///< game time
  static inline Static<float> nextTickTime_;  ///< real time; all that count tick as one

  TYPE(TimedPopupPanel, Behaviour)
};

}  // namespace halvorn
