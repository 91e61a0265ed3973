#pragma once

#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/core/events/GameEventChannel.h"
#include "halvorn/player/FightMusic.h"
#include "halvorn/player/Flight.h"
#include "halvorn/player/LastStand.h"
#include "halvorn/player/items/Loadout.h"

namespace engine {
class Camera;
class Rigidbody;
struct ControllerColliderHit;
}  // namespace engine

namespace halvorn {

class AnimationSoundRelay;
class ContentCatalog;
class ContentDefinition;
class CrosshairOverlay;
class FirstPersonCameraRig;
class FirstPersonInputHandler;
class FirstPersonMotor;
class InteractableDevice;
class JumpAbility;
class PlayerAbilityHub;
class PlayerDamageHandler;
class PlayerModifierAsset;
class Room;
class RoomArea;
class StatModifierDefinition;
class StunnableBody;
class VolumetricLightCamera;
class WeaponController;
enum class WeaponSlotKind : int;

/// The player as the rest of the game knows it: one at a time, in front of the rig that moves it.
///
/// He is in run mode, inside a level, or in base mode between two; and he can be taken out of play,
/// where he floats about and touches nothing. After each level he is made anew.
class PlayerCharacter : public SingletonBehaviour<PlayerCharacter>, public FlightSettings {
 public:
  // His life, for whoever follows it. They belong to no player in particular.
  static inline GameEventChannel<> StationEntered;   ///< he sat down in the dock
  static inline GameEventChannel<> LevelStarted;     ///< time and danger begin
  static inline GameEventChannel<> ReturnedToPlay;   ///< he is back in play
  static inline GameEventChannel<> LevelEnded;       ///< won or lost
  static inline GameEventChannel<> ReturnedToBase;   ///< he was taken out of the level
  static inline GameEventChannel<> FlowStepReached;  ///< the lift has brought him to a level
  static inline GameEventChannel<> PlayerCreated;
  /// The next player to start shows how the level ended.
  static inline Static<bool> pendingOutcome;

  // ---- What he is like -------------------------------------------------------------------------

  bool runMode = true;                ///< in a level, or at the base between runs
  double jumpGraceTime = 0.5;         ///< seconds after an edge in which a jump still starts
  int bonusJumps = 1;                 ///< in the air; set by the movement modifier
  bool hoverReplacesJump = false;     ///< set by the movement modifier, as is the next one
  bool keepDefaultJumpLimit = false;  ///< no jumps in the air

  // What belongs to him in the prefab; all may be none.
  std::string hurtSoundEvent;
  Ref<GameObject> noiseMarkerPrefab;  ///< where an alarm is heard; has a NoiseRingPulse
  Ref<GameObject> presenceObject;     ///< what he has with him between runs only
  Ref<GameObject> jetEffectRoot;      ///< faces where he flies
  Ref<Transform> viewModelHolder;     ///< nearer to the eye the wider it sees
  Ref<Camera> mainCamera, overlayCamera;
  float teleportFlashTime = 0.1f, teleportRecoverTime = 1.5f;  ///< seconds
  float lastStandFeedbackScale = 1.25f;  ///< times his look sensitivity, in his last stand

  // The light in the air: how much of it he sees, and how bright it is all around.
  Ref<VolumetricLightCamera> modeSettingsTarget;        ///< none leaves it as it is
  float runModeValueA = 0.05f, baseModeValueA = 0.05f;  ///< scattering in a level, at the base
  float runModeValueB = 1, baseModeValueB = 1;          ///< intensity of the surroundings

  // ---- How he is -------------------------------------------------------------------------------

