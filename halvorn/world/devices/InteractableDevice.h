#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class NavNode;
class Room;

/// What a device looks like in one of its states.
struct DeviceLook {
  Ref<Material> frame;     ///< of its frames
  Ref<Material> sign;      ///< of its signs
  Ref<Material> mapIcon;   ///< its picture and colour are those on the map
  Ref<GameObject> marker;  ///< only there in this state
};

/// A door or device that the player works by standing before it. It opens, and closes again some
/// time after he has left. An alert locks it; a sealed one takes a key.
class InteractableDevice : public Behaviour {
 public:
  int deviceType = 0;       ///< 0 leads from room to room, 2 closes by itself, 1 is never restored
  Ref<Collider> useVolume;  ///< who stands in it uses the device
  std::vector<Ref<Collider>> blockingColliders;  ///< on while it is closed
  std::vector<Ref<Room>> rooms;                  ///< that it touches

  // What it looks like.
  DeviceLook normalLook, lockedLook, spentLook;
  std::vector<Ref<Renderer>> frames, signs;
  Ref<Renderer> highlightRenderer;  ///< shines when the player comes near
  Ref<GameObject> mapIcon;
  Ref<GameObject> linkedObject;          ///< hidden while all its rooms sleep
  bool restoreLinkedOnActivate = false;  ///< it is back as soon as one of them wakes

  // How it is worked.
  bool promptSuppressed = false;
  float holdRate = 0.525f;       ///< of its progress, per second; standing there is 15 times faster
  float decayRate = 0.245f;      ///< the same, lost
  float inputLockDelay = 0.55f;  ///< seconds until it can be used again after an interruption
  bool fixedState = false;       ///< never sealed, whoever asks
  bool neverSealed = false;      ///< not sealed by chance

  std::string openSoundEvent, closeSoundEvent;
  std::string deniedKey;  ///< if there is one, it tells who has no key

  // Switched by others.
  Ref<Behaviour> linkedBehaviour;
  std::vector<Ref<Behaviour>> extraBehaviours;

  Ref<NavNode> navNode;  ///< where machines fly through; may be none

  bool IsUsable() const { return usable_; }  ///< closed, and ready
  bool IsSpent() const { return spent_; }    ///< sealed; takes a key
  bool IsLocked() const { return locked_; }
  float Progress() const { return progress_; }  ///< of its use, 0 to 1

  void ShowLocked();
  void ShowSpent();
  void ShowNormal(bool keepLocked = false);
  /// The player was hurt while he used it.
  void InterruptUse();
  void CloseNow();

  // Of rooms that fall asleep and wake.
  void HideLinkedObject();
  void RestoreHiddenObject();

  void EnableLinkedBehaviour();
  void DisableLinkedBehaviour();
  void DisableExtraBehaviours();

 private:
  bool usable_ = false, spent_ = false, locked_ = false;
  float progress_ = 0;

  TYPE(InteractableDevice, Behaviour)
};

}  // namespace halvorn
