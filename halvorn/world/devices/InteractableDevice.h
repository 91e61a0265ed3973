#pragma once

#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Animation;
class Animator;
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class AimProbe;
class MapIconView;
class NavNode;
class PlayerCharacter;
class Room;

/// What a device looks like in one of its states.
struct DeviceLook {
  Ref<Material> frame;     ///< of its frames; none leaves them as they are
  Ref<Material> sign;      ///< of its signs
  Ref<Material> mapIcon;   ///< its picture and colour are those on the map
  Ref<GameObject> marker;  ///< only there in this state; its Animation plays back as it leaves
};

/// A door, or something else that opens for whoever stands before it, and closes again some time
/// after he has left. An alert locks it. A sealed one takes a key: its AimProbe calls ShowPrompt
/// and, for the button, Deny.
///
/// Its animator has the states Opening and Closing.
class InteractableDevice : public Behaviour {
 public:
  /// Where it leads.
  struct Type {
    enum Number : int { Passage = 0, Wall = 1, WayOut = 2 };  ///< a wall leads nowhere
  };
  int deviceType = Type::Passage;
  Ref<Collider> useVolume;                       ///< who stands in it uses the device
  std::vector<Ref<Collider>> blockingColliders;  ///< on while it is closed
  std::vector<Ref<Room>> rooms;                  ///< that it touches

  float useTime = 0.13f;  ///< seconds until one can pass
  float openTime = 10;    ///< seconds that it stays open behind him
  std::string openSoundEvent, closeSoundEvent;
  bool promptSuppressed = false;  ///< says nothing as long as it opens
  bool fixedState = false;        ///< never sealed, whoever asks
  bool neverSealed = false;       ///< not sealed by chance

  // What it looks like.
  DeviceLook normalLook, lockedLook, spentLook;
  std::vector<Ref<Renderer>> frames, signs;
  Ref<Renderer> highlightRenderer;       ///< shines the more the nearer the player is
  Ref<MapIconView> mapIcon;              ///< none shows nothing there
  Ref<GameObject> linkedObject;          ///< hidden while all its rooms sleep
  bool restoreLinkedOnActivate = false;  ///< it is back as soon as one of them wakes

  // Switched by others.
  Ref<Behaviour> linkedBehaviour;
  std::vector<Ref<Behaviour>> extraBehaviours;  ///< until it closes for the first time

  Ref<NavNode> navNode;  ///< where machines fly through; may be none

  bool IsUsable() const { return usable_; }  ///< closed, and ready
  bool IsSpent() const { return spent_; }    ///< sealed; takes a key
  bool IsLocked() const { return locked_; }
  Vector3 Threshold() const;   ///< the floor below its middle, of a way on or outside
  bool IsSeenThrough() const;  ///< he sees from afar what lies behind it, or just did
  float Progress() const { return progress_; }  ///< of its opening, 0 to 1

  void ShowLocked();
  void ShowSpent();
  void ShowNormal(bool keepLocked = false);
  void CloseNow();

  static std::string HowToUnseal();  ///< what he reads of a sealed one
  void ShowPrompt();
  void Deny();
  void UnlockWithKey();

  // Of rooms that fall asleep and wake.
  void HideLinkedObject();
  void RestoreHiddenObject();

  void EnableLinkedBehaviour();
  void DisableLinkedBehaviour();
  void DisableExtraBehaviours() const;

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void OnDestroy() override;

 private:
  bool IsPlayerInside() const;
  bool IsFaced();
  Vector3 WayOutOfLeaves() const;
  void ClearOfSleepers() const;
  void StopBlows() const;
  void BeginOpening();
  void FinishOpening();
  Routine HideWhatLiesBehind();
  void Show(const DeviceLook& look);
  void ShowMarker(const Ref<GameObject>& marker, bool isThere);
  void Block(bool closed) const;
  bool LookThrough(const PlayerCharacter& player);
  void UpdateHighlight();

  bool usable_ = false, spent_ = false, locked_ = false;
  bool opening_ = false;
  bool stoodOpen_ = false;    ///< before it was locked
  bool closesOnHim_ = false;  ///< it bars nothing until he is out
  float progress_ = 0;
  float closeTime_ = 0;      ///< game time; 0 while it needn't close
  float coolDownUntil_ = 0;  ///< game time
  float nearness_ = -1;      ///< of the player, as last shown
  float nextLook_ = 0;       ///< game time of the next look whether he sees through it
  float seenUntil_ = 0;      ///< game time
  bool linkedObjectHidden_ = false;
  std::vector<Ref<Animation>> leaving_;  ///< of markers
  Ref<Animator> animator_;
  Ref<AimProbe> probe_;

  TYPE(InteractableDevice, Behaviour)
};

}  // namespace halvorn
