/*
 * Runs the lift between two levels as a state machine: it rises to the board, lets the player
 * choose a way, shuts the door, swaps the scenes, descends to the new start and lets him out.
 * Update first steps the haste, the door and the rides, then the current state, which tests timer_
 * and moves on through SetState. Rides and most timers count in RidingTime, so holding the button
 * shortens them together. A finished segment or run has nothing to choose; Descend then sets up
 * the next one and waits again. The save's run record decides between these paths.
 */
#include "halvorn/menus/results/RunFlowController.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/HudTextLabel.h"
#include "halvorn/lighting/beams/PlaceAir.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/TimedEntryPage.h"
#include "halvorn/menus/results/TimedEventPage.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

// On the way Release comes before Finish, though it stands last here: Arrive, Release, Finish,
// Idle.
ENUM(RunFlowController::State, Idle, Rise, Browse, Close, SwitchLevels, Descend, Arrive, Finish,
     Release)
DESCRIBE(RunFlowController,
         FIELDS(rideDuration, settleWait, browseDelay, switchWait, descentDelay, descentDuration,
                releaseWait, finishWait, zoomOffset, zoomFieldOfView, captionLabel, doorAnimator,
                doorMaterial, closeDuration, openDuration, doorEasing, viewEffect),
         CALLS(StartSequence))

namespace {

constexpr Vector3 kBasePlace{0, 0, -1000};  // where the start anchor waits between levels
constexpr float kBoardHeight = 200;
constexpr float kOpenDoor = 1.242509f;  // the material's value
constexpr float kInputPause = 0.1f;     // real seconds after each step
constexpr float kArrivalLead = 0.15f;

const PropertyId kDoorValue = "opening";
const PropertyId kDoorAngle = "angle";

RunRecord& Run() { return SaveManager::Run(); }

}  // namespace

// ---- States ------------------------------------------------------------------------------------

void RunFlowController::Awake() {
  SingletonBehaviour::Awake();
  if (doorMaterial) doorMaterial->SetFloat(kDoorValue, kOpenDoor);
}

// A discovery goes before a finished segment, and either goes before the ride. Only one of the
// three is started by a call.
void RunFlowController::ShowNextPage() {
  if (!Run().newestDiscovery.name.empty())
    TimedEntryPage::Instance()->Show();
  else if (Run().segmentComplete)
    TimedEventPage::Instance()->Show();
  else
    StartSequence();
}

void RunFlowController::StartSequence() {
  RunResultsPresenter::Instance()->BeginRoutine();
  SetState(State::Rise);
  entryPlayed_ = leaves_ = false;
  constexpr float kGlance = 1;  // seconds
  // The press that closed the results may be one of a quick series, so for a second any further
  // one counts as part of it.
  if (InputManager::GetButtonDown(InputActionId::GoOn)) hurryEnd_ = Time::unscaledTime + kGlance;
}

// Each state measures its waits from zero. The new state takes its first step in the next Update,
// not in this one.
void RunFlowController::SetState(State state) {
  state_ = state;
  timer_ = 0;
}

/// Whoever hurries through the results hasn't seen any way yet.
void RunFlowController::WatchPresses() {
  if (!InputManager::GetButtonDown(InputActionId::GoOn)) return;
  constexpr float kHurry = 0.35f;  // seconds between two presses
  const float now = Time::unscaledTime;
  // With hurryEnd_ at 11.0, a press at 10.8 is one of many and moves the end to 11.15; one at 11.3
  // stands alone. The old end has to be read before it is moved, or every press would seem to be
  // one of many.
  isOneOfMany_ = now < hurryEnd_;
  hurryEnd_ = std::max(hurryEnd_, now + kHurry);
}

// At a pace of 3, a frame of 0.02 s counts as 0.06 s. The rides and the waits around them use the
// same measure, so they stay in step when the pace changes half-way.
float RunFlowController::RidingTime() const { return Time::deltaTime * haste_.Pace(); }

void RunFlowController::OnDisable() {
  // Takes back what it has changed in the air, as no StepRides will do so while this is disabled.
  EvenLight(0);
  SingletonBehaviour::OnDisable();
}

