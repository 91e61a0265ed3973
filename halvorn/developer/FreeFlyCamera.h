#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Camera;
}

namespace halvorn {

/// Flies around with the keys for walking, and switches what moves on a character by itself. With a
/// camera on its object one looks through that, and the player stays where he is. A SelectionToggle
/// beside it decides when.
///
///   FlyFreely      in the developer's console, and again to come back
class FreeFlyCamera : public Behaviour {
 public:
  Ref<GameObject> target;  ///< what flies
  float turnSpeed = 200;   ///< degrees a second
  float moveSpeed = 4;     ///< metres a second; five times as fast with Shift
  /// The mouse looks about, Q and E step aside, Space and C rise and sink.
  bool looksAround = false;

  /// From where the player looks.
  static void FlyFreely();

 protected:
  void OnDisable() override;
  void Update() override;
  void OnGUI() override;

 private:
  void SetSteering(bool steers);
  void LookAround();
  void LookFromPlayer();

  bool fromPlayer_ = false;  ///< it begins where the player looks
  bool steers_ = false, holdsPlayer_ = false;
  std::vector<Ref<Camera>> dark_;  ///< those that draw nothing meanwhile

  TYPE(FreeFlyCamera, Behaviour)
};

}  // namespace halvorn
