#pragma once

#include "engine/base/Static.h"
#include "halvorn/hud/prompts/PromptTextAccessor.h"

namespace engine {
class Animator;
}

namespace halvorn {

class EventDrivenActivator;
class PageViewStation;

/// A seat with a lever. Who holds the lever long enough sits down, gets what he takes along, and
/// stands up in play: before that nothing in the level acts.
class PlayerDockStation : public PromptTextAccessor {
 public:
  /// None outside a run.
  static Ref<PlayerDockStation> Instance() { return *instance_; }

  Ref<Transform> dockPoint;  ///< where he stands afterwards, and looks to
  Ref<EventDrivenActivator> activator;
  Ref<Transform> screenContentRoot;  ///< shows what he takes along
  Ref<Transform> lever;              ///< turns about its x axis
  Ref<Transform> playerAnchor;
  Ref<Transform> viewPreset;  ///< how he looks while he sits
  Ref<Transform> seat;
  Ref<Animator> animator;
  Ref<PageViewStation> viewer;  ///< where he chooses who to be
  Vector3 seatedCameraOffset;

  // Seconds.
  float holdDuration = 0.35f;
  float seatTime = 0;
  float focusDuration = 0.4f;
  float fadeDuration = 0.35f;
  float standUpWait = 0.3f;
  float decayRate = 0.35f;  ///< of the lever, per second; counted in physics steps

  // What its AimProbe tells.
  void ShowPrompt();
  void Hold();
  void Release();
  void Withdraw();  ///< he has gone away

  /// Puts the player into play at the start anchor; held there for a moment if asked for.
  void Enter(bool hold);
  void Exit();
  /// Before the level has begun: as if he hadn't sat down. He gets another choice of who to be if
  /// he has used nothing yet.
  void ReturnToBase();
  void ShowScreen() { SetScreenVisible(true); }
  void SetScreenVisible(bool visible);
  /// From the second run on nobody goes before he has chosen who to be.
  static bool NeedsChoice();
  void ReopenViewer();

  float Progress() const { return progress_; }  ///< of the lever, 0 to 1
  bool IsSeated() const { return seated_; }

 protected:
  void Awake() override { instance_ = this; }
  void Start() override;
  void Update() override;

 private:
  bool CanDock();
  void Align();
  void Dock();
  void StepLever();
  void StepSeat();
  void StandUp();
  void ResetSeat();

  static inline Static<Ref<PlayerDockStation>> instance_;

  bool holding_ = false;
  bool mustLetGo_ = false;  ///< of the button, before it counts
  float progress_ = 0;
  bool seated_ = false;
  float seatStart_ = 0;    ///< game time
  float releaseTime_ = 0;  ///< game time; 0 while nobody is held

  TYPE(PlayerDockStation, PromptTextAccessor)
};

}  // namespace halvorn