  bool outOfPlay = false;       ///< taken out of the level
  bool cameraDetached = false;  ///< something else moves his eye
  bool viewLocked = false;      ///< he can't look about
  bool weaponsDisabled = false;
  float handsLowered = 0;            ///< 0 to 1, out of the picture, for a page that needs the room
  bool noiseSuppressed = false;      ///< nobody hears him
  float mapRevealFactor = 1;         ///< on how far around him the map uncovers itself
  float noiseReduction = 0;          ///< 0 to 1 of his noises; below 0 they grow
  bool areaEffectRequested = false;  ///< set in each frame by what he stands in
  bool rerollStandsRequested = false;  ///< the stands offer something new when the next run begins
  double protectionWindowEnd = 0;      ///< real time; his last stand, in slow motion. 0 for none
  bool lethalProtectionUsed = false;   ///< the next deadly hit kills
  float protectedUntil = 0;            ///< game time until which nobody notices or hurts him
  bool isProtected = false;            ///< in this frame
  int flaggedItemCount = 0;            ///< keys, for spent devices
  Ref<InteractableDevice> linkedDevice;
  Ref<ContentCatalog> characterDefinition;
  Ref<RoomArea> currentArea;  ///< where he stands; none between rooms

  // The parts of the rig, found when it wakes.
  Ref<PlayerAbilityHub> hub;
  Ref<FirstPersonMotor> motor;
  Ref<FirstPersonCameraRig> cameraRig;
  Ref<FirstPersonInputHandler> inputHandler;
  Ref<AnimationSoundRelay> soundRelay;
  Ref<CrosshairOverlay> crosshair;
  Ref<JumpAbility> jumpAbility;
  Ref<PlayerDamageHandler> damageHandler;
  Ref<StunnableBody> body;  ///< the player among the actors

  // What holds his things. An empty hand holds something too: the settings' default.
  std::vector<Ref<WeaponController>> equipSlots;  ///< his weapons, at most four
  Ref<WeaponController> slotContainer;            ///< his gadget
  Ref<WeaponController> toolHolder;               ///< his movement modifier
  std::vector<Ref<WeaponController>> carriedItems;

  /// Who has come to a place with his body. None for limbs of the dead, and for what only his
  /// weapon reaches.
  static Ref<PlayerCharacter> WhoseBody(const Collider& touching);
  bool HasStarted() const { return started_; }  ///< it has lived through a frame
  bool IsDead() const;
  float HealthFraction() const;
  /// He may jump: nothing holds him and the level goes on.
  bool CanAct() const;

  // ---- Modes and control -----------------------------------------------------------------------

  /// Into a level, or back to the base. Without `force` only if he isn't there yet.
  void SetupForMode(bool run, bool force = false);
  void ApplyModeSettings();
  void SetPresenceObjectActive(bool active);
  /// **Out** of play, or back into it.
  void SetActiveState(bool out);
  void AssignProfile(Ref<ContentCatalog> character);
  /// Takes him out of the level that has ended and makes a new player, who shows how it did.
  void TearDownRunEnd();
  /// Back at the base before the level has begun: a new player, with empty hands. What he had is in
  /// the run's record.
  void PutDown(bool keepsCharacter);

  void RefreshControl();  ///< after something else that holds him has changed
  void LockControl();
  void UnlockControl();
  bool IsControlLocked() const { return controlLocked_; }
  void SetControlSuspended(bool suspended);
  void SetMenuOpen(bool open);  ///< the game waits, and he gets no input
  bool IsInputPaused() const;

  // His eye.
  void SetCameraDetached(bool detached);
  void RefreshCrosshairHidden();
  void SetViewLocked(bool locked);
  void ApplyViewLock(bool locked);       ///< the same for a while, unnoticed by others
  void InvokeAfterDelay(float seconds);  ///< sets the view free
  /// Goes to a place within so many seconds, and looks as `look` does if there is one.
  void FocusOnTarget(float seconds, Ref<Transform> target, Ref<Transform> look = nullptr);
  void FocusOnTargetAndLock(float seconds, Ref<Transform> target, Ref<Transform> look = nullptr);
  void FocusOnTargetQuiet(float seconds, Ref<Transform> target, Ref<Transform> look = nullptr);
  void ApplyViewPreset(std::string_view name);
  void UsePresentedView();
  void UseBoardView();
  void OverrideCameraZoom(float seconds, float fieldOfView);
  void ReleaseCameraZoom();

