#include "halvorn/hud/captions/OverlayCaptionPanel.h"

#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(OverlayCaptionPanel,
         FIELDS(mainGroup, panel, titleText, lineText, plainMode, openSoundSource, openSoundVolume,
                fadeTime, openTime, openHold, minLineTime, charTime))

void OverlayCaptionPanel::Awake() {
  SingletonBehaviour::Awake();
  if (panel) fullSize_ = panel->SizeDelta();
  ResetPanels();
}

void OverlayCaptionPanel::ResetPanels() {
  sequence = {};
  if (titleText) titleText->text.clear();
  if (lineText) lineText->text.clear();
  SetOpenness(0);
  if (!std::exchange(pausesGame_, false)) return;
  if (const auto pause = PauseController::Instance()) pause->RemovePauser(this);
}

void OverlayCaptionPanel::ShowOverlay(Ref<CaptionSequence> next, bool pauseGame, bool force) {
  if (!next || CheatCommands::overlaysDisabled) return;
  if (sequence && !pauseGame && !force) {
    queued_ = next;
    return;
  }
  if (const auto saves = SaveManager::Instance()) {
    auto& seen = saves->profile.seenEncounterNames;
    if (!std::ranges::count(seen, next->Name())) seen.push_back(next->Name());
  }
  sequence = next;
  line_ = 0;
  if (titleText) titleText->text = next->GetTitle();
  if (lineText) lineText->text.clear();
  Enter(Stage::Delay);
  if (const auto sound = AudioStateController::Instance()) sound->SetPanelState();
  StopAllCoroutines();
  if (openSoundSource && !plainMode) StartCoroutine(FadeOpenSound());
  if (!pauseGame) return;
  pausesGame_ = true;
  if (const auto pause = PauseController::Instance()) pause->AddPauser(this);
}

void OverlayCaptionPanel::Update() {
  WatchSuspension();
  if (suspended_) return;
  if (!sequence) {
    if (queued_) ShowOverlay(std::exchange(queued_, {}), false, false);
    return;
  }
  timer_ += Time::unscaledDeltaTime;
  switch (stage_) {
    case Stage::Delay:
      if (timer_ > sequence->startDelay) Enter(Stage::Opening);
      return;
    case Stage::Opening:
      SetOpenness(openTime > 0 ? timer_ / openTime : 1);
      if (timer_ >= openTime + openHold) StartLine();
      return;
    case Stage::Typing:
      return Type();
    case Stage::Waiting:
      if (MayGoOn(sequence->lines[line_])) NextLine();
      return;
    case Stage::Closing:
      SetOpenness(openTime > 0 ? 1 - timer_ / openTime : 0);
      if (timer_ >= openTime) Close();
      return;
  }
}

/// A menu or a loading scene covers it.
void OverlayCaptionPanel::WatchSuspension() {
  const auto tracker = FirstEncounterTracker::Instance();
  suspended_ = tracker && tracker->suspended;
  if (mainGroup) mainGroup->SetAlpha(sequence && !suspended_);
}

void OverlayCaptionPanel::Enter(Stage stage) {
  stage_ = stage;
  timer_ = 0;
}

void OverlayCaptionPanel::StartLine() {
  if (line_ >= static_cast<int>(sequence->lines.size())) return Enter(Stage::Closing);
  visible_ = 0;
  charFactor_ = 1;
  if (lineText) {
    lineText->text = sequence->GetLineText(line_);
    lineText->maxVisibleCharacters = 0;
  }
  Enter(Stage::Typing);
}

/// A long frame shows several letters.
void OverlayCaptionPanel::Type() {
  const auto orOne = [](float factor) { return factor > 0 ? factor : 1; };
  const float each =
      charTime / (orOne(sequence->lines[line_].speed) * orOne(sequence->speedFactor) *
                  orOne(CheatCommands::captionSpeedFactor));
  while (stage_ == Stage::Typing && timer_ > each * charFactor_) {
    timer_ -= each * charFactor_;
    TypeLetter();
  }
}

void OverlayCaptionPanel::TypeLetter() {
  const int length = lineText ? lineText->CharacterCount() : 0;
  if (++visible_ >= length) {
    if (lineText) lineText->maxVisibleCharacters = length;
    return Enter(Stage::Waiting);
  }
  lineText->maxVisibleCharacters = visible_;
  const std::string& text = lineText->text;
  const bool isPause = visible_ <= static_cast<int>(text.size()) &&
                       std::string_view("!,.:?").find(text[visible_ - 1]) != std::string_view::npos;
  charFactor_ = isPause ? 10 : 1;
}

bool OverlayCaptionPanel::MayGoOn(const CaptionLine& line) const {
  const float stay = minLineTime * (line.minTimeFactor == 0 ? 1 : line.minTimeFactor);
  const auto tracker = FirstEncounterTracker::Instance();
  return timer_ > stay && (plainMode || line.waitKey.empty() || !tracker ||
                           std::ranges::count(tracker->markedKeys, line.waitKey));
}

void OverlayCaptionPanel::NextLine() {
  ++line_;
  StartLine();
  if (stage_ == Stage::Closing && sequence->followUp) queued_ = sequence->followUp;
}

void OverlayCaptionPanel::Close() {
  const std::string endKey = sequence->endKey;
  ResetPanels();
  if (const auto sound = AudioStateController::Instance()) sound->ResetPanelState();
  if (!endKey.empty()) FirstEncounterTracker::MarkSeen(endKey);
}

/// Waits while a menu covers the panel.
Routine OverlayCaptionPanel::FadeOpenSound() {
  openSoundSource->Play();
  for (float elapsed = 0; elapsed < fadeTime;) {
    const float volume = TweenUtility::EaseInOutCubic(elapsed / fadeTime, 1, -1, 1);
    openSoundSource->volume = suspended_ ? 0 : openSoundVolume * volume;
    co_await NextFrame();
    if (!suspended_) elapsed += Time::unscaledDeltaTime;
  }
  openSoundSource->Stop();
}

void OverlayCaptionPanel::SetOpenness(float openness) {
  openness = std::clamp(openness, 0.f, 1.f);
  if (panel) panel->SetSizeDelta({fullSize_.x, fullSize_.y * Mathf::SmoothStep(0, 1, openness)});
}

}  // namespace halvorn