void RunFlowController::Update() {
  if (captionLabel->NamesButton()) TellOfHaste();  // he may press from now on instead of holding
  // Called in Idle too, so that the pace falls back to 1 after a ride. Time spent browsing isn't
  // on the way, so a button held there doesn't count as having learned it.
  if (haste_.Follow(IsActive() && !IsBrowsing())) captionLabel->Hide();
  WatchPresses();
  // Presses, door and rides come before the state, so that Choose knows about this frame's press
  // and Release sees at once that a ride is over.
  StepDoor();
  StepRides();
  if (state_ == State::Idle) return;
  timer_ += IsBrowsing() ? Time::deltaTime : RidingTime();
  switch (state_) {
    case State::Idle:
      break;
    case State::Rise:
      return Rise();
    case State::Browse:
      return Browse();
    case State::Close:
      if (timer_ < settleWait) return;
      // The second duration is for a finished segment or run: it ends just as Descend's wait does,
      // when BeginSegment or BeginRun puts up the next map.
      Close();
      // A way that is over is gone when the next one comes.
      SlideMap(Run().GoesOn() ? RunResultsPresenter::SlideDuration() : switchWait + DescentWait());
      return SetState(State::SwitchLevels);
    case State::SwitchLevels:
      return SwitchLevels();
    case State::Descend:
      return Descend();
    case State::Arrive:
      return Arrive();
    case State::Finish:
      return Finish();
    case State::Release:
      return Release();
  }
}

void RunFlowController::LateUpdate() {
  if (const auto canvas = Canvas::Of(*captionLabel))  // it would shine through a page
    canvas->SetEnabled(MenuPage::IsAtRoot());
  // After all movement of the frame, so that he stays with the lift. In Finish he is free to walk,
  // which is how that state notices that he has left.
  if (state_ != State::Idle && state_ != State::Finish)
    RunResultsPresenter::MovePlayerToStandPoint();
}

void RunFlowController::Rise() {
  PlayerCharacter::Instance()->SetViewLocked(true);
  if (!Run().GoesOn()) {
    // Nothing to choose: on to the next start.
    if (!entryPlayed_) captionLabel->Hide();
    if (!entryPlayed_ && timer_ > settleWait) {
      entryPlayed_ = true;
      PlayEntrySequence();
    }
    if (timer_ > settleWait + rideDuration) SetState(State::Close);
    return;
  }

  const bool isIntroduction = PresentationSequencer::IsSpecialLevelKind();
  // The ride up starts once in each sequence; StartSequence clears the flag again. Only the height
  // changes, and the heading turns to 90 degrees.
  if (!std::exchange(entryPlayed_, true)) {
    captionLabel->ShowEntry(isIntroduction ? "Finding a way" : "", isIntroduction);
    RunResultsPresenter::Instance()->RotatePointer(90, rideDuration);
    Vector3 up = transform->Position();
    up.y = kBoardHeight;
    Travel(up, 90, {.duration = rideDuration});
  }
  // An ordinary choice opens in the first frame, while the lift is still climbing; Browse holds
  // the selection back for browseDelay. With -1 it will begin at firstIndex_. The introduction has
  // only one way and stays in Rise until the ride is over.
  if (!isIntroduction) {
    selectedIndex_ = -1;
    SetState(State::Browse);
    RunResultsPresenter::Instance()->ShowChoicePanel();
  } else if (timer_ > settleWait + rideDuration) {
    captionLabel->ShowEntry("A way is found", true);
    if (const auto only = RunMapManager::Instance()->selectedChoice)
      RunResultsPresenter::Instance()->ShowOnlyWay(only);
    SetState(State::Close);
  }
}

void RunFlowController::SwitchLevels() {
  if (timer_ <= switchWait) return;
  PlayerCharacter::Instance()->OverrideCameraZoom(zoomOffset, zoomFieldOfView);
  SetState(State::Descend);
  const auto map = RunMapManager::Instance();
  if (LevelManager::IsLevelOver() && !map->levelLoading) map->UnloadBaseScene();
  // If the run doesn't go on there is no next level yet; ShowNextMap loads it once the new segment
  // or run has begun.
  if (Run().GoesOn()) map->LoadSelectedLevel();
}

