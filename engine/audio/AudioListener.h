#pragma once

#include "engine/audio/Mixer.h"
#include "engine/base/Static.h"
#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Layers.h"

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
  Vector3 right = Vector3::Right, forward = Vector3::Forward;
  Vector3 velocity;

  static const Ears& Now();
  static void Advance(float seconds);
  /// Whether something stands fast between them and a place. The game says which layers do. No
  /// `thing` hides its own sounds, nor does what it is a part of: a door's come through its leaves.
  static bool IsHidden(Vector3 place, const Transform* thing);
  static inline Static<LayerMask> walls{0};

  /// Shares a volume between the two sides for something heard from there. With `blend` 0 it comes
  /// from everywhere. Up to `near` metres it is heard on both sides.
  /// The further away, behind him or `hidden` by a wall (0 to 1), the duller it is.
  void Place(Vector3 from, float volume, float blend, float near, float hidden,
             Hearing& hearing) const;
};

}  // namespace engine
