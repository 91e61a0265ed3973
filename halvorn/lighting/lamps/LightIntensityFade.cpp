/*
 * Holds a fade that runs in Update from a share of the light's first intensity, and a dimmer that
 * moves the light by a coroutine on each switch.
 */
#include "halvorn/lighting/lamps/LightIntensityFade.h"

#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LightIntensityFade, FIELDS(fadeDuration, startDelay, targetIntensity, destroyWhenDone),
         NEEDS(Light))
DESCRIBE(LightDimmer, FIELDS(intensity, duration), NEEDS(Light))

void LightIntensityFade::Awake() {
  light_ = GetComponent<Light>();
  ownIntensity_ = light_->intensity;
}

void LightIntensityFade::OnEnable() { Restart(1); }

void LightIntensityFade::Restart(float share) {
  elapsed_ = 0;
  startIntensity_ = ownIntensity_ * share;
  delayLeft_ = startDelay;
  light_->intensity = startIntensity_;
  if (startDelay > 0) light_->SetEnabled(false);
}

void LightIntensityFade::Update() {
  if (delayLeft_ > 0) {
    delayLeft_ -= Time::deltaTime;
    // The fade itself starts in the next frame, at its full start intensity.
    if (delayLeft_ <= 0) light_->SetEnabled(true);
  } else if (elapsed_ < fadeDuration) {
    light_->intensity = Mathf::Lerp(startIntensity_, targetIntensity, elapsed_ / fadeDuration);
    elapsed_ += Time::deltaTime;
  } else {
    light_->intensity = targetIntensity;
    if (destroyWhenDone) Destroy(gameObject);
  }
}

void LightDimmer::OnDisable() {
  // The coroutine must outlast the disabling of this component, which works only while its object
  // is active.
  if (gameObject->activeInHierarchy()) StartCoroutine(Turn());
}

Routine LightDimmer::Turn() {
  const auto light = GetComponent<Light>();
  const bool isOn = enabled();
  const float wanted = isOn ? intensity : 0;
  // Each run serves one state of the switch and ends when that changes, so a new run can take over
  // from the present intensity.
  while (enabled() == isOn && light->intensity != wanted) {
    co_await NextFrame();
    light->intensity =
        Mathf::MoveTowards(light->intensity, wanted, intensity * Time::deltaTime / duration);
    light->SetEnabled(light->intensity > 0);
  }
}

}  // namespace halvorn