/// Until the map has all but arrived.
float RunFlowController::DescentWait() const {
  // Counted back from the slide: with 6 s for the slide, 4 s for the descent and a delay of 0.5 s
  // it waits 1.65 s. The ride then ends at 6.15 s, kArrivalLead after a map that set off together
  // with the timer.
  return RunResultsPresenter::SlideDuration() - descentDuration - descentDelay + kArrivalLead;
}

/// Whoever makes the ride quicker, be it half-way, sees the map arrive as well.
void RunFlowController::SlideMap(float duration) {
  map_ = RunResultsPresenter::Instance()->SlideToOffset(duration);
}

void RunFlowController::Descend() {
  const auto map = RunMapManager::Instance();
  const auto level = LevelManager::Instance();
  // Tried in every frame of this state, because the scenes arrive at their own time. HasBegun
  // keeps it to a single start.
  if (Run().GoesOn() && level && !level->HasBegun() && map->baseScene && map->levelScene)
    level->BeginLevel();

  if (timer_ <= DescentWait()) return;
  // Both of these stay in Descend with the timer at zero, so the lift waits once more while the
  // next map slides in.
  if (Run().segmentComplete) return BeginSegment();
  if (Run().runOver) return BeginRun();
  if (!map->selectedChoice) {
    Open();
    return SetState(State::Arrive);
  }
  // Until the level is built the lift simply stays here, however long that takes. A cleared level
  // is the one he has just left, whose start must not be used.
  if (level && level->IsBuilt() && !level->levelCleared) DescendInto(level->startPoint);
}

void RunFlowController::ShowNextMap() {
  RunMapManager::Instance()->LoadSelectedLevel();
  RunMapManager::Instance()->BuildRunMap();
  // Begins DescentWait anew, together with the slide that it is measured against.
  timer_ = 0;
  SlideMap(RunResultsPresenter::SlideDuration());
}

void RunFlowController::BeginSegment() {
  RunResultsPresenter::Instance()->PlaceLeft();
  Run().BeginSegment();
  ShowNextMap();
  FirstEncounterTracker::Instance()->ShowRandom(CaptionSettings::Instance()->segmentList, true);
}

void RunFlowController::BeginRun() {
  RunResultsPresenter::Instance()->PlaceRight();
  // Whoever gave up before he went out has left the wishes of that level beside the doors.
  if (const auto asked = PlayerStartAnchor::Instance()->startDisplay) asked->SetActive(false);
  SaveManager::Instance()->StartNewRun();
  ShowNextMap();
  const auto captions = CaptionSettings::Instance();
  const auto tracker = FirstEncounterTracker::Instance();
  if (tracker->HasSeen(captions->runOver)) {
    tracker->Show(captions->runOver);
  } else {
    tracker->ShowRandom(captions->runOverList, true);
  }
}

void RunFlowController::DescendInto(Vector3 start) {
  // The map's mark is dropped before the ride, and -1 makes the next Browse choose afresh.
  if (selectedNode_) {
    selectedIndex_ = -1;
    selectedNode_->PlayHide();
    selectedNode_ = {};
  }
  Open();
  // As a child of the lift he is carried along by the ride. ReleasePlayer ends that when the ride
  // is done, including its delay.
  PlayerCharacter::Instance()->transform->SetParent(transform);
  SoundEventManager::PostEvent("Ride_Start", gameObject);
  move_.emplace(gameObject, start, RideTimes{.duration = descentDuration, .delay = descentDelay},
                Bind<&RunFlowController::ReleasePlayer>(this));
  SetState(State::Arrive);
}

void RunFlowController::ReleasePlayer() { PlayerCharacter::Instance()->transform->SetParent({}); }

void RunFlowController::Arrive() {
  if (timer_ <= descentDelay + kArrivalLead) return;
  PlayerCharacter::Instance()->UseBoardView();
  PlayerCharacter::FlowStepReached.Raise();
  PlayerCharacter::Instance()->hub->CameraShake.TryDeactivate();
  SetState(State::Release);
}

void RunFlowController::Release() {
  // At least one second, even with a shorter releaseWait, and never before StepRides has cleared
  // the ride.
  if (timer_ < 1 || timer_ <= releaseWait || move_) return;  // nobody is left behind
  captionLabel->Hide();
  PlayerCharacter::Instance()->SetViewLocked(false);
  // Does nothing new after a ride, whose end has called it already.
  ReleasePlayer();
  RunResultsPresenter::MovePlayerToStandPoint();  // the ride's last step may have been a wide one
  SetState(State::Finish);
}

