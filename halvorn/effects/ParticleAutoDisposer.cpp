/*
 * Asks the particle system on its object in each update whether it still lives, and if not,
 * switches the object off or destroys it.
 */
#include "halvorn/effects/ParticleAutoDisposer.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ParticleAutoDisposer, FIELDS(deactivateInsteadOfDestroy), NEEDS(ParticleSystem))

void ParticleAutoDisposer::Update() {
  if (GetComponent<ParticleSystem>()->IsAlive()) return;
  if (deactivateInsteadOfDestroy)
    gameObject->SetActive(false);
  else
    Destroy(gameObject);
}

}  // namespace halvorn
