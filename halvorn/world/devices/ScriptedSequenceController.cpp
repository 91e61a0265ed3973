/*
 * Holds the player before a device until he has entered each stage of random signs, then frees
 * what it guards. The calls of its probe settle inRange_, and Update does the work from there:
 * Work locks him and brings the row, ReadSigns turns a button into a sign, and Enter marks it,
 * fails or completes the stage. A row goes from row_ to fadingRow_ when its stage is done or
 * failed, and to leavingRow_ when he lets go. Letting go costs him the signs of this stage, a
 * wrong sign all stages.
 */
#include "halvorn/world/devices/ScriptedSequenceController.h"

#include <algorithm>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/prompts/AimProbe.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ScriptedSequenceController,
         FIELDS(probeValue, stageLengths, successSoundEvent, stageTrigger, failTrigger,
                resetTrigger, slideObject, slideFrom, slideTo, hideOnSuccess, guardedProbes),
         CALLS(ShowPrompt, HidePrompt, Press, Arrive, Leave))

constexpr int kSigns = 4;
constexpr int kMostSigns = 12;        ///< that fit on the screen
constexpr float kInputDelay = 0.09f;  // seconds
constexpr float kFarAway = 70;        ///< metres; a solved one closes again

// The signs are drawn only here, so after a failure or a Reset he meets the same ones again.
void ScriptedSequenceController::Awake() {
  for (const int length : stageLengths) {
    auto& signs = sequences_.emplace_back();
    // A length of 15 gives 12 signs. One of 0 or less gives none, and that stage is dropped below,
    // as Enter and NextSign index a sequence without asking whether it is empty.
    for (int i = 0; i < std::min(length, kMostSigns); ++i)
      signs.push_back(Random::Range(0, kSigns));
  }
  std::erase_if(sequences_, [](const auto& signs) { return signs.empty(); });
  if (sequences_.empty()) Log::Error("Without stageLengths nobody can ever open it", this);
  probe_ = GetComponentInChildren<AimProbe>();
  animator_ = GetComponent<Animator>();
  body_ = GetComponentInChildren<DamageableBody>();
  if (probe_) {
    probe_->nearRange = probeValue;
    probe_->condition = Bind<&ScriptedSequenceController::IsWithinReach>(this);
  }
  SetGuarded(true);
}

// Its own probe and the guarded ones are on by turns: he can use either the device or what lies
// behind it.
void ScriptedSequenceController::SetGuarded(bool guarded) {
  if (probe_) probe_->SetEnabled(guarded);
  if (body_) body_->invulnerable = guarded;
  for (AimProbe& probe : Alive(guardedProbes)) probe.SetEnabled(!guarded);
}

void ScriptedSequenceController::SetTrigger(const std::string& name) {
  if (animator_ && !name.empty()) animator_->SetTrigger(name);
}

// ---- Who stands before it ----------------------------------------------------------------------

/// From any side of it, but not through a wall or the floor of the storey above.
bool ScriptedSequenceController::IsWithinReach() {
  constexpr Vector3 kTop = Vector3::Up * 1.9f;
  const Vector3 eye = PlayerCharacter::Instance()->cameraRig->transform->Position();
  // Once he is engaged the line no longer counts, so a moving camera can't throw him out halfway.
  return engaged_ || !SceneObjectUtility::IsLineBlocked(transform->Position() + kTop, eye);
}

void ScriptedSequenceController::ShowPrompt() {
  // While he works the text belongs to Work, and a row that still fades holds the prompt back
  // until it is released.
  if (engaged_ || HasText() || !fadingRow_.empty() || IsSolved()) return;
  const auto item = GetComponentInParent<WorldItem>();
  if (const auto guard = item ? item->Guard() : nullptr) {  // its signs would open it in vain
    const auto term = Localizer::Translate("{0} protects it", kHudTexts);
    return ShowPlainPrompt()->SetText(Format(term, guard->GetLocalizedName()));
  }
  const auto text =
      SaveManager::Options().HoldOrPress("Hold to enter the signs", "Enter the signs");
  ShowTextPrompt()->SetText(Localizer::Translate(text, "Controls"));
}

/// Where a press counts as held, only the next one can let him go.
void ScriptedSequenceController::Press() {
  // The first press finds inRange_ true and lets him go; hasLetGo_ then stops Arrive from taking
  // him back in the next frame. Another press finds inRange_ false and clears hasLetGo_, so Arrive
  // can take him again.
  hasLetGo_ = inRange_;
  if (hasLetGo_) Disengage();
}

/// Whoever jumps lands first: it holds him where he is.
void ScriptedSequenceController::Arrive() {
  const auto player = PlayerCharacter::Instance();
  // The ground counts only for the beginning: who is engaged already stays in range without it.
  inRange_ = !hasLetGo_ && !IsSolved() && (engaged_ || (player && player->motor->Grounded()));
}

