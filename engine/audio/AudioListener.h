#pragma once

#include "engine/audio/Mixer.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// The player's ears. Of several, the one enabled last hears; without any, the main camera.
class AudioListener : public Behaviour {
 protected:
  void OnEnable() override;

  TYPE(AudioListener, Behaviour)
};

/// Where the ears are in this frame.
struct Ears {
  Vector3 position;
  Vector3 right = Vector3::Right;
  Vector3 velocity;

  static const Ears& Now();
  static void Advance(float seconds);

  /// Shares a volume between the two sides for something heard from there. With `blend` 0 it comes
  /// from everywhere. Up to `near` metres it is heard on both sides.
  void Place(Vector3 from, float volume, float blend, float near, Hearing& hearing) const;
};

}  // namespace engine
