/*
 * Dims the sun and shortens the view while an alert runs, and gives both back afterwards. Update
 * moves amount_ between 0 and 1; leaving 0 calls Begin, which remembers the sun's intensity, and
 * returning to 0 calls End, which restores it.
 */
#include "halvorn/world/AlarmLight.h"

#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/scene/Describe.h"
#include "halvorn/lighting/beams/PlaceAir.h"
#include "halvorn/run/level/LevelAlertManager.h"

namespace halvorn {

DESCRIBE(AlarmLight, FIELDS(sunlight, sight, fadeIn, fadeOut))

static Ref<Light> FindSun() {
  Ref<Light> sun;
  for (Light* light : Light::All())
    if (light->type == LightType::Directional && (!sun || light->intensity > sun->intensity))
      sun = light;
  return sun;
}

void AlarmLight::Update() {
  const auto alerts = LevelAlertManager::Instance();
  const bool isOn = alerts && alerts->HasAlertTime() && LevelAlertManager::AlarmVisualsEnabled();
  if (!isOn && amount_ == 0) return;
  // Only at 0 is the sun undimmed; reading its intensity any later would store a darkened value as
  // the usual one.
  if (amount_ == 0) Begin();
  const float seconds = std::max(isOn ? fadeIn : fadeOut, 0.01f);
  const float last = amount_;
  amount_ = Mathf::MoveTowards(amount_, isOn ? 1.f : 0.f, Time::deltaTime / seconds);
  if (amount_ == 0) return End();
  if (amount_ == last) return;
  const float shown = Mathf::SmoothStep(0, 1, amount_);
  // Halfway, SmoothStep gives 0.5, so the default sunlight of 0.48 leaves 0.74 of the stored
  // intensity.
  if (sun_) sun_->intensity = sunIntensity_ * Mathf::Lerp(1, sunlight, shown);
  PlaceAir::Set(*this, [nearer = Mathf::Lerp(1, sight, shown)](Environment& air) {
    air.hazeDistance *= nearer;
  });
}

void AlarmLight::Begin() {
  sun_ = FindSun();
  sunIntensity_ = sun_ ? sun_->intensity : 0;
}

void AlarmLight::End() {
  amount_ = 0;
  PlaceAir::Set(*this, {});
  if (sun_) sun_->intensity = sunIntensity_;
  sun_ = {};
}

}  // namespace halvorn