void ScriptedSequenceController::Leave() {
  hasLetGo_ = false;
  if (engaged_ || inRange_) Disengage();
}

// Keeps stage_ but sets symbolIndex_ back, so he goes on with the same stage from its first sign.
// May be called when nothing is going on: control is unlocked only if engaged_ was set, and an
// empty row_ leaves leavingRow_ as it is.
void ScriptedSequenceController::Disengage() {
  const auto player = PlayerCharacter::Instance();
  if (std::exchange(engaged_, false) && player) player->UnlockControl();
  if (!row_.empty()) {
    Release(leavingRow_);
    leavingRow_ = std::exchange(row_, {});
    leaveTime_ = Time::unscaledTime;
  }
  symbolIndex_ = 0;
  inRange_ = false;
  HidePrompt();
}

/// It falls asleep, or the level goes.
void ScriptedSequenceController::OnDisable() {
  // Has to come first, as it moves row_ to leavingRow_. Both rows then go at once, since no Update
  // follows to fade them.
  Disengage();
  Release(leavingRow_);
  Release(fadingRow_);
  fadeEndTime_ = 0;
}

void ScriptedSequenceController::Release(Row& row) {
  for (Image& sign : Alive(row)) {
    sign.gameObject->SetActive(false);  // the next ones take its place at once
    Destroy(Ref<Object>(sign.gameObject));
  }
  row.clear();
}

void ScriptedSequenceController::UpdateLeavingRow() {
  constexpr float kTime = 0.15f;  // seconds
  // In real time: 0.06 s after he let go it is 1 - 0.06 / 0.15 = 0.6, and from 0.15 s on the row
  // is released.
  const float alpha = 1 - (Time::unscaledTime - leaveTime_) / kTime;
  if (alpha <= 0) return Release(leavingRow_);
  // The smaller value wins, so a sign that was fainter already doesn't light up again.
  for (Image& sign : Alive(leavingRow_)) sign.color.a = std::min(sign.color.a, alpha);
}

// ---- Entering signs ----------------------------------------------------------------------------

void ScriptedSequenceController::Update() {
  UpdateLeavingRow();
  if (inRange_) Work();
  // As long as a row fades, the question whether he is far enough away for a Reset waits too.
  if (fadeEndTime_ != 0) {
    if (Time::unscaledTime <= fadeEndTime_) return;
    Release(fadingRow_);
    fadeEndTime_ = 0;
  }
  if (!IsSolved() || !body_) return;
  const auto player = PlayerCharacter::Instance();
  if (player && !player->outOfPlay &&
      Vector3::Distance(player->transform->Position(), transform->Position()) > kFarAway)
    Reset();
}

void ScriptedSequenceController::Work() {
  const auto hud = HudManager::Instance();
  const auto player = PlayerCharacter::Instance();
  // Has to be asked before the row is released below. A wrong sign makes him wait until the fade
  // ends; a finished stage only for kInputDelay, after which its row goes early to make room for
  // the next.
  const bool hasFailed = !fadingRow_.empty() && !fadeAfterSuccess_;
  lastEngageTime_ = Time::unscaledTime;  // also then, as he may go on too early
  if (!hud || !player) return HidePrompt();
  engaged_ = true;
  player->LockControl();  // the signs that he still presses after a wrong one don't walk him away
  if (hasFailed && Time::unscaledTime <= fadeEndTime_) return HidePrompt();
  // Elsewhere he may let go as soon as something happens. Whoever needn't hold it can't walk away
  // before the next press.
  const auto text =
      SaveManager::Options().HoldOrPress("Keep holding, and press these directions in turn",
                                         "Leave, or press these directions in turn");
  ShowTextPrompt()->SetText(Localizer::Translate(text, "Controls"));
  if (Time::unscaledTime < nextInputTime_) return;  // he sees what he has done
  Release(fadingRow_);
  fadeEndTime_ = 0;
  // He came back before the old row had faded. It is of the same stage, and its plain colour
  // brings back full strength and wipes out the marks, as symbolIndex_ is 0 again.
  if (row_.empty() && !leavingRow_.empty()) {
    row_ = std::exchange(leavingRow_, {});
    for (Image& sign : Alive(row_)) sign.color = hud->palette.sequence;
  }
  if (row_.empty()) row_ = hud->BuildIconRow(sequences_[stage_]);
  ReadSigns();
}

void ScriptedSequenceController::ReadSigns() {
  using enum InputActionId;
  // The place in this table is the number of the sign: 0 left, 1 up, 2 right, 3 down. BuildIconRow
  // gets the same numbers, so the order can't be changed here alone.
  constexpr InputActionId kButtons[kSigns][2] = {{SelectLeft, NavigateLeft},
                                                 {SelectUp, NavigateUp},
                                                 {SelectRight, NavigateRight},
                                                 {SelectDown, NavigateDown}};
  // Ends with the first button found, so two pressed in one frame count as one sign.
  for (int sign = 0; sign < kSigns; ++sign)
    for (const InputActionId button : kButtons[sign])
      if (InputManager::GetWayDown(button)) return Enter(sign);
}

