#pragma once

#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

/// A key that lies about: it opens one spent device.
class TimedTargetToggler : public AnimatedSwitchable {
 public:
  std::string GetPromptText() const override;
  void Use() override;

 private:
  TYPE(TimedTargetToggler, AnimatedSwitchable)
};

}  // namespace halvorn
