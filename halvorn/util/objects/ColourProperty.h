#pragma once

#include "engine/base/Color.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A colour that is meant for one input of a shader.
struct ColourProperty {
  PropertyId propertyName;
  Color colour;
};

}  // namespace halvorn