  // Where he is.
  void MoveToPosition(Vector3 position);  ///< with a flash
  void TeleportToTransform(Ref<Transform> target, Ref<Transform> look = nullptr);
  void UpdateCurrentArea();
  bool IsInCurrentArea(Ref<GameObject> object) const;
  /// Whether something is where the player is.
  static bool ContainsObject(Ref<Component> component);
  Ref<Room> GetCurrentRoom() const;
  bool HasCurrentRoom() const { return bool(GetCurrentRoom()); }
  bool IsAtStart() const;  ///< at the start anchor
  /// Below this he falls out of play: 80 m under the lowest room, or nowhere.
  void SetKillHeightBelowRooms();
  void ClearKillHeight();
  bool IsFarBelow(Vector3 place) const { return place.y < killHeight_; }  ///< the level

  // What others notice and do.
  void ShowThrottledNotice();  ///< his shots do nothing here; said once in a while
  void PlayHurtFeedback();
  /// In his hands, if he wants that: 0 to 1, for so many seconds.
  static void Vibrate(float strength, float seconds);
  float NoiseFactor() const;
  void MakeNoise(float radius);
  void SpawnLinkedObject(float radius);  ///< an alarm: a noise, however quiet he is
  void AddToThrottle(Vector3 push);
  void PushAlongFacing(float force);
  void SetThrottleLift(float force);
  /// By a spring or a machine: he can jump in the air and hold on to ledges again.
  void ThrowUp();
  /// A state of all parts of the rig beside their activities; see PlayerState.
  void SetRigState(std::string_view name);

  using Holders = std::vector<Ref<WeaponController>>;

  // ---- Items -----------------------------------------------------------------------------------

  void RebuildItemSlots();
  Ref<WeaponController> GetEquipSlot(int index) const;  ///< 0 to 3; none for others
  Ref<WeaponController> GetHolderForKind(WeaponSlotKind kind) const;
  Ref<WeaponController> GetItemAt(int index) const;  ///< carried; none out of range
  bool AnyEquipSlotActive() const;                   ///< what he fires shields him
  Holders GetOwnSequence() const;                    ///< slots that hold a weapon
  Holders GetItemSequence() const;                   ///< all that hold something
  Holders GetSlotContainerSequence() const;
  bool SequenceContains(Ref<ContentDefinition> item) const;

  /// Gives him something: into a free place, onto the same thing, or else into the run's record.
  /// The number of the place, counted from 1; -1 for the record.
  int AcquireItem(Ref<ContentDefinition> item);
  int GrantItem(Ref<ContentDefinition> item, float amount = -1);
  int RefillOwnedItem(Ref<ContentDefinition> item);
  /// What he has of it when he takes it there, with what is left of it there or put away; -1 for
  /// whatever it has when it is new.
  float AmountWith(Ref<ContentDefinition> found, Ref<WeaponController> place = {}) const;
  /// Before something else comes there: it keeps what it has left, or gives that to another hand
  /// that holds the same.
  void PutAway(WeaponController& place);
  Ref<WeaponController> AddCarriedItem(Ref<StatModifierDefinition> gadget);
  void RemoveCarriedItem(Ref<StatModifierDefinition> gadget);
  void RemoveSpentConsumables();  ///< from the run's record; empty, they stay in his hands
  void SetTool(Ref<PlayerModifierAsset> modifier);

  bool HasFreeHands() const;  ///< for weapons
  void DisableWeapons();
  void EnableWeapons();
  void ForceWeaponsOn();  ///< enables them whatever stands against it
  void ReleaseTriggers();
  void PostItemSounds();