/// He may read on for a while; whoever reaches for something or walks has read enough, and would
/// only come too near.
void RunFlowController::Finish() {
  constexpr float kStep = 0.3f;  // metres
  const Vector3 stand = RunResultsPresenter::Instance()->standPoint->Position();
  const bool hasLeft =
      Vector3::Distance(PlayerCharacter::Instance()->transform->Position(), stand) > kStep;
  const bool reaches = CanTakeInput() && InputManager::GetButtonDown(InputActionId::Interact);
  if (timer_ > finishWait || hasLeft || reaches) EndSequence();
}

void RunFlowController::EndSequence() {
  RunResultsPresenter::Instance()->HideChoicePanel();
  RunResultsPresenter::Instance()->CloseBoard();
  PlayerCharacter::Instance()->ReleaseCameraZoom();
  SetState(State::Idle);
}

// ---- Choosing ----------------------------------------------------------------------------------

bool RunFlowController::CanTakeInput() {
  return MenuPage::IsAtRoot() && !InputManager::IsConsoleOpen();
}

bool RunFlowController::HasChosen() const {
  const RunMapColumn* column = Run().CurrentFloorChoice();
  // Both ends are tested: a negative index means no choice yet, and one past the entries doesn't
  // count as a choice either.
  return column && column->selectedIndex >= 0 &&
         column->selectedIndex < static_cast<int>(column->entries.size());
}

/// From one way to another.
static int ReadStep() {
  // Right is positive here but leads to a lower index: a press to the right gives 1 and returns
  // -1. The wheel is read only if the keys give nothing, and its size doesn't matter, just its
  // sign.
  float step = InputManager::GetWayDown(InputActionId::NavigateRight) -
               InputManager::GetWayDown(InputActionId::NavigateLeft);
  if (step == 0) step = -Input::mouseScrollDelta();
  return step == 0 ? 0 : step > 0 ? -1 : 1;  // the first is on the right
}

void RunFlowController::Browse() {
  PlayerCharacter::Instance()->SetViewLocked(true);
  if (HasChosen()) {
    // Choose has set the timer to zero, so this waits for the turn towards the chosen level before
    // the door shuts.
    if (timer_ > rideDuration) SetState(State::Close);
    return;
  }
  // The press is kept in leaves_ until the lift stands, and the sound is played for the first one
  // only.
  if (CanTakeInput() && InputManager::GetButtonDown(InputActionId::Back) &&
      !std::exchange(leaves_, true))
    SoundLibrary::PlayMenuBack();
  // Steps made before anything is selected aren't lost: they move firstIndex_, where the selection
  // will begin.
  if (timer_ <= browseDelay) return StepAhead();
  if (selectedIndex_ < 0) {
    SelectEntry(firstIndex_);
  } else if (!selectedNode_) {
    SelectEntry(selectedIndex_);  // the map was drawn anew
  }

  if (leaves_) {  // as soon as the lift stands
    if (!move_ && !turn_) LeaveBoard();
    return;
  }
  if (Time::unscaledTime <= inputGate_) return;
  if (!CanTakeInput()) return;
  if (const int step = ReadStep(); step != 0) Navigate(step);
  if (InputManager::GetButtonDown(InputActionId::GoOn) && !isOneOfMany_) Choose();
}

void RunFlowController::LeaveBoard() {
  // The next visit to the board begins at the entry he has left it with.
  if (selectedIndex_ >= 0) firstIndex_ = selectedIndex_;
  RunResultsPresenter::MovePlayerToStandPoint();  // the lift has just taken its last step
  EndSequence();
  InputManager::BlockInputFor(0.1f);                              // the press is used up
  HudManager::Instance()->hudPage.openTime = Time::unscaledTime;  // and so is a second one
}

int RunFlowController::Beside(int index, int step) {
  const int last = static_cast<int>(RunMapManager::Instance()->CurrentColumnNodes().size()) - 1;
  // Stops at both ends instead of going round: with three nodes, 2 + 1 stays 2. Without nodes last
  // is -1, and the max keeps the upper bound from falling below the lower one.
  return std::clamp(index + step, 0, std::max(last, 0));
}

