#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"

namespace engine {

enum class AmbientMode { Skybox = 0, Trilight = 1, Flat = 3 };

/// A colour that the air takes on at some distance.
struct HazeColor {
  std::string color;   ///< a name of the palette, or "#RRGGBB"
  float distance = 0;  ///< metres
};

/// The light and air of a place, and how the camera's film takes them. Without one that is set the
/// defaults hold: paper cut-outs before a low sun.
class Environment : public Asset {
 public:
  // Light that comes from everywhere.
  AmbientMode ambientMode = AmbientMode::Trilight;
  Color ambientSkyColor{0.659f, 0.565f, 0.965f};      ///< from above; from everywhere when Flat
  Color ambientEquatorColor{0.502f, 0.376f, 0.855f};  ///< from the sides
  Color ambientGroundColor{0.816f, 0.251f, 0.353f};   ///< from below
  float ambientIntensity = 0.52f;
  float occlusion = 1.3f;     ///< how dark corners get: a power; 0 leaves them lit
  float occlusionRadius = 6;  ///< metres, far away; close up a fifth

  /// Metres of light and then of dark, across the sun's rays; 0 lets it shine everywhere. They lie
  /// over the whole level, so walls and roofs need to throw no shadow.
  float sunBands = 7;
  float sunBandShade = 1;  ///< how dark it is between the lit ones, 0 to 1

  /// Walls are cut from sheets of paper, each lighter at its edge: how many lie in 1 m of height
  /// and in some 7 m of width, how high their waves are, in sheets, and how many come in 45 m.
  /// Below 0 those are arches instead, which point upwards, or with a height below 0 downwards.
  Vector4 paper{0.3f, 0, 0.3f, 1};

  // Haze, which layers the distance.
  std::vector<HazeColor> haze = {{"haze0", 0},
                                 {"haze1", 25},
                                 {"haze2", 55},
                                 {"haze3", 105},
                                 {"haze4", 190}};  ///< up to 5, by distance, from 0 on
  float hazeDistance = 108;   ///< metres after which about two thirds are haze; 0 for clear air
  float hazeGround = 0.004f;  ///< more of it low down, per metre
  float hazeGlow = 0.6f;      ///< how much of glowing things the haze leaves, 0 to 1

  // The sun's rays in the air.
  std::string beamColor = "haze3";
  float beams = 0.0015f;  ///< light that they add in a metre; 0 for none

  // The film.
  float bloom = 1;  ///< strength of the glow around bright things; 0 for none
  float bloomThreshold = 0.9f;
  float exposure = 0;                      ///< stops
  Color liftColor{0.18f, 0.055f, 0.471f};  ///< what black becomes
  float lift = 0.25f;
  float saturation = 1.05f;
  float contrast = 0.45f;  ///< 0 to 1
  // Curves: where the dark and the bright half of all colours lean. Grey leaves them; black and
  // white always stay, so that what glows keeps its meaning.
  Color darkTone{0.5f, 0.5f, 0.5f}, brightTone{0.5f, 0.5f, 0.5f};
  float vignette = 0.12f;  ///< how much darker corners are
  bool antialiasing = true;

  /// The one in use.
  static const Environment& Active();
  static Ref<Environment> Get();  ///< none when the defaults are in use
  static void Use(Ref<Environment> environment);

 protected:
  void OnLoaded() override;

  TYPE(Environment, Asset)
};

/// Puts an environment to use while it is enabled.
class SceneEnvironment : public Behaviour {
 public:
  Ref<Environment> environment;

 protected:
  void OnEnable() override { Environment::Use(environment); }
  void OnDisable() override;
  void OnFieldsChanged() override;

  TYPE(SceneEnvironment, Behaviour)
};

}  // namespace engine
