/*
 * Keeps which Environment the pictures are made with. SceneEnvironment puts its own to use when it
 * is enabled or its fields change, and withdraws it when disabled. Active gives the one in use, or
 * else a standard one made on first demand, so callers never have to check for none.
 */
#include "engine/graphics/picture/Environment.h"

#include "engine/base/Static.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

ENUM(AmbientMode, Skybox, Trilight, Flat)
RECORD(HazeColor, color, distance)
DESCRIBE(Environment, FIELDS(ambientMode, ambientSkyColor, ambientEquatorColor, ambientGroundColor,
                             ambientIntensity, occlusion, occlusionRadius, sunBands, sunBandShade,
                             paper, haze, hazeDistance, hazeGround, hazeGlow, beamColor, beams,
                             bloom, bloomThreshold, exposure, liftColor, lift, saturation, contrast,
                             darkTone, brightTone, vignette, antialiasing))
DESCRIBE(SceneEnvironment, FIELDS(environment), MUST_HAVE(environment))

AT_START(Resources::Keep<Environment>("shared", "environment"));
static Static<Ref<Environment>> inUse;

/// Colours are looked up in each frame: the log would name whoever acts just then.
void Environment::OnLoaded() {
  std::vector<std::string*> names = {&beamColor};
  for (HazeColor& stop : haze) names.push_back(&stop.color);
  for (std::string* name : names) {
    if (Palette::Has(*name)) continue;
    Palette::Find(*name, this);  // tells of it
    *name = "#FFFFFF";
  }
}

Ref<Environment> Environment::Get() { return *inUse; }
void Environment::Use(Ref<Environment> environment) { inUse = environment; }

const Environment& Environment::Active() {
  static Static<Ref<Environment>> standard;
  if (const Environment* environment = inUse->Get()) return *environment;
  if (!*standard) standard = Ref<Environment>(new Environment);
  return **standard;
}

void SceneEnvironment::OnDisable() {
  // Another one may have been put to use since; that must stay.
  if (Environment::Get() == environment) Environment::Use({});
}

void SceneEnvironment::OnFieldsChanged() {
  // Prefabs and disabled components can be edited too, but must not change the light of the scene.
  if (isActiveAndEnabled() && !gameObject->IsPrefab()) Environment::Use(environment);
}

}  // namespace engine
