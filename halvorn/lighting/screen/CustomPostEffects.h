#pragma once

#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/Engine.h"

namespace halvorn {

// How the picture answers to what happens to the player. Profiles in player/states hold their
// values; player/states/all.prefab says which state switches on which.
//
// Most can be kept to the edges of the picture, from `clearMiddle` on (0 in the middle, 1 in the
// corners), or to where a mask is bright. All fade in and out by the weight of their volume.

/// When something comes by fits and starts.
struct EffectMode {
  enum : int {
    Waves,
    Steady,
    Random  ///< each time as strong, and for as many seconds, as chance says
  };
};
using EffectModeParameter = IntParameter;
using EffectVariantParameter = IntParameter;  ///< only 1 is told from the others

/// Something lies over the picture: dust on the eye.
class CustomPostEffect01 : public PostProcessEffectSettings {
 public:
  TextureParameter overlay;
  FloatParameter strength = 0.55f;

  TYPE(CustomPostEffect01, PostProcessEffectSettings)
};

/// An iris of ink closes around the middle.
class CustomPostEffect02 : public PostProcessEffectSettings {
 public:
  FloatParameter closing = 0.0021f;  ///< of the picture's height; from a radius of 0.4 on
  FloatParameter amount = 1.f;
  TextureParameter mask;

  TYPE(CustomPostEffect02, PostProcessEffectSettings)
};

/// Everything turns around the middle.
class CustomPostEffect03 : public PostProcessEffectSettings {
 public:
  FloatParameter pull = 0.0021f;                    ///< of the picture's height
  FloatParameter speed = FloatParameter::Whole(1);  ///< turns of a ring in a second
  FloatParameter rings = FloatParameter::Whole(1);
  TextureParameter mask;

  TYPE(CustomPostEffect03, PostProcessEffectSettings)
};

/// Flat tones, as if cut from paper.
class CustomPostEffect04 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;
  FloatParameter clearMiddle = 0.9f;
  FloatParameter light = 1.f, colour = 1.f;  ///< times what they are
  FloatParameter tones = 16.f;
  TextureParameter mask;

  TYPE(CustomPostEffect04, PostProcessEffectSettings)
};

/// The edges glow and close in with each heartbeat.
class CustomPostEffect05 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;       ///< 0 to 1
  FloatParameter closing = 0.0021f;  ///< 0 to 1; how far the edge comes in
  FloatParameter ember = 0.0021f;    ///< 0 to 1; how strongly it glows
  FloatParameter parting = 0.0021f;  ///< of the picture's size; how far colours part at the edge
  FloatParameter clearMiddle = 0.9f;
  FloatParameter beat = 1.f;  ///< 0 to 1; how much of it comes and goes
  TextureParameter mask;

  TYPE(CustomPostEffect05, PostProcessEffectSettings)
};

/// Colours part.
class CustomPostEffect06 : public PostProcessEffectSettings {
 public:
  FloatParameter across = 0.0021f, up = 0.0021f;  ///< of the picture's size
  TextureParameter mask;

  TYPE(CustomPostEffect06, PostProcessEffectSettings)
};

/// The picture trembles.
class CustomPostEffect07 : public PostProcessEffectSettings {
 public:
  FloatParameter across = 0.0021f, up = 0.0021f;  ///< of the picture's size
  TextureParameter mask;

  TYPE(CustomPostEffect07, PostProcessEffectSettings)
};

/// Pale doubles drift around everything.
class CustomPostEffect08 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;
  FloatParameter distance = 1.f;  ///< hundredths of the picture's height
  FloatParameter doubles = FloatParameter::Whole(2);
  FloatParameter clearMiddle = 0.9f;
  TextureParameter mask;

  TYPE(CustomPostEffect08, PostProcessEffectSettings)
};

/// Another balance of colours.
class CustomPostEffect09 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter red = 1.f, green = 1.f, blue = 1.f;  ///< times what they are
  FloatParameter saturation = 1.f, brightness = 1.f;
  FloatParameter clearMiddle = 0.9f;
  TextureParameter mask;

  TYPE(CustomPostEffect09, PostProcessEffectSettings)
};

/// The coil of a shell around the view.
class CustomPostEffect10 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;
  FloatParameter coils = FloatParameter::Whole(1);
  FloatParameter speed = FloatParameter::Whole(1);  ///< turns in ten seconds
  FloatParameter clearMiddle = 0.9f;
  TextureParameter mask;

  TYPE(CustomPostEffect10, PostProcessEffectSettings)
};

/// A pattern whose tiles breathe.
class CustomPostEffect11 : public PostProcessEffectSettings {
 public:
  TextureParameter pattern;  ///< none shows nothing
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;
  FloatParameter drift = FloatParameter::Whole(0.1f);  ///< tiles a second
  FloatParameter breath = 0.11f;                       ///< share of their size
  FloatParameter tiles = FloatParameter::Whole(16);    ///< from the bottom to the top
  FloatParameter clearMiddle = 0.9f;

  TYPE(CustomPostEffect11, PostProcessEffectSettings)
};

/// Stripes that run around the edge.
class CustomPostEffect12 : public PostProcessEffectSettings {
 public:
  BoolParameter edgesOnly = false;
  FloatParameter amount = 1.f;
  FloatParameter stripes = FloatParameter::Whole(1);  ///< tens of them
  FloatParameter speed = FloatParameter::Whole(1);    ///< stripes a second
  FloatParameter clearMiddle = 0.9f;
  TextureParameter mask;

  TYPE(CustomPostEffect12, PostProcessEffectSettings)
};

