/*
 * Makes a light and a renderer flare up on a call and fade together. The alpha of tint_ is the one
 * measure for both: a flash sets it to kFull, Update lowers it and passes it on, and below kGone
 * both are switched off. A held flash is started again in each Update, so it fades from full
 * strength once it is let go.
 */
#include "halvorn/lighting/lamps/LightFlashPulse.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(LightFlashPulse, FIELDS(fadeSpeed, holdFlash),
         CALLS(Flash, FlashRolled, FlashLightOnly, SetFadeSpeed, SetHoldFlash))

constexpr float kFull = 0.5f, kGone = 0.01f;

void LightFlashPulse::Awake() {
  holdFlash = false;
  flashLight_ = GetComponent<Light>();
  // The light's own strength is kept as that of a full flash, and the light itself starts at 0.
  if (flashLight_) baseIntensity_ = std::exchange(flashLight_->intensity, 0);
  flashRenderer_ = GetComponent<Renderer>();
  if (flashRenderer_) flashMaterial_ = flashRenderer_->material();
  if (flashMaterial_) tint_ = flashMaterial_->color();
  tint_.a = 0;
}

void LightFlashPulse::Start() {
  // Beside the hands it is drawn as they are.
  const auto hands = GameObject::Find("Hands");
  if (hands && hands->transform->Parent() == transform->Parent())
    gameObject->layer = Layer::FirstPerson;
}

void LightFlashPulse::ShowRenderer(bool shown) {
  if (flashRenderer_) flashRenderer_->SetEnabled(shown);
}

void LightFlashPulse::FlashLightOnly() {
  tint_.a = kFull;
  if (!flashLight_) return;
  flashLight_->SetEnabled(true);
  flashLight_->intensity = baseIntensity_;
}

void LightFlashPulse::Flash() {
  ShowRenderer(true);
  FlashLightOnly();
}

void LightFlashPulse::FlashRolled() {
  transform->Rotate(Vector3::Forward, static_cast<float>(Looks::Chance().Range(0, 360)));
  Flash();
}

void LightFlashPulse::Update() {
  if (holdFlash) {
    Flash();
  } else if (tint_.a > 0) {
    // At the default speed 4.5 is lost each second, so a flash of 0.5 takes about 0.11 s.
    tint_.a = std::max(tint_.a - Time::deltaTime * 60 * fadeSpeed, 0.f);
    if (flashLight_) flashLight_->intensity = tint_.a / kFull * baseIntensity_;
  }
  if (flashMaterial_) flashMaterial_->SetColor(tint_);
  if (tint_.a >= kGone) return;
  ShowRenderer(false);
  if (flashLight_) flashLight_->SetEnabled(false);
}

}  // namespace halvorn
