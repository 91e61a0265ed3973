/*
 * Switches a camera's effects by quality level, at the start and again whenever options are
 * applied. Console switches can hold two of them off at any level, while the film filter follows
 * its saved option alone.
 */
#include "halvorn/platform/CameraQualityApplier.h"

#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/lighting/film/MultiModeFilterEffect.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameOptions.h"
#include "halvorn/platform/saves/SaveManager.h"

namespace halvorn {

DESCRIBE(CameraQualityApplier, FIELDS(keepsVolumes), CALLS(Apply))

void CameraQualityApplier::Start() {
  // What is disabled by now stays off the list, so a higher level won't enable it through there.
  for (const Ref<ImageEffectBase>& effect : GetComponents<ImageEffectBase>())
    if (effect->enabled()) soft_.push_back(effect);
  GameOptions::OptionsApplied.AddListener(Bind<&CameraQualityApplier::Apply>(this),
                                          {.alwaysActive = true});
  Apply();
}

void CameraQualityApplier::Apply() {
  const int level = QualitySettings::GetQualityLevel();
  if (const auto light = GetComponent<VolumetricLightCamera>()) {
    light->SetEnabled(level > 0 && !CheatCommands::volumetricLightingOff);
    // Level 1 gets mode 2, higher levels mode 1; at 0 the mode stays as it was.
    if (level > 0) light->resolutionMode = level == 1 ? 2 : 1;
  }
  if (const auto effects = GetComponent<PostProcessLayer>())
    effects->SetEnabled((level > 1 || keepsVolumes) && !CheatCommands::postProcessingOff);
  for (ImageEffectBase& effect : Alive(soft_)) effect.SetEnabled(level > 0);
  if (const auto film = GetComponent<MultiModeFilterEffect>()) {
    const GameOptions& options = SaveManager::Options();
    const int chosen = options.Has("film") ? options.Get("film") : 0;  // 0 for none
    film->SetEnabled(chosen > 0);
    // Choices count from 1, variants from 0: 3 gives variant 2, and 9 is held at 6.
    film->variant = static_cast<FilterVariant>(Mathf::Clamp(chosen - 1, 0, 6));
  }
}

}  // namespace halvorn
