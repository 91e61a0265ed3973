/*
 * Keeps one effect object under a muzzle and switches its particles, light and collider together.
 * Replace destroys the old copy before it makes the next, and without a copy switching does
 * nothing.
 */
#include "halvorn/combat/weapons/MuzzleGlow.h"

#include <utility>

#include "engine/graphics/Light.h"
#include "engine/physics/Collider.h"

namespace halvorn {

void MuzzleGlow::Replace(const Ref<GameObject>& prefab, const Ref<Transform>& muzzle) {
  Object::Destroy(std::exchange(object_, {}));
  object_ = muzzle ? Object::Instantiate(prefab, muzzle) : nullptr;
  particles_.clear();
  if (object_) particles_ = ParticleEmissionControl::ForAllOf(*object_);
  // The prefab's light or collider may be on by itself.
  TurnOff();
}

void MuzzleGlow::Switch(bool on, float emissionRate) {
  if (!object_) return;
  for (ParticleEmissionControl& particles : particles_)
    on ? particles.Resume(emissionRate) : particles.Silence();
  if (const auto light = object_->GetComponentInChildren<Light>()) light->SetEnabled(on);
  if (const auto zone = object_->GetComponentInChildren<Collider>()) zone->SetEnabled(on);
}

}  // namespace halvorn