void ScriptedSequenceController::Enter(int sign) {
  const std::vector<int>& signs = sequences_[stage_];
  if (signs[symbolIndex_] != sign) return Fail();
  row_[symbolIndex_]->color = HudManager::Instance()->palette.sequenceCorrect;
  nextInputTime_ = Time::unscaledTime + kInputDelay;
  // In a stage of 3 signs the third right one makes it 3, which is no valid index; CompleteStage
  // sets it back to 0 through Disengage.
  if (++symbolIndex_ < static_cast<int>(signs.size())) return SoundLibrary::PlayMenuStep();
  CompleteStage();
  // Only now, as CompleteStage has raised stage_: of three stages it is solved at 3.
  if (IsSolved()) Solve();
}

void ScriptedSequenceController::CompleteStage() {
  SetTrigger(stageTrigger);
  ++stage_;
  if (IsSolved()) finish_ = StartCoroutine(FinishAnimation());
  // Empties row_ before Disengage, which would otherwise fade it as one that he had left.
  FadeRow(true);
  Disengage();
  // Disengage has cleared it. Set again, it lets the next Update go on with the next stage without
  // waiting for Arrive.
  inRange_ = !IsSolved();
  SoundLibrary::PlayStageDone(gameObject);
}

void ScriptedSequenceController::Fail() {
  FadeRow(false);
  SoundLibrary::PlayDenied(gameObject);
  Disengage();
  // In the first stage the animator hasn't moved yet, so there is nothing to set back.
  if (std::exchange(stage_, 0) > 0) SetTrigger(failTrigger);
}

void ScriptedSequenceController::FadeRow(bool success) {
  const auto hud = HudManager::Instance();
  const HudPalette& palette = hud->palette;
  // There is room for one fading row, and an older one would stay on the screen once its list was
  // overwritten.
  Release(fadingRow_);
  fadingRow_ = std::exchange(row_, {});
  for (Image& sign : Alive(fadingRow_))
    sign.color = success ? palette.stageDone : palette.stageFailed;
  fadeEndTime_ = Time::unscaledTime + hud->sequenceHoldTime;
  fadeAfterSuccess_ = success;
}

void ScriptedSequenceController::Solve() {
  SetGuarded(false);
  SoundLibrary::PlayUnlock(gameObject);
  SoundEventManager::PostEvent(successSoundEvent, gameObject);
  ShowGuarded(false);
}

// Back to the first stage with everything guarded, for a solved device that he has left far
// behind.
void ScriptedSequenceController::Reset() {
  stage_ = 0;
  SetGuarded(true);
  ShowGuarded(true);
  Disengage();
  // FinishAnimation may still wait for a state, and would push the animator on after it was set
  // back. A stage trigger that is still pending is cleared for the same reason.
  StopCoroutine(finish_);
  if (animator_) animator_->ResetTrigger(stageTrigger);
  SetTrigger(resetTrigger);
}

// ---- How it looks ------------------------------------------------------------------------------

void ScriptedSequenceController::ShowGuarded(bool guarded) {
  for (Component& hidden : Alive(hideOnSuccess)) hidden.gameObject->SetActive(guarded);
  if (slideObject) StartCoroutine(guarded ? Slide(slideTo, slideFrom) : Slide(slideFrom, slideTo));
}

// Takes one second of game time, from -6.5 over -18.25 at half time to -30 with the default
// places. The time is cut off at 1, so the last step ends exactly at its goal; the object is asked
// for again in each frame, as it may be gone by then.
Routine ScriptedSequenceController::Slide(float from, float to) {
  for (float time = 0; time < 1 && slideObject;) {
    time += Time::deltaTime;
    Vector3 place = slideObject->transform->LocalPosition();
    place.z = TweenUtility::EaseInOutQuad(Mathf::Min(time, 1.f), from, to - from, 1);
    slideObject->transform->SetLocalPosition(place);
    co_await NextFrame();
  }
}

/// Its animation has three stages, however many there are: those that are left follow by
/// themselves.
Routine ScriptedSequenceController::FinishAnimation() {
  constexpr const char* kStates[] = {"First", "Second"};
  // CompleteStage has already set the trigger for the last stage. With one stage this starts at 0
  // and adds two more, after First and after Second; with two it adds one, with three or more
  // none.
  for (std::size_t reached = sequences_.size() - 1; reached < std::size(kStates); ++reached) {
    while (animator_ && !animator_->GetCurrentState().IsName(kStates[reached]))
      co_await NextFrame();
    SetTrigger(stageTrigger);
  }
}

}  // namespace halvorn
