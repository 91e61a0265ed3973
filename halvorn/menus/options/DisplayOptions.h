#pragma once

#include "engine/base/Vector.h"
#include "halvorn/menus/options/OptionBase.h"

namespace halvorn {

/// Which language the game speaks.
class LanguageOption : public OptionBase {
 public:
  void Decrease() override { Step(-1); }
  void Increase() override { Step(1); }
  void Refresh() override;

 protected:
  void Start() override;

 private:
  void Step(int direction);

  TYPE(LanguageOption, OptionBase)
};

/// One of several that the screen offers. It only shows what is chosen, until the
/// ApplyDisplayButton is pressed.
class DisplayChoice : public OptionBase {
 public:
  int index = 0;  ///< of the choices; -1 when it is none of them

  bool IsChanged() const { return index != inUse_; }

  void Decrease() override { Step(-1); }
  void Increase() override { Step(1); }

 protected:
  void Start() override;
  virtual int Count() const = 0;

  int inUse_ = 0;  ///< what it was when it was read

 private:
  void Step(int direction);

  TYPE(DisplayChoice, OptionBase)
};

/// A level of QualitySettings.
class QualityOption : public DisplayChoice {
 public:
  void Reload() override;
  void Refresh() override;

 protected:
  int Count() const override;

  TYPE(QualityOption, DisplayChoice)
};

class ResolutionOption : public DisplayChoice {
 public:
  Vector2Int Size() const;  ///< pixels

  void Reload() override;
  void Refresh() override;

 protected:
  int Count() const override;
  void Update() override;

 private:
  Vector2Int screen_;  ///< its size in the last frame, pixels

  TYPE(ResolutionOption, DisplayChoice)
};

/// Makes the picture what the rows around it say, and tells while it isn't.
class ApplyDisplayButton : public Behaviour {
 public:
  Ref<Label> waitingText;  ///< empty while there is nothing to apply

  void Apply();

 protected:
  void Update() override;

 private:
  bool IsWaiting() const;

  TYPE(ApplyDisplayButton, Behaviour)
};

}  // namespace halvorn
