/*
 * Plays a footstep whenever the camera rig calls back through bobStepCallback. OnStep drops steps
 * in the air or in free flight and picks the surface; PlayFootstep then posts a sound event or
 * leaves it to PlayClip, which chooses a clip and alerts actors nearby. Awake has to find the rig
 * and the motor before the other methods use them.
 */
#include "halvorn/player/FootstepSurfaceManager.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/SoundEventManager.h"
#include "halvorn/player/FirstPersonCameraRig.h"
#include "halvorn/player/FirstPersonMotor.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/StunnableBody.h"

namespace halvorn {

RECORD(FootstepSurface, pitchMin, pitchMax, clips, useSoundEvent, eventGate, textures)
DESCRIBE(FootstepSurfaceManager, FIELDS(surfaces))

void FootstepSurfaceManager::Awake() {
  const Transform& root = *transform->Root();
  cameraRig_ = root.GetComponentInChildren<FirstPersonCameraRig>();
  motor_ = root.GetComponentInChildren<FirstPersonMotor>();
  audioSource_ = gameObject->AddComponent<AudioSource>();
}

void FootstepSurfaceManager::OnEnable() {
  if (cameraRig_) cameraRig_->bobStepCallback = Bind<&FootstepSurfaceManager::OnStep>(this);
}
void FootstepSurfaceManager::OnDisable() {
  if (cameraRig_) cameraRig_->bobStepCallback = nullptr;
}
// The callback is assigned, not added, so setting it again still gives one call per step.
void FootstepSurfaceManager::Start() { OnEnable(); }

void FootstepSurfaceManager::OnStep() {
  if (!motor_->Grounded()) return;
  if (motor_->freeFly) {
    if (GameSettings::Debug().logPlayer) Log::Info("No steps while flying", this);
    return;
  }
  // The first surface without textures is the standard one; if there is none, the step is silent.
  const auto standard = std::find_if(surfaces.begin(), surfaces.end(),
                                     [](const auto& surface) { return surface.textures.empty(); });
  if (standard != surfaces.end()) PlayFootstep(*standard);
}

void FootstepSurfaceManager::PlayFootstep(const FootstepSurface& surface) {
  if (!surface.useSoundEvent) return PlayClip(surface);
  // The gate is only tested for being empty, which silences the surface; its text is not what gets
  // posted.
  if (surface.eventGate.empty()) return;
  const auto player = PlayerCharacter::Instance();
  const bool run = !player || player->runMode;
  SoundEventManager::PostEvent(run ? "StepInRun" : "StepInBase", gameObject);
}

void FootstepSurfaceManager::PlayClip(const FootstepSurface& surface) {
  // Never the same one twice, as far as there is a choice.
  std::vector<Ref<AudioClip>> choice = surface.clips;
  // This works on a copy, so the surface keeps its clips. Of A and B, only B is left after A; a
  // lone A may repeat.
  if (const bool others = std::any_of(choice.begin(), choice.end(),
                                      [&](const auto& clip) { return clip != lastClip_; }))
    std::erase(choice, lastClip_);
  if (choice.empty()) return;
  const Ref<AudioClip> clip = choice[Random::Range(0, static_cast<int>(choice.size()))];
  if (!clip) return;

  // Slowed time lowers the pitch, too: 1.1 at a time scale of 0.5 plays at 0.55.
  audioSource_->pitch = Random::Range(surface.pitchMin, surface.pitchMax) * Time::timeScale;
  audioSource_->clip = clip;
  audioSource_->Play();
  lastClip_ = clip;
  if (const auto player = PlayerCharacter::Instance())
    StunnableBody::AlertActorsWithin(player->body, GameSettings::Instance()->footstepValue);
}

const std::vector<Ref<FootstepSurfaceManager>>& FootstepSurfaceManager::Instances() {
  // The flag is cleared before the search, so even an empty result is kept until it is set again.
  // A new search refills the same list, also for whoever still holds the reference.
  if (std::exchange(*lookupDirty_, false)) {
    *instances_ = FindObjectsOfType<FootstepSurfaceManager>();
    if (instances_->empty()) *instances_ = FindObjectsOfType<FootstepSurfaceManager>(true);
  }
  return *instances_;
}

}  // namespace halvorn
