/*
 * Gives a grain effect a new random offset at each Update, and keeps a render texture at the size
 * of the screen or at a fixed one.
 */
#include "halvorn/lighting/screen/ScreenResources.h"

#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/screen/CustomPostEffects.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(NoiseOffsetRandomizer, FIELDS(noiseVolume), MUST_HAVE(noiseVolume))
DESCRIBE(ScreenSizedRenderTexture, FIELDS(targetTexture, fixedSize, matchScreen),
         MUST_HAVE(targetTexture))

void NoiseOffsetRandomizer::Start() {
  if (!noiseVolume) return;
  noiseEffect_ = noiseVolume->profile()->GetSetting<CustomPostEffect20>();
  // Without the effect in the profile the pointer stays null, and Update does nothing.
  if (noiseEffect_)
    noiseEffect_->active = true;
  else
    Log::Info(Text("No grain to move in ", noiseVolume->profile()->Name()));
}

void NoiseOffsetRandomizer::Update() {
  if (noiseVolume && noiseEffect_) noiseEffect_->offset.Override(Looks::Chance().Range(-2.f, 2.f));
}

void ScreenSizedRenderTexture::Resize() {
  if (!targetTexture) return;
  if (matchScreen) fixedSize = {Screen::width(), Screen::height()};
  targetTexture->SetSize(fixedSize.x, fixedSize.y);
}

void ScreenSizedRenderTexture::Update() {
  // While matchScreen is on, fixedSize holds the size last applied, so the texture is resized only
  // when the screen has changed.
  if (matchScreen && fixedSize != Vector2Int(Screen::width(), Screen::height())) Resize();
}

}  // namespace halvorn
