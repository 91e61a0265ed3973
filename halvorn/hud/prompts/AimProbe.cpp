/*
 * Lets the player use something by looking at it and pressing a button. Each frame a probe checks
 * whether it can be used, then enters the contest for the one looked at most. The one that answers
 * fires its events, shows its prompt and reads the button, while the others clear theirs. The
 * contest is shared through rivals and decided a frame later, so the order in which the probes
 * update doesn't matter.
 */
#include "halvorn/hud/prompts/AimProbe.h"

#include <algorithm>
#include <array>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"

namespace halvorn {

DESCRIBE(AimProbe,
         FIELDS(onShown, onUse, onHold, onIdle, onHidden, range, nearRange, requireOnScreen,
                activeWhileHalted, boundsCollider, screenPoints, showPromptA, showPromptB,
                preferPromptB, promptTerm, promptEndsWithUse),
         CALLS(ClearHighlight))

/// Who would like to answer in a frame. The best of them does, in the next.
struct Rivals {
  int frame = 0;
  Ref<AimProbe> best, answers;
  float least = 0;            ///< degrees between the best one and the way he looks
  bool stillAnswers = false;  ///< whoever does would go on
  float since = 0;            ///< real time at which he began to
};
static Static<Rivals> rivals;

bool AimProbe::IsLookedAtMost() {
  // The first probe to ask in a frame closes the last round: its best becomes the one that
  // answers, and the entries start afresh.
  if (std::exchange(rivals->frame, Time::frameCount) != Time::frameCount) {
    constexpr float kLeast = 0.25f;  // seconds for which each answers, or prompts would flicker
    // Whoever didn't enter the last round, as it could no longer be used, gives way without
    // waiting.
    const bool stays = rivals->stillAnswers && Time::unscaledTime < rivals->since + kLeast;
    if (rivals->best != rivals->answers && !stays) {
      rivals->answers = rivals->best;
      rivals->since = Time::unscaledTime;
    }
    rivals->best = {};
    rivals->stillAnswers = false;
    rivals->least = Mathf::kInfinity;
  }
  const auto player = PlayerCharacter::Instance();
  const Transform& eye = *player->cameraRig->transform;
  float angle = Vector3::Angle(eye.Forward(), transform->Position() - eye.Position());
  constexpr float kStay = 0.8f;  // whoever answers gives way only to what is clearly nearer
  if (rivals->answers.Get() == this) {
    rivals->stillAnswers = true;
    // At 10 degrees it counts as 8, so another has to be below 8 to win. While controls are
    // locked, -1 is below every real angle.
    angle = player->IsControlLocked() ? -1 : angle * kStay;  // it holds him: he may look about
  }
  // Angles end at 180, so at 5 degrees this one counts as 185 and loses to another at 90.
  if (onlyTells) angle += 180;
  if (angle < rivals->least) {
    rivals->least = angle;
    rivals->best = this;
  }
  return rivals->answers.Get() == this;
}

void AimProbe::Start() {
  const bool isShown = showPromptA || showPromptB;
  if (isShown && promptTerm.empty())
    Log::Error("Its prompt says nothing without a promptTerm", this);
  if (!isShown && !promptTerm.empty())
    Log::Error("Its promptTerm isn't shown without showPromptA", this);
}

void AimProbe::Update() {
  if (!CanBeUsed() || !IsLookedAtMost()) return ClearHighlight();
  // Only the first frame sounds, as active_ is still false; onShown is invoked in each.
  if (!active_) SoundEventManager::PostEvent("Prompt", gameObject);
  onShown.Invoke();
  active_ = true;
  UpdatePrompt();
  ReadButton();
}

void AimProbe::ClearHighlight() {
  interacting_ = used_ = false;
  // Update calls this every frame in which the probe doesn't answer, but onHidden is told only
  // once.
  if (!std::exchange(active_, false)) return;
  onHidden.Invoke();
  HidePrompt();
}

// What can be used stays so a little beyond its limits, or it would flicker there.
constexpr float kStayRange = 0.2f;    // metres
constexpr float kStayMargin = 0.03f;  // of the picture
constexpr float kStayTime = 0.2f;     // seconds; somebody may pass between

bool AimProbe::CanBeUsed() {
  const auto player = PlayerCharacter::Instance();
  const auto loader = SceneLoader::Instance();
  if (!player || player->IsDead() || (loader && loader->HidesAll())) return false;
  const float distance = Vector3::Distance(transform->Position(), player->transform->Position());
  const float reach = active_ ? range + kStayRange : range;
  if (distance >= reach || !MenuPage::IsAtRoot() || InputManager::IsConsoleOpen()) return false;
  if (!activeWhileHalted && !LevelManager::CanAct()) return false;
  const auto lift = RunFlowController::Instance();
  if ((lift && lift->IsActive()) || !ConditionHolds()) return false;
  // Within nearRange it counts as seen wherever he looks, and even with something in between.
  const bool isSeen = !requireOnScreen || distance < nearRange || IsInView();
  if (isSeen) seenTime_ = Time::unscaledTime;
  // The respite is for the view alone: distance, menus, death and the rest end it at once.
  return isSeen || (active_ && Time::unscaledTime < seenTime_ + kStayTime);
}

bool AimProbe::IsInView() const {
  const auto IsOnScreen = [this](Vector3 point, float margin) {
    // Once active, a margin of 0.15 becomes 0.12.
    return OffscreenIndicatorManager::IsOnScreen(point, active_ ? margin - kStayMargin : margin);
  };
  const Vector3 eye = PlayerCharacter::Instance()->cameraRig->transform->Position();
  // One line to its own position decides for all the points below.
  if (SceneObjectUtility::IsLineBlocked(transform->Position(), eye)) return false;
  if (boundsCollider) {
    const Bounds bounds = boundsCollider->WorldBounds();
    const Vector3 least = bounds.Min(), most = bounds.Max();
    const std::array corners{least, Vector3(most.x, least.y, least.z),
                             Vector3(least.x, most.y, least.z), most};
    // A single corner within the margin is enough.
    return std::any_of(corners.begin(), corners.end(),
                       [&](Vector3 corner) { return IsOnScreen(corner, 0.15f); });
  }
  if (screenPoints.empty()) return IsOnScreen(transform->Position(), 0.3f);
  return std::any_of(screenPoints.begin(), screenPoints.end(), [&](const Ref<Transform>& point) {
    return point && IsOnScreen(point->Position(), 0.15f);
  });
}

void AimProbe::UpdatePrompt() {
  if (!showPromptA && !showPromptB) return;
  // used_ lasts until ClearHighlight, so the prompt comes back only once the probe has been left
  // and found again.
  if (promptEndsWithUse && used_) return HidePrompt();
  const auto prompt = preferPromptB || !showPromptA ? ShowPlainPrompt() : ShowTextPrompt();
  const std::string& language = Localizer::CurrentLanguage();
  // Translated anew only when the term or the language changes, not each frame.
  if (told_.term != promptTerm || told_.language != language)
    told_ = {promptTerm, language, Localizer::Translate(promptTerm, "Controls")};
  prompt->SetText(told_.text);
}

void AimProbe::ReadButton() {
  // A press during the cooldown isn't lost entirely: it falls through to the next check and counts
  // as holding.
  if (InputManager::GetButtonDown(InputActionId::Interact) &&
      Time::unscaledTime > nextInteractTime_) {
    nextInteractTime_ = Time::unscaledTime + interactCooldown;
    interacting_ = used_ = true;
    return onUse.Invoke();
  }
  if (InputManager::GetButton(InputActionId::Interact)) return onHold.Invoke();
  // With this option one press goes on as a hold after the button is let go, until the highlight
  // is cleared.
  if (interacting_ && SaveManager::Options().interactHoldAfterUse) return onHold.Invoke();
  interacting_ = false;
  onIdle.Invoke();
}

}  // namespace halvorn
