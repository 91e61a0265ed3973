#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Camera;
class PostProcessProfile;
class PostProcessVolume;
}  // namespace engine

namespace halvorn {

/// Sits on the camera through which the game is seen. Below it hangs the volume with the look of
/// the picture, which menus change for a while.
class MainCameraHolder : public SingletonBehaviour<MainCameraHolder> {
 public:
  Ref<PostProcessProfile> firstProfile, secondProfile;

  /// Stays until another one wakes or is set.
  static inline Static<Ref<Camera>> MainCamera;

  void ApplyFirst();
  void ApplySecond();

 protected:
  void Awake() override;

 private:
  Ref<PostProcessVolume> volume_;

  TYPE(MainCameraHolder, SingletonBehaviour<MainCameraHolder>)
};

}  // namespace halvorn
