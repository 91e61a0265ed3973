/*
 * The first collider to enter spawns the effect and starts the sound; the flag is set in the same
 * step, so later ones do nothing.
 */
#include "halvorn/util/scenery/SpawnAndPlayOnce.h"

#include "engine/audio/AudioSource.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace halvorn {

DESCRIBE(SpawnAndPlayOnce, FIELDS(audioSource, effectPrefab), MUST_HAVE(audioSource))

void SpawnAndPlayOnce::OnTriggerEnter(Collider&) {
  if (std::exchange(hasPlayed_, true)) return;
  Instantiate(effectPrefab, transform->Position(), Quaternion::Identity);
  audioSource->Play();
}

}  // namespace halvorn
