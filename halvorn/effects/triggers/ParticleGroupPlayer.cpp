#include "halvorn/effects/triggers/ParticleGroupPlayer.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ParticleGroupPlayer)

void ParticleGroupPlayer::Start() {
  systems_ = GetComponentsInChildren<ParticleSystem>();
  for (const Ref<ParticleSystem>& system : systems_) system->emission.enabled = false;
  StartCoroutine(ResumeRoutine());
}

Routine ParticleGroupPlayer::ResumeRoutine() {
  co_await NextFrame();
  for (ParticleSystem& system : Alive(systems_)) {
    system.emission.enabled = true;
    system.Simulate(0, false);  // from the start: what it gives off at once would be missing
  }
}

}  // namespace halvorn
