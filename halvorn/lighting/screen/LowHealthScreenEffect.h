#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class ColorGrading;
class PostProcessVolume;
}  // namespace engine

namespace halvorn {

class CustomPostEffect05;
class PlayerDamageHandler;

/// Near death the picture loses its colours and beats like a heart, which is heard too, for a while
/// after each hit.
class LowHealthScreenEffect : public SingletonBehaviour<LowHealthScreenEffect> {
 public:
  float lowHealthThreshold = 0.5f;  ///< hit points
  float gradeDuration = 1.5f;       ///< seconds that the colours take to go and to come back
  Ref<PlayerDamageHandler> watchedHealth;
  Ref<PostProcessVolume> gradingVolume;  ///< its own copy of the profile is changed

  // What is gone of the colours now. Whoever changes them too begins there and ends there.
  float Saturation() const { return saturation_; }  ///< -100 to 0
  float Exposure() const;                           ///< stops

 protected:
  void Awake() override;
  void Update() override;
  void LateUpdate() override;

 private:
  bool IsLow() const;
  void Grade(float saturation, float contrast);
  Routine GradeRoutine(float saturation, float contrast);

  Ref<ColorGrading> colorGradingSettings_;
  Ref<CustomPostEffect05> lowHealthEffect_;
  RoutineHandle grading_;
  float saturation_ = 0;
  bool wasLow_ = false;
  bool heartBeats_ = false;  ///< to be heard

  TYPE(LowHealthScreenEffect, SingletonBehaviour<LowHealthScreenEffect>)
};

}  // namespace halvorn
