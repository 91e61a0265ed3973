#pragma once

#include <string_view>

#include "engine/base/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

/// Tells the player what he can do where he stands. Things that ask for one keep it with a
/// PromptTextAccessor.
class PromptWidget : public Behaviour {
 public:
  enum Kind { Plain, Text, Hold };
  Kind kind = Plain;
  Ref<Label> text;
  Ref<CanvasGroup> group;

  void SetText(std::string_view text);
  virtual void SetAction(Delegate<void()> /*action*/) {}
  void Close();  ///< it does nothing more, and fades away
  bool IsLeaving() const { return isLeaving_; }
  virtual void Reopen();  ///< as new, while it still leaves
  void Remove();          ///< at once

 protected:
  void Start() override { Show(); }
  void Update() override;
  void OnDisable() override;
  /// How well it is seen while it stays, 0 to 1.
  virtual float Alpha() const { return 1; }
  void Show();

 private:
  bool isLeaving_ = false;
  float strength_ = 0;  ///< 0 to 1; a notice where it comes moves up meanwhile

  TYPE(PromptWidget, Behaviour)
};

/// A prompt that fills while the player holds the button, and acts when it is full. Or else it
/// shows how far something has come that fills by itself.
class NoticeFader : public PromptWidget {
 public:
  Ref<Image> fill;
  Ref<GameObject> holdWord;  ///< there until he has held it once, and whenever he lets go too soon

  void SetAction(Delegate<void()> action) override { onFull_ = action; }
  /// 0 to 1; from then on the button does nothing here.
  void SetProgress(float fraction);
  bool IsFull() const;
  float Progress() const { return progress_; }
  bool IsHeld() const { return isHeld_; }  ///< so that it fills

  void Reopen() override;

  NoticeFader() { kind = Hold; }

 protected:
  void Start() override;
  void Update() override;
  void OnDisable() override;
  float Alpha() const override;

 private:
  void Fill(float fraction);
  /// He stands still while he holds the button. Only a lock of its own is taken back.
  void LockPlayer(bool lock);
  /// Whether a ring was full by his hand before, in this profile.
  static bool KnowsHolding();
  void TellToHold();

  Delegate<void()> onFull_;
  bool isDriven_ = false;  ///< by SetProgress
  bool isNews_ = false;    ///< that he has to hold it
  bool wasFull_ = false;   ///< and refused: he need not be told to hold it
  bool isHeld_ = false;
  bool hasLocked_ = false;
  float progress_ = 0;  ///< 0 to 1

  TYPE(NoticeFader, PromptWidget)
};

}  // namespace halvorn
