/*
 * Decides when the lift may be called and bridges the second between the call and its start. Each
 * frame the permission is worked out anew and passed to the probe and the indicator, so neither
 * keeps a state of its own. Use sets the pending start time; Update then steps the run flow until
 * that time has passed, clears it and starts the sequence. The public flag for a used lift is
 * shared with PlayerDockStation, which sets it when the player sits down and clears it when the
 * seat is reset.
 */
#include "halvorn/menus/station/EventDrivenActivator.h"

#include <utility>

#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/TimedEventPage.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(EventDrivenActivator, FIELDS(focusTime), CALLS(Use), NEEDS(AimProbe))

static constexpr std::string_view kPermittingKey = "IntroductionBoard";

void EventDrivenActivator::Awake() {
  SingletonBehaviour::Awake();
  probe_ = GetComponent<AimProbe>();
  FirstEncounterTracker::KeySeen.AddListener(Bind<&EventDrivenActivator::OnKeySeen>(this));
}

void EventDrivenActivator::OnKeySeen(const std::string& key) {
  if (key == kPermittingKey) permitted_ = true;
}

// A selected level alone refuses the call outside the introduction; within it, the level refuses
// only once the lift is used. The introduction also needs its board to have been seen, and allows
// a single call, as called_ is not reset here.
bool EventDrivenActivator::IsAllowed() const {
  const bool isIntroduction = PresentationSequencer::IsSpecialLevelKind();
  if (SaveManager::Run().HasSelectedLevel() && (used || !isIntroduction)) return false;
  if (isIntroduction && (!permitted_ || called_)) return false;
  if (PlayerCharacter::pendingOutcome) return false;  // the result comes first
  if (ShopCounter::IsBeforePlayer()) return false;
  return !RunResultsPresenter::Instance()->IsSeen() && !RunEndSequence::Instance()->IsActive() &&
         !TimedEventPage::Instance()->IsShown() &&
         !PlayerCharacter::Instance()->IsControlLocked() && !PopupRequestQueue::Exists();
}

void EventDrivenActivator::Update() {
  const bool isAllowed = IsAllowed();
  // The member keeps whichever text isn't shown, so the swap must happen only on a change, or the
  // two would alternate every frame.
  if (const bool finds = PresentationSequencer::IsSpecialLevelKind(); finds != findsWay_) {
    findsWay_ = finds;  // new players have nothing to choose
    std::swap(probe_->promptTerm, otherPrompt_);
  }
  // Before SetEnabled, so it still sees the probe as the last frame left it.
  WatchHaste();
  if (!isAllowed && probe_->enabled()) probe_->ClearHighlight();
  probe_->SetEnabled(isAllowed);
  if (const auto mark = GetComponent<IndicatorTarget>()) mark->hidden = !isAllowed;
  if (!IsCalling()) return;
  PlayerCharacter::Instance()->SetViewLocked(true);
  // Only remembered here, with one sound however often he presses; the sequence has to start
  // before it can be turned back.
  if (InputManager::GetButtonDown(InputActionId::Back) && !std::exchange(leaves_, true))
    SoundLibrary::PlayMenuBack();
  RunFlowController::Instance()->StepAhead();
  if (Time::time <= sequenceStartTime_) return;
  sequenceStartTime_ = 0;
  RunFlowController::Instance()->StartSequence();
  if (std::exchange(leaves_, false)) RunFlowController::Instance()->TurnBack();
}

/// Whoever knows the way presses as soon as he has arrived, while the board still goes down.
void EventDrivenActivator::WatchHaste() {
  constexpr float kEarly = 0.7f;  // seconds
  if (!probe_->enabled() && !IsCalling() && InputManager::GetButtonDown(InputActionId::Interact))
    pressedAt_ = Time::time;
  // The press is used up as soon as the probe is active, whether it still counts or not. Pressed
  // at 10.0, it calls the lift at 10.5 but not at 10.8. The value put back gives a sum of 0, which
  // game time is never below.
  if (probe_->IsActive() && Time::time < std::exchange(pressedAt_, -kEarly) + kEarly) Use();
}

bool EventDrivenActivator::IsCalling() const {
  return sequenceStartTime_ != 0 && RunResultsPresenter::Instance()->IsShown();
}

void EventDrivenActivator::Use() {
  if (!IsAllowed()) return;  // since this frame
  SharedHelpers::LogWithPrefix("The lift is called");
  used = called_ = true;
  FirstEncounterTracker::Instance()->MarkSeen("LiftCalled");
  RunResultsPresenter::Instance()->FocusPlayerOnBoard(focusTime);
  RunResultsPresenter::Instance()->ShowOutcome(RunResultsPresenter::Outcome::Choices);
  SoundEventManager::PostEvent("Lift_Call", probe_->gameObject);
  sequenceStartTime_ = Time::time + 1;
}

}  // namespace halvorn
