#pragma once

#include <string>

#include "engine/base/Color.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What a level paints in a colour of its own.
struct PaletteEntry {
  std::string nameFragment;  ///< of the object or the material
  Color colour;
};

}  // namespace halvorn
