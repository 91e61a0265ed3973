#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The two doors of the base.
class AnimatorBoolSwitch : public SingletonBehaviour<AnimatorBoolSwitch> {
 public:
  void OpenEntry();
  void OpenExit();
  void OpenBoth();
  void CloseEntry();
  void CloseExit();
  void CloseBoth();

 private:
  TYPE(AnimatorBoolSwitch, SingletonBehaviour<AnimatorBoolSwitch>)
};

}  // namespace halvorn
