#pragma once

#include <utility>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Decides alone whether the player's input is paused and how fast time passes. Whoever shows a
/// menu asks for a pause and takes that back; time itself stops only while a scene loads.
class PauseController : public SingletonBehaviour<PauseController> {
 public:
  void AddPauser(Ref<Behaviour> pauser);
  void RemovePauser(Ref<Behaviour> pauser);
  void ClearPausers();
  /// The speed of time while nobody pauses or slows it.
  void SetNormalTimeScale(float scale);
  /// Time goes as slowly as whoever wants it slowest; 0 stops it, 1 takes a wish back.
  void SlowTime(Ref<Behaviour> wanting, float scale);
  /// Brings pause and time scale in line with what is asked for.
  void Apply();

  static void PausePlayer();
  static bool IsPlayerPaused();

 protected:
  void Awake() override;
  void Update() override;
  /// Nobody is shot at while he reads his mail.
  void OnApplicationFocus(bool focused) override;

 private:
  void ForgetTheDead();

  std::vector<Ref<Behaviour>> pausers_;
  std::vector<std::pair<Ref<Behaviour>, float>> slowers_;
  float normalTimeScale_ = 1;

  TYPE(PauseController, SingletonBehaviour<PauseController>)
};

}  // namespace halvorn
