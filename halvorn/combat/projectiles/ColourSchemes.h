#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
class ParticleSystem;
class Renderer;
}  // namespace engine

namespace halvorn {

/// One colour for the renderers of that name.
struct ProjectileColourRule {
  std::string objectName;
  PropertyId propertyName;  ///< of the shader's input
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

/// What of a shot or an effect can be dyed; all may be none.
struct TintedParts {
  std::vector<Ref<Renderer>> primaryRenderers;    ///< in the first two colours
  std::vector<Ref<Renderer>> secondaryRenderers;  ///< in the third
  std::vector<Ref<Renderer>> namedRenderers;      ///< by the rules for their names, as the next
  std::vector<Ref<ParticleSystem>> namedParticles;
  Ref<Light> light;

  void Apply(const EffectColourScheme& scheme) const;
  void Apply(const ProjectileColourScheme& scheme) const;
};

/// On effects that a weapon gives its own colours.
class EffectTint : public Behaviour {
 public:
  TintedParts parts;

  /// A copy of a prefab that is switched off for good: to be dyed, and then used as a prefab.
  static Ref<GameObject> CreateDormantCopy(Ref<GameObject> prefab);

  TYPE(EffectTint, Behaviour)
};

}  // namespace halvorn
