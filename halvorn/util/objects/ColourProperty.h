#pragma once

#include <string>

#include "engine/base/Color.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A colour that is meant for one input of a shader.
struct ColourProperty {
  std::string propertyName;
  Color colour;
};

}  // namespace halvorn
