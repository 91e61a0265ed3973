#include "halvorn/platform/CameraQualityApplier.h"

#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/beams/VolumetricLightCamera.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameOptions.h"

namespace halvorn {

DESCRIBE(CameraQualityApplier, CALLS(Apply))

void CameraQualityApplier::Start() {
  GameOptions::OptionsApplied.AddListener(Bind<&CameraQualityApplier::Apply>(this),
                                          {.alwaysActive = true});
  Apply();
}

void CameraQualityApplier::Apply() {
  const int level = QualitySettings::GetQualityLevel();
  if (const auto light = GetComponent<VolumetricLightCamera>()) {
    light->SetEnabled(level > 0 && !CheatCommands::volumetricLightingOff);
    if (level > 0) light->resolutionMode = level == 1 ? 2 : 1;
  }
  if (const auto effects = GetComponent<PostProcessLayer>())
    effects->SetEnabled(level > 1 && !CheatCommands::postProcessingOff);
}

}  // namespace halvorn
