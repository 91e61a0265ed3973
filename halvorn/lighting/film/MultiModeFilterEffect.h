#pragma once

#include "halvorn/lighting/film/ImageEffectBase.h"

namespace halvorn {

/// The names come from how each works; the comments say what one sees.
enum class FilterVariant {
  PresetA,       ///< print: two inks on warm paper
  Tunable,       ///< paper: few flat tones
  Anisotropic,   ///< brush: strokes along the shapes
  PresetB,       ///< silver: black and white, but for what has a meaning
  TwoParameter,  ///< dots: like a newspaper
  Basic,         ///< soft: a thin veil of light
  TwoPass        ///< pencil: lines on paper
};

/// Seven films to see the game on.
class MultiModeFilterEffect : public ImageEffectBase, public OnFinishedPicture {
 public:
  FilterVariant variant = FilterVariant::Tunable;
  bool twoParameterAlternate = false;  ///< lines instead of dots
  float twoParameterA = 0.2f;          ///< 0 to 1: how much of the paper shows
  float twoParameterB = 18;            ///< dots across a tenth of the height
  float tunableA = 0.05f;              ///< 0 to 1: how soft the steps between tones are
  float tunableB = 0.2f;               ///< 0 to 1: how much of the picture stays
  float tunableC = 4;                  ///< tones
  bool twoPassSharp = false;           ///< a pen instead of a pencil

 protected:
  void Render(Ref<RenderTexture> source, Ref<RenderTexture> target, Material& material) override;

  TYPE(MultiModeFilterEffect, ImageEffectBase)
};

}  // namespace halvorn