  // Devices that he is near, or sees through, keep the rooms behind them awake.
  void RegisterTrackedObject(Ref<InteractableDevice> device);
  void UnregisterTrackedObject(Ref<InteractableDevice> device);
  bool IsTracked(Ref<InteractableDevice> device) const;

  // ---- Moving ----------------------------------------------------------------------------------

  /// 0 none, 1 hover, 2 free dashes, 3 flying. By the movement modifier.
  int GetMovementMode() const { return flight_.MovementMode(); }
  bool IsHoverMode() const { return GetMovementMode() == 1; }
  bool IsFreeFlightMode() const { return GetMovementMode() == 3; }
  bool FliesFreely() const { return outOfPlay || IsFreeFlightMode(); }
  int GetJumpsAvailable() const;
  bool CanDash() const { return flight_.CanDash(); }
  bool IsDashCoolingDown() const;
  bool IsDashGliding() const { return flight_.IsDashGliding(); }
  bool IsThrown() const { return flight_.IsThrown(); }  ///< up, just now
  bool IsThrottleMoving() const;
  /// Metres a second that he goes that way. What leaves his hand has them, too, or he would run
  /// past it.
  float SpeedAlong(Vector3 way) const;
  /// A lift or a turning floor that takes him along, also while he hops on it; none elsewhere.
  Ref<Rigidbody> Lift() const;
  /// How fast that goes where he stands.
  Vector3 LiftVelocity() const;
  /// Throws him where the eye looks, or to another side of it: x to the right, y forward.
  void ApplyDashImpulse(float force, Vector2 direction = {0, 1}) { flight_.Push(force, direction); }

  // Further names for the same; the game uses those above.
  void ApplyViewPresetA() { UsePresentedView(); }
  void ApplyViewPresetB() { UseBoardView(); }
  bool IsCurrentAreaOfKind() const { return IsAtStart(); }
  void ResetWeaponsFlag() { ForceWeaponsOn(); }
  void RepressHeldTriggers() { ReleaseTriggers(); }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;
  void OnControllerColliderHit(const ControllerColliderHit& hit) override;
  void OnDestroy() override;

 private:
  // What is typed there shall not move the player.
  void OnConsoleOpened();
  void OnConsoleClosed();
  // What the hub asks.
  bool CanStart_Jump() { return CanAct(); }
  void OnStart_Jump();
  bool CanStart_AirJump() { return CanAct(); }
  void OnEvent_FallImpact(float speed);

  void OnLevelStarted();
  Routine PresentRunOutcome();
  Routine BeginAnew();
  static void Replace(bool goesOn);
  void UpdateAim();
  void PlaceViewModel();
  void CountPlayTime();

  void EnterRun();
  void EnterBase();
  void RerollStands();
  void HaltMotion();
  void EndPulls();
  Routine BlurWhileTeleporting();

  void ShowWeapons(bool shown);
  void ApplyLevelStartEffects();
  void LinkNearestDevice();
  void AssignDefaultSlotItems();
  void DropCarriedItems();
  std::vector<Ref<Room>> RoomsBehind(const InteractableDevice& device) const;

  bool started_ = false;
  std::string rigState_{"Default"};
  std::string zoomPreset_;
  float killHeight_ = std::numeric_limits<float>::lowest();
  double nextNoticeTime_ = 0;  ///< real time
  RoutineHandle teleportEffect_;
  bool areaEffectApplied_ = false;

  // What holds him; see RefreshControl.
  bool controlLocked_ = false, viewHeld_ = false, menuOpen_ = false, suspended_ = false;
  bool weaponsDisabledByLock_ = false;
  bool seenDead_ = false;

  LastStand lastStand_;
  FightMusic fightMusic_;
  Loadout loadout_;
  Flight flight_{*this};
  std::vector<Ref<InteractableDevice>> trackedDevices_;

  TYPE(PlayerCharacter, SingletonBehaviour<PlayerCharacter>)
};

}  // namespace halvorn
