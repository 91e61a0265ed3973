/*
 * Stops and restarts emission by overwriting the rate and burst counts of particle systems, of
 * which each control took a copy when it was made. Both behaviours make their controls in Awake,
 * so what the systems are set to by then is what Resume brings back. The detacher silences them
 * once and for all, the timer anew after each spawn.
 */
#include "halvorn/effects/ParticleEmissionControl.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ParticleTrailDetacher, FIELDS(lifetime), CALLS(Detach))
DESCRIBE(EmissionMuteTimer, FIELDS(delay))

ParticleEmissionControl::ParticleEmissionControl(Ref<ParticleSystem> system)
    : system_(system), recordedRate_(system->emission.rateOverTime) {
  for (const Burst& burst : system->emission.bursts)
    scheduledCounts_.push_back({burst.minCount, burst.maxCount});
}

std::vector<ParticleEmissionControl> ParticleEmissionControl::ForAllOf(GameObject& object) {
  const auto systems = object.GetComponentsInChildren<ParticleSystem>();
  return {systems.begin(), systems.end()};
}

void ParticleEmissionControl::Silence() {
  if (!system_) return;
  if (recordedRate_ != 0) system_->emission.rateOverTime = 0;
  for (Burst& burst : system_->emission.bursts) burst.minCount = burst.maxCount = 0;
}

void ParticleEmissionControl::Resume(float rate) {
  if (!system_) return;
  // A system recorded with a rate of 0 keeps it, even if a rate is passed in.
  if (recordedRate_ != 0) system_->emission.rateOverTime = rate > 0 ? rate : recordedRate_;
  auto& bursts = system_->emission.bursts;
  // The bursts may have changed in number since the copy was made, so the shorter list sets the
  // end.
  for (std::size_t i = 0; i < std::min(bursts.size(), scheduledCounts_.size()); ++i) {
    bursts[i].minCount = static_cast<std::int16_t>(scheduledCounts_[i].minCount);
    bursts[i].maxCount = static_cast<std::int16_t>(scheduledCounts_[i].maxCount);
  }
}

void ParticleTrailDetacher::Awake() { controls_ = ParticleEmissionControl::ForAllOf(*gameObject); }

void ParticleTrailDetacher::Detach() {
  // Only the first call counts.
  if (std::exchange(detached_, true)) return;
  // Leaves its parent first, so that the parent's end does not take it along.
  transform->SetParent({});
  for (ParticleEmissionControl& control : controls_) control.Silence();
  Destroy(gameObject, lifetime);
}

void EmissionMuteTimer::Awake() { controls_ = ParticleEmissionControl::ForAllOf(*gameObject); }

void EmissionMuteTimer::OnSpawned() {
  elapsed_ = 0;
  for (ParticleEmissionControl& control : controls_) control.Resume();
  SetEnabled(true);
}

void EmissionMuteTimer::Update() {
  elapsed_ += Time::deltaTime;
  // Even with a delay of 0, some game time has to pass first.
  if (elapsed_ <= delay) return;
  for (ParticleEmissionControl& control : controls_) control.Silence();
  // Its pool may let it out again.
  GetComponentInParent<PooledObject>() ? SetEnabled(false) : Destroy(this);
}

}  // namespace halvorn
