#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Light;
}

namespace halvorn {

class StunnableBody;
class WorldItem;

/// On items of the kind Shuffler: every minute all items of the level change places. The first of
/// them counts for all.
class ItemShuffler : public Behaviour {
 public:
  float period = 60;  ///< seconds; less on a harder difficulty
  std::string shuffleSound;
  float warnTime = 1;            ///< seconds before that in which a light comes up
  float lightIntensity = 8;      ///< of that light
  Ref<Light> alarmLight;         ///< may be none
  Ref<GameObject> changePrefab;  ///< where something goes or comes

  bool IsRunning() const;  ///< nobody has stunned it
  float TimeLeft() const { return period - timer_; }
  void Shuffle();

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override { SetLight(0); }

 private:
  bool FollowsFirst();
  void ShowCountdown();
  void StopCountdown();
  void SetLight(float intensity);

  Ref<WorldItem> item_;
  Ref<StunnableBody> body_;
  float timer_ = 0;        ///< seconds since the last time
  int shownSeconds_ = -1;  ///< that are left; -1 for none
  bool isAlone_ = false;

  TYPE(ItemShuffler, Behaviour)
};

}  // namespace halvorn
