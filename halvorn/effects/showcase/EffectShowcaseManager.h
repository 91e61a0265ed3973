#pragma once

#include <string>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

/// One effect on show: shots one after the other, or something that lasts while it is held.
struct ShowcaseEffect {
  std::string name;
  float interval = 0;              ///< seconds from shot to shot; 0 lasts
  Ref<GameObject> projectile;      ///< or what lasts, at each spawn point
  Ref<GameObject> muzzle, impact;  ///< may be none
  float ahead = 0;                 ///< metres before the spawn point that a shot begins
  bool emits = false;              ///< a particle of the spawn point's emitter with each shot
  int sound = -1;                  ///< its number in the EffectSoundBank, among those of its kind
};

/// Shows one effect after the other. Whoever aims says when it begins and ends; the arrow keys
/// choose.
class EffectShowcaseManager : public SingletonBehaviour<EffectShowcaseManager> {
 public:
  std::vector<ShowcaseEffect> effects;
  std::vector<Ref<Transform>> spawnPoints;        ///< taken in turn
  std::vector<Ref<ParticleSystem>> shotEmitters;  ///< one for each of them, or none at all

  void Play();
  void Stop();
  void Next();
  void Previous();
  /// What an effect does where its shot hits.
  void SpawnImpact(int effect, Vector3 point);

  int CurrentEffect() const { return current_; }
  bool IsPlaying() const { return played_ >= 0; }

 protected:
  void Update() override;
  void OnGUI() override;
  void OnDisable() override { Stop(); }

 private:
  void Choose(int effect);
  void FireEffect();
  void FireShot(const ShowcaseEffect& effect);

  int current_ = 0;
  int played_ = -1;  ///< the one that runs; -1 for none
  int timerId_ = -1;
  int spawnIndex_ = 0;

  TYPE(EffectShowcaseManager, SingletonBehaviour<EffectShowcaseManager>)
};

}  // namespace halvorn
