#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class PostProcessVolume;
class RenderTexture;
}  // namespace engine

namespace halvorn {

class CustomPostEffect20;

/// Lets the grain of a volume shimmer: each picture has another one.
class NoiseOffsetRandomizer : public Behaviour {
 public:
  Ref<PostProcessVolume> noiseVolume;  ///< its own copy of the profile is changed

 protected:
  void Start() override;
  void Update() override;

 private:
  Ref<CustomPostEffect20> noiseEffect_;

  TYPE(NoiseOffsetRandomizer, Behaviour)
};

/// Keeps a picture that is drawn into as large as the screen, or as large as it says.
class ScreenSizedRenderTexture : public Behaviour {
 public:
  Ref<RenderTexture> targetTexture;
  Vector2Int fixedSize;  ///< pixels; that of the screen while it goes by it
  bool matchScreen = true;

  void Resize();

 protected:
  void Start() override { Resize(); }
  void Update() override;

 private:
  TYPE(ScreenSizedRenderTexture, Behaviour)
};

}  // namespace halvorn