void RunFlowController::StepAhead() {
  const int step = ReadStep();
  if (step != 0 && CanTakeInput()) firstIndex_ = Beside(firstIndex_, step);
}

void RunFlowController::Navigate(int step) {
  const int next = Beside(selectedIndex_, step);
  hurryEnd_ = 0;  // he has seen it
  if (next == selectedIndex_) return;
  SoundLibrary::PlayOptionCue();
  SelectEntry(next);
}

void RunFlowController::SelectEntry(int index) {
  const auto& nodes = RunMapManager::Instance()->CurrentColumnNodes();
  if (nodes.empty()) return;
  if (selectedNode_) selectedNode_->PlayHide();
  // The index may come from a column with more ways, so it is cut to the last node here. The gate
  // below is in real time and holds back both steps and the choice.
  selectedIndex_ = std::min(index, static_cast<int>(nodes.size()) - 1);
  selectedNode_ = nodes[selectedIndex_];
  selectedNode_->PlayShow();
  inputGate_ = Time::unscaledTime + kInputPause;
  RunResultsPresenter::Instance()->BuildStatLines(selectedNode_->choice);
}

/// What the lift says of a choice has no point any more once it is made. Whoever was quicker is
/// told with his next choice; whoever is again knows how to choose.
static void EndAdvice() {
  const auto captions = OverlayCaptionPanel::Instance();
  const auto settings = CaptionSettings::Instance();
  if (!captions || !captions->sequence) return;
  for (const CaptionList* advice :
       {&settings->firstFloorList, &settings->flaggedChoiceList, &settings->plainChoiceList})
    if (std::ranges::count(*advice, captions->sequence)) {
      // The key holds the caption's own name, so each piece of advice is remembered by itself.
      const std::string cutOff = Text(captions->sequence->Name(), " cut off");
      captions->Hush(!SaveManager::Instance()->profile.MarkSeen(cutOff));
    }
}

void RunFlowController::Choose() {
  RunMapColumn* column = Run().CurrentFloorChoice();  // none while another run is on its way
  if (!selectedNode_ || !column) return;
  RunResultsPresenter::Instance()->KeepChosen();
  captionLabel->Hide();
  selectedNode_->PlayShow();
  EndAdvice();
  // From here on HasChosen is true, and Browse takes no more input. PlayEntrySequence comes later
  // because it needs the chosen way.
  column->selectedIndex = selectedIndex_;
  firstIndex_ = kMiddle;
  RunMapManager::Instance()->DrawVisitedPath();
  timer_ = 0;
  PlayEntrySequence();
  SharedHelpers::LogWithPrefix(Text("Chosen: ", selectedNode_->choice->ToString()));
}

// ---- Riding ------------------------------------------------------------------------------------

/// Turns the cabin to where the chosen level lies on the board, and takes it to the start.
void RunFlowController::PlayEntrySequence() {
  const auto board = RunResultsPresenter::Instance();
  const Vector2 way = Vector2(board->BoardOffset()) - board->MarkerAnchoredPosition();
  if (!Run().GoesOn()) {
    Run().startYaw = 90;  // the base looks out at halls that stay where they are
  } else if (way.SqrMagnitude() > 0) {
    // The yaw comes out as the angle of the way on the board, anticlockwise from the right: (1, 1)
    // has slope 45 and gives 45, (-1, 1) has slope 45 too and gives 135. A way of no length leaves
    // the last yaw as it is.
    const float slope = std::atan2(way.y, std::abs(way.x)) * Mathf::kRad2Deg;
    const float heading = way.x > 0 ? slope - 90 : 90 - slope;
    Run().startYaw = heading + 90;
  }
  board->RotatePointer(Run().startYaw, rideDuration);
  Travel(kBasePlace, Run().startYaw, {.duration = rideDuration});
  TellOfHaste();
}

void RunFlowController::TellOfHaste() const {
  if (!RideHaste::IsToBeTold()) return;
  const auto text = SaveManager::Options().HoldOrPress("Hold {0} to get there sooner",
                                                       "Press {0} to get there sooner");
  captionLabel->ShowEntry(text, false, "Confirm");
}

