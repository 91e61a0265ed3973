#pragma once

#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

/// A gadget: something to carry that changes what the player can do.
class StatModifierDefinition : public ContentDefinition {
 public:
  bool statFlag = false;  ///< it works by itself while it is carried

  TYPE(StatModifierDefinition, ContentDefinition)
};

}  // namespace halvorn
