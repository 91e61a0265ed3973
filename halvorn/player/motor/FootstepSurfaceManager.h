#pragma once

#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioClip;
class AudioSource;
class Terrain;
class Texture;
}  // namespace engine

namespace halvorn {

class FirstPersonCameraRig;
class FirstPersonMotor;
class PlayerEventHub;

/// How steps sound on some ground.
struct FootstepSurface {
  float pitchMin = 1, pitchMax = 1;
  std::vector<Ref<AudioClip>> clips;
  bool useSoundEvent = false;          ///< posts an event instead of playing a clip,
  std::vector<std::string> eventGate;  ///< unless this is empty
  std::vector<Ref<Texture>> textures;  ///< of the ground; none marks the surface for all others
};

/// Lets the player's steps be heard, one for each bob of the camera rig.
class FootstepSurfaceManager : public Behaviour {
 public:
  std::vector<FootstepSurface> surfaces;

  void OnStep();
  virtual void PlayFootstep(const FootstepSurface& surface);

  /// The layer that covers most of the ground there; the first of equals.
  static int DominantTerrainLayer(Vector3 position, const Terrain& terrain);

  /// All of the scene, looked up again when it is marked dirty.
  static const std::vector<Ref<FootstepSurfaceManager>>& Instances();
  static bool IsLookupDirty() { return lookupDirty_; }
  static void SetLookupDirty(bool dirty) { lookupDirty_ = dirty; }

 protected:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void Start() override;

 private:
  void PlayClip(const FootstepSurface& surface);

  Ref<PlayerEventHub> hub_;
  Ref<FirstPersonCameraRig> cameraRig_;
  Ref<FirstPersonMotor> motor_;
  Ref<AudioSource> audioSource_;
  Ref<AudioClip> lastClip_;
  RandomStream random_;  ///< its own, so that sounds don't change the game

  static inline Static<std::vector<Ref<FootstepSurfaceManager>>> instances_;
  static inline Static<bool> lookupDirty_{true};

  TYPE(FootstepSurfaceManager, Behaviour)
};

}  // namespace halvorn
