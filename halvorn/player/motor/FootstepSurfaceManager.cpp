/*
 * Turns each bob of the camera rig into a footstep that suits the ground under the player. The rig
 * calls OnStep through a callback that is set while this component is enabled; OnStep asks the
 * motor whether he stands and the hub for the ground's texture, then hands the surface it picks to
 * PlayFootstep. That posts a sound event or lets PlayClip play a random clip, which also alerts
 * actors nearby. The last clip is remembered across all surfaces, not for each.
 */
#include "halvorn/player/motor/FootstepSurfaceManager.h"

#include <algorithm>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/shapes/Terrain.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

RECORD(FootstepSurface, pitchMin, pitchMax, clips, useSoundEvent, eventGate, textures)
DESCRIBE(FootstepSurfaceManager, FIELDS(surfaces))

void FootstepSurfaceManager::Awake() {
  const Transform& root = *transform->Root();
  hub_ = root.GetComponentInChildren<PlayerEventHub>();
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
// Binds a second time after OnEnable. The callback is assigned, not added to a list, so a step
// still sounds once.
void FootstepSurfaceManager::Start() { OnEnable(); }

void FootstepSurfaceManager::OnStep() {
  if (!motor_->Grounded()) return;
  if (motor_->freeFly) {
    if (GameSettings::Debug().logPlayer) Log::Info("No steps while flying", this);
    return;
  }
  // The surface that knows the ground's texture, or else the first that is for all others.
  const Ref<Texture> ground = hub_ ? hub_->GroundTexture.Get() : nullptr;
  const auto surfaceWith = [&](auto&& fits) {
    return std::find_if(surfaces.begin(), surfaces.end(),
                        [&](const FootstepSurface& surface) { return fits(surface.textures); });
  };
  // A null ground, for want of a hub or of a texture, matches nothing here and falls through to
  // the first surface without textures. Where several fit, their order in `surfaces` decides;
  // where none does, the step is silent.
  auto surface = surfaceWith([&](const auto& textures) {
    return ground && std::find(textures.begin(), textures.end(), ground) != textures.end();
  });
  if (surface == surfaces.end())
    surface = surfaceWith([](const auto& textures) { return textures.empty(); });
  if (surface != surfaces.end()) PlayFootstep(*surface);
}

void FootstepSurfaceManager::PlayFootstep(const FootstepSurface& surface) {
  if (!surface.useSoundEvent) return PlayClip(surface);
  if (surface.eventGate.empty()) return;
  const auto player = PlayerCharacter::Instance();
  // Without a player instance he counts as running.
  const bool run = !player || player->runMode;
  SoundEventManager::PostEvent(run ? "Step_Stone" : "Step_Sand", gameObject);
}

void FootstepSurfaceManager::PlayClip(const FootstepSurface& surface) {
  // Never the same one twice, as far as there is a choice.
  std::vector<Ref<AudioClip>> choice = surface.clips;
  // Takes out every copy of the last clip: from A, B, C after B, the draw is between A and C. A
  // surface with a single clip is left with none, so the full list is restored below and that clip
  // repeats.
  std::erase(choice, lastClip_);
  if (choice.empty()) choice = surface.clips;
  if (choice.empty()) return;
  const Ref<AudioClip> clip = choice[random_.Range(0, static_cast<int>(choice.size()))];
  // An empty slot in the list makes a silent step: nobody is alerted, and the last clip stays as
  // it was.
  if (!clip) return;

  audioSource_->pitch =
      random_.Range(surface.pitchMin, surface.pitchMax) * TimeScaleUtility::SoundPace();
  audioSource_->clip = clip;
  audioSource_->Play();
  lastClip_ = clip;
  // Reached only when a clip was played; steps posted as sound events don't alert anyone from
  // here.
  if (const auto player = PlayerCharacter::Instance())
    StunnableBody::AlertActorsWithin(
        player->body, GameSettings::Instance()->footstepValue * player->NoiseFactor());
}

int FootstepSurfaceManager::DominantTerrainLayer(Vector3 position, const Terrain& terrain) {
  // With no layers at all the result is 0, as the end is then also the beginning.
  const std::vector<float> cover = terrain.CoverAt(position);
  return static_cast<int>(std::max_element(cover.begin(), cover.end()) - cover.begin());
}

const std::vector<Ref<FootstepSurfaceManager>>& FootstepSurfaceManager::Instances() {
  // The flag is cleared as it is read, so the search runs once for each time it is set. The
  // reference handed out stays the same, but the next search replaces what it holds.
  if (std::exchange(*lookupDirty_, false)) {
    *instances_ = FindObjectsOfType<FootstepSurfaceManager>();
    if (instances_->empty()) *instances_ = FindObjectsOfType<FootstepSurfaceManager>(true);
  }
  return *instances_;
}

}  // namespace halvorn