void RunFlowController::Travel(Vector3 position, float yaw, RideTimes times) {
  SoundEventManager::PostEvent("Ride_Start", gameObject);
  if (const auto view = GetComponent<ViewEffects>()) view->Play();
  move_.emplace(gameObject, position, times);
  // A ride may begin while another is under way. The new one starts from the present place, and
  // the speed it is given fades out over its duration, so there is no jolt.
  move_->ComeWith(speed_);
  turn_.emplace(gameObject, Quaternion::Euler({0, yaw, 0}), times);
}

void RunFlowController::StepRides() {
  // Taken before the steps, since the speed is worked out from the distance covered in this frame.
  const Vector3 before = transform->Position();
  if (move_ && move_->Step(RidingTime())) {
    SoundEventManager::PostEvent("Ride_Stop", gameObject);
    move_.reset();
  }
  if (turn_ && turn_->Step(RidingTime())) turn_.reset();
  if (map_ && map_->Step(RidingTime())) map_.reset();
  // While the game's time stands still there is nothing to divide by; the last speed is kept for
  // the next ride.
  if (Time::deltaTime <= 0) return;
  // Speed in the ride's own time, as ComeWith expects it. For the light the pace is multiplied in
  // again: at a pace of 3, a speed_ of 10 passes the walls at 30 metres a second.
  speed_ = (transform->Position() - before) / RidingTime();
  EvenLight(speed_.Magnitude() * haste_.Pace());
}

/// The sun comes in bands, which would flash by in the whole cabin; for some people that is a
/// danger. As he rides faster it shines more and more between them, and where they would pass more
/// than twice a second, everywhere.
void RunFlowController::EvenLight(float speed) {
  constexpr float kFast = 28;  // metres a second
  // At 14 metres a second this is 0.5: the bands lose half of their shade and the beams are
  // divided by 1.5. From 28 on there are no bands and the beams have half their strength.
  const float even = Mathf::Clamp01(speed / kFast);
  if (std::exchange(evenLight_, even) == even) return;
  if (even == 0) return PlaceAir::Set(*this, {});
  PlaceAir::Set(*this, [even](Environment& air) {
    air.sunBandShade *= 1 - even;
    air.beams /= 1 + even;  // as bright as before: half of the air was dark
  });
}

// ---- The door ----------------------------------------------------------------------------------

void RunFlowController::Open() {
  // Turned by 90 to 120 degrees from the last angle, so that two openings in a row never look
  // alike; 300 and 100 make 40. This happens even if the door is open already.
  doorAngle_ = std::fmod(looks_.Range(90.f, 120.f) + doorAngle_, 360.f);
  doorMaterial->SetFloat(kDoorAngle, doorAngle_);
  if (!std::exchange(closed_, false)) return;
  doorAnimator->SetTrigger("Open");
  SoundLibrary::PlayLiftOpen();
  doorRemaining_ = openDuration;
  doorStart_ = doorMaterial->GetFloat(kDoorValue);
}

void RunFlowController::Close() {
  if (std::exchange(closed_, true)) return;
  doorAnimator->SetTrigger("Close");
  PlayerCharacter::Instance()->hub->CameraShake.TryActivateWith(viewEffect);
  SoundLibrary::PlayLiftClose();
  doorRemaining_ = closeDuration;
  // Read from the material rather than assumed, so a door that is still moving turns back from
  // where it is.
  doorStart_ = doorMaterial->GetFloat(kDoorValue);
}

void RunFlowController::StepDoor() {
  if (doorRemaining_ <= 0) return;
  // Plain game time: haste makes the rides quicker, but not the door.
  doorRemaining_ = std::max(doorRemaining_ - Time::deltaTime, 0.f);
  const float duration = closed_ ? closeDuration : openDuration;
  const float target = closed_ ? 0 : kOpenDoor;
  // The ease takes the time gone by, the start and the change. With 0.5 s left of 2 s it is asked
  // for 1.5 s, and with nothing left for the whole duration.
  doorMaterial->SetFloat(kDoorValue, TweenUtility::Ease(duration - doorRemaining_, doorStart_,
                                                        target - doorStart_, duration, doorEasing));
}

}  // namespace halvorn
