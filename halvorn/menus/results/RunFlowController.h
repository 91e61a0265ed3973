#pragma once

#include <optional>

#include "engine/base/Random.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/Ride.h"
#include "halvorn/menus/results/RideHaste.h"

namespace engine {
class Animator;
class Material;
}  // namespace engine

namespace halvorn {

class HudTextLabel;
class RewardItemView;

/// The lift between a level and the next one: up to the board, where the next choice is made, and
/// down into the level that was chosen. The player rides along.
class RunFlowController : public SingletonBehaviour<RunFlowController> {
 public:
  enum class State {
    Idle,
    Rise,          ///< to the board
    Browse,        ///< the player chooses the next level
    Close,         ///< the door
    SwitchLevels,  ///< the last level goes, the next one is loaded
    Descend,       ///< once the level stands
    Arrive,
    Finish,
    Release
  };

  // All times are seconds.
  float rideDuration = 0;  ///< up, and on to the start
  float settleWait = 0.3f;
  float browseDelay = 1;  ///< before the player may choose
  float switchWait = 0.3f;
  float descentDelay = 0.3f;
  float descentDuration = 1.5f;
  float releaseWait = 0.5f;  ///< at least a second
  float finishWait = 1;
  float zoomOffset = 0, zoomFieldOfView = 0;  ///< of the eye on the way down

  Ref<HudTextLabel> captionLabel;

  // The door is drawn by a material that opens like an eye.
  Ref<Animator> doorAnimator;
  Ref<Material> doorMaterial;
  float closeDuration = 0.4f, openDuration = 1;
  int doorEasing = Easing::InOutQuad;
  Vector3 viewEffect;  ///< shakes the view as the door closes: sideways, up and down, seconds

  /// Whatever is still to be told of a level that was won; then the way to the board.
  void ShowNextPage();
  void StartSequence();                ///< the way to the board
  void TurnBack() { leaves_ = true; }  ///< as soon as he is there
  void StepAhead();                    ///< among ways that he doesn't see yet
  bool IsActive() const { return state_ != State::Idle; }
  /// Whether it waits for his choice.
  bool IsBrowsing() const { return state_ == State::Browse && !HasChosen(); }
  /// Whether a press is meant for the board, not for a page before it.
  static bool CanTakeInput();

 protected:
  void Awake() override;
  void Update() override;
  void OnDisable() override;
  void LateUpdate() override;

 private:
  void SetState(State state);

  // One step of each state.
  void Rise();
  void Browse();
  void SwitchLevels();
  void Descend();
  float DescentWait() const;
  void SlideMap(float duration);  ///< seconds at the ride's own pace
  void DescendInto(Vector3 start);
  void ShowNextMap();
  void BeginSegment();
  void BeginRun();
  void Arrive();
  void Release();
  void Finish();
  void EndSequence();

  // Choosing.
  bool HasChosen() const;
  void SelectEntry(int index);
  static int Beside(int index, int step);
  void Navigate(int step);
  void Choose();
  void LeaveBoard();

  void PlayEntrySequence();
  void Travel(Vector3 position, float yaw, RideTimes times);
  void StepRides();
  void EvenLight(float speed);
  void TellOfHaste() const;
  void WatchPresses();
  float RidingTime() const;  ///< that passes in this frame
  void ReleasePlayer();

  void Open();
  void Close();
  void StepDoor();

  State state_ = State::Idle;
  float timer_ = 0;  ///< in this state
  bool entryPlayed_ = false;
  static constexpr int kMiddle = 1;
  int selectedIndex_ = -1;
  int firstIndex_ = kMiddle;  ///< marked as the ways come, or when he left them
  bool leaves_ = false;       ///< he has asked for the way back
  Ref<RewardItemView> selectedNode_;
  float inputGate_ = 0;       ///< unscaled time from which the next choice counts
  float hurryEnd_ = 0;        ///< the same, of a press that isn't one of many
  bool isOneOfMany_ = false;  ///< his last press

  RideHaste haste_;
  Vector3 speed_;  ///< metres a second at the ride's own pace

  std::optional<Ride<Vector3>> move_;
  std::optional<Ride<Quaternion>> turn_;
  std::optional<Ride<Vector3>> map_;  ///< on the board
  float evenLight_ = 0;               ///< 1 without bands of sun

  bool closed_ = false;
  RandomStream looks_;
  float doorAngle_ = 0;      ///< degrees; another one each time
  float doorRemaining_ = 0;  ///< seconds
  float doorStart_ = 0;

  TYPE(RunFlowController, SingletonBehaviour<RunFlowController>)
};

}  // namespace halvorn
