#pragma once

#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

/// A weapon, as its designer sees it.
class WeaponItem : public ContentDefinition {
  TYPE(WeaponItem, ContentDefinition)
};

}  // namespace halvorn