/// Printed: dots that are as large as the picture is dark.
class CustomPostEffect13 : public PostProcessEffectSettings {
 public:
  FloatParameter softness = 0.05f;                   ///< of a dot's rim
  FloatParameter dots = FloatParameter::Whole(250);  ///< from the bottom to the top
  FloatParameter smear = 0.0088f;                    ///< of the picture's size, between the colours
  FloatParameter roughness = 0.02f;                  ///< of the paper
  FloatParameter contrast = 1.3f;

  TYPE(CustomPostEffect13, PostProcessEffectSettings)
};

/// A mosaic, with a stone for each 16 x 16 pixels of a screen.
class CustomPostEffect14 : public PostProcessEffectSettings {
 public:
  FloatParameter amount = 1.f, joint = 1.f, relief = 1.f, unevenness = 1.f, shimmer = 1.f;
  BoolParameter customResolution = false;  ///< otherwise that of the window
  Vector2Parameter resolution = Vector2Parameter::Whole({640, 480});  ///< that of a window of 16:9
  TextureParameter mask;

  TYPE(CustomPostEffect14, PostProcessEffectSettings)
};

/// Bands of the picture slip aside.
class CustomPostEffect15 : public PostProcessEffectSettings {
 public:
  EffectVariantParameter upright = 0;               ///< 1: the bands stand
  EffectVariantParameter parting = 0;               ///< 1: colours part in them
  FloatParameter speed = FloatParameter::Whole(1);  ///< slips in a second
  EffectModeParameter mode = EffectMode::Waves;
  Vector2Parameter interval = Vector2(0.5f, 2.4f);  ///< least and most, for chance
  FloatParameter slip = 1.f;                        ///< hundredths of the picture's size
  FloatParameter bands = FloatParameter::Whole(1);  ///< tens of them
  FloatParameter share = 1.f;                       ///< tenths of them slip
  FloatParameter glow = 1.f;
  BoolParameter realTime = false;  ///< also in slow motion
  TextureParameter mask;

  float countdown = 0;  ///< seconds until chance changes it

  TYPE(CustomPostEffect15, PostProcessEffectSettings)
};

/// The light fails, as that of a weak lamp.
class CustomPostEffect16 : public PostProcessEffectSettings {
 public:
  EffectModeParameter mode = EffectMode::Waves;
  Vector2Parameter interval = Vector2(0.1f, 2);
  FloatParameter failing = 1.f;  ///< how much of the light
  FloatParameter speed = FloatParameter::Whole(1);
  FloatParameter paleness = 1.f, edge = 1.f;
  BoolParameter realTime = false;
  TextureParameter mask;

  float countdown = 0;

  TYPE(CustomPostEffect16, PostProcessEffectSettings)
};

/// Streaks run past from top to bottom.
class CustomPostEffect17 : public PostProcessEffectSettings {
 public:
  FloatParameter length = 1.f;                      ///< tenths of the picture's height
  FloatParameter speed = FloatParameter::Whole(1);  ///< heights in a second
  FloatParameter strength = 1.f;
  BoolParameter realTime = false;
  TextureParameter mask;

  TYPE(CustomPostEffect17, PostProcessEffectSettings)
};

/// Everything wavers, as seen through water.
class CustomPostEffect18 : public PostProcessEffectSettings {
 public:
  FloatParameter waves = FloatParameter::Whole(0.5f);  ///< tens of them
  FloatParameter strength = 1.f;
  FloatParameter speed = FloatParameter::Whole(1);
  FloatParameter depth = 1.f;  ///< how much of its light the water takes, most below
  FloatParameter glints = 1.f;
  BoolParameter realTime = false;
  TextureParameter mask;

  TYPE(CustomPostEffect18, PostProcessEffectSettings)
};

/// Only what is bright keeps its colour.
class CustomPostEffect19 : public PostProcessEffectSettings {
 public:
  FloatParameter amount = 1.f;
  FloatParameter threshold = 0.9f;  ///< 0 to 1
  FloatParameter softness = 0.1f;
  BoolParameter reversed = false;  ///< only what is dark
  TextureParameter mask;

  TYPE(CustomPostEffect19, PostProcessEffectSettings)
};

/// Everything shimmers behind grain, which looks alike wherever these numbers are.
class CustomPostEffect20 : public PostProcessEffectSettings {
 public:
  FloatParameter hashX = 127.1f, hashScale = 43758.5f, hashY = 311.7f;
  FloatParameter size = FloatParameter::Whole(1);  ///< of a grain, in pixels of a picture 720 high
  FloatParameter slip = 0.02f;     ///< of the picture's size; how far it carries the picture along
  FloatParameter strength = 0.5f;  ///< of the grain
  FloatParameter speed = FloatParameter::Whole(1);
  FloatParameter amount = 1.f, paleness = 1.f;
  FloatParameter offset = 0.f;  ///< anything: another one, another grain
  TextureParameter mask;

  TYPE(CustomPostEffect20, PostProcessEffectSettings)
};

/// Parts of earlier pictures flash up.
class CustomPostEffect21 : public PostProcessEffectSettings {
 public:
  FloatParameter refreshRate = 1.f;  ///< 0 to 1: how often they are others
  FloatParameter strength = 1.f;
  FloatParameter scale = FloatParameter::Whole(1);  ///< more and smaller parts
  FloatParameter holdThreshold = 0.88f;             ///< 0 to 1: longer parts
  TextureParameter mask;

  TYPE(CustomPostEffect21, PostProcessEffectSettings)
};

/// A ring of light runs outwards while the weight of its volume falls.
class CustomPostEffect22 : public PostProcessEffectSettings {
 public:
  FloatParameter width = 1.f;  ///< tenths of the picture's height
  FloatParameter strength = 1.f, bend = 1.f, warmth = 1.f;
  TextureParameter mask;

  TYPE(CustomPostEffect22, PostProcessEffectSettings)
};

}  // namespace halvorn
