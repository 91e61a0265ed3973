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

// What follows only shows what is chosen, until the ApplyDisplayButton is pressed.

class QualityOption : public OptionBase {
 public:
  int level = 0;  ///< of QualitySettings

  void Decrease() override { Step(-1); }
  void Increase() override { Step(1); }
  void Reload() override;
  void Refresh() override;

 protected:
  void Start() override;

 private:
  void Step(int direction);

  TYPE(QualityOption, OptionBase)
};

class ResolutionOption : public OptionBase {
 public:
  Vector2Int size;  ///< pixels

  void Decrease() override { Step(-1); }
  void Increase() override { Step(1); }
  void Reload() override;
  void Refresh() override;

 protected:
  void Start() override;

 private:
  void Step(int direction);

  TYPE(ResolutionOption, OptionBase)
};

/// Makes the picture what the rows around it say.
class ApplyDisplayButton : public Behaviour {
 public:
  void Apply();

  TYPE(ApplyDisplayButton, Behaviour)
};

}  // namespace halvorn
