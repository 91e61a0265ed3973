/*
 * Writes a weapon's colour scheme into the renderers, particle systems and light listed in
 * TintedParts. Both Apply overloads go through DyeAll and differ in how a rule's name is matched;
 * the one for shots also dyes the secondary renderers. CreateDormantCopy supplies an object that
 * can be dyed without touching the prefab it came from.
 */
#include "halvorn/combat/projectiles/ColourSchemes.h"

#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/start/GameBootstrap.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

RECORD(ProjectileColourRule, objectName, propertyName, colour)
RECORD(ParticleColourRule, objectName, min, max)
RECORD(EffectColourScheme, tints, colourA, colourB, rendererRules, particleRules, lightColour,
       lightOff)
RECORD(ProjectileColourScheme, tints, colourA, colourB, colourC, rendererRules, particleRules,
       lightColour, lightOff)
RECORD(TintedParts, primaryRenderers, secondaryRenderers, namedRenderers, namedParticles, light)
DESCRIBE(EffectTint, FIELDS(parts))

static void Dye(const std::vector<Ref<Renderer>>& renderers, PropertyId property, Color colour) {
  for (Renderer& renderer : Alive(renderers))
    SceneObjectUtility::SetMaterialColor(&renderer, property, colour);
}

/// `isMeant` says whether a rule's name means that of an object.
static void DyeAll(const TintedParts& parts, const EffectColourScheme& scheme,
                   bool (*isMeant)(const std::string& name, const std::string& rule)) {
  if (scheme.tints) {
    const ImpactSettings& properties = GameSettings::Impacts();
    // The first colour is written last, so it wins if both settings name the same property.
    Dye(parts.primaryRenderers, properties.secondColorProperty, scheme.colourB);
    Dye(parts.primaryRenderers, properties.firstColorProperty, scheme.colourA);
  }
  // Rules apply in their order, after the general colours: when two set the same property of a
  // renderer, the later one stays.
  for (const ProjectileColourRule& rule : scheme.rendererRules)
    for (Renderer& renderer : Alive(parts.namedRenderers))
      if (isMeant(renderer.Name(), rule.objectName))
        SceneObjectUtility::SetMaterialColor(&renderer, rule.propertyName, rule.colour);
  for (const ParticleColourRule& rule : scheme.particleRules)
    for (ParticleSystem& particles : Alive(parts.namedParticles))
      if (isMeant(particles.Name(), rule.objectName))
        particles.main.startColor = {rule.min, rule.max};
  // The light doesn't depend on `tints`: a scheme without tints still sets its colour and switches
  // it on or off.
  if (!parts.light) return;
  parts.light->color = scheme.lightColour;
  parts.light->gameObject->SetActive(!scheme.lightOff);
}

void TintedParts::Apply(const EffectColourScheme& scheme) const {
  DyeAll(*this, scheme, [](const std::string& name, const std::string& rule) {
    // Part of the name is enough here: a rule for "Spark" also means "SparkLeft". For shots,
    // below, the names must be equal.
    return name.find(rule) != name.npos;
  });
}

void TintedParts::Apply(const ProjectileColourScheme& scheme) const {
  DyeAll(*this, scheme,
         [](const std::string& name, const std::string& rule) { return name == rule; });
  if (scheme.tints)
    Dye(secondaryRenderers, GameSettings::Impacts().thirdColorProperty, scheme.colourC);
}

Ref<GameObject> EffectTint::CreateDormantCopy(Ref<GameObject> prefab) {
  const auto bootstrap = GameBootstrap::Instance();
  const bool wasActive = prefab->activeSelf();
  // Switched off before copying, so the copy is inactive from the start. The prefab then gets its
  // former state back, whichever that was.
  prefab->SetActive(false);
  const auto copy = Instantiate(prefab, bootstrap ? bootstrap->runtimeRoot : nullptr);
  prefab->SetActive(wasActive);
  copy->SetName(prefab->Name());  // by which rules mean it
  return copy;
}

}  // namespace halvorn
