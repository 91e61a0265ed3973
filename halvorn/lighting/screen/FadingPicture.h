#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class RenderTexture;
}

namespace halvorn {

/// The last picture, which fades over the next ones: what changes everywhere at once, such as the
/// colours of a place, is seen to change softly.
class FadingPicture : public Behaviour {
 public:
  static void Begin(float seconds);

 protected:
  void OnDestroy() override;

 private:
  Ref<RenderTexture> picture_;

  TYPE(FadingPicture, Behaviour)
};

}  // namespace halvorn
