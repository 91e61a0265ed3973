#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// One colour for the renderers of that name.
struct ProjectileColourRule {
  std::string objectName;
  std::string propertyName;  ///< of the shader's input
  Color colour;
};

/// Start colours for the particle systems of that name.
struct ParticleColourRule {
  std::string objectName;
  Color min, max;
};

/// The colours that a weapon gives to its effects.
struct EffectColourScheme {
  bool tints = false;  ///< the first two colours are used
  Color colourA, colourB;
  std::vector<ProjectileColourRule> rendererRules;
  std::vector<ParticleColourRule> particleRules;
  Color lightColour;
  bool lightOff = false;
};

/// The same for its shots, which have a third colour.
struct ProjectileColourScheme : EffectColourScheme {
  Color colourC;
};

}  // namespace halvorn
