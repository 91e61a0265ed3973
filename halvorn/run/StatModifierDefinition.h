#pragma once

#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

/// A gadget: something to carry that changes what the player can do.
class StatModifierDefinition : public ContentDefinition {
  TYPE(StatModifierDefinition, ContentDefinition)
};

}  // namespace halvorn
