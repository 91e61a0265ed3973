/*
 * Tells caption sequences line by line, as a chain of stages that Update drives: delay, opening,
 * then typing and waiting for each line, and closing. `sequence` is set while something is told,
 * `queued_` holds at most one more, and `timer_` counts unscaled seconds within the stage. Marking
 * a key can make a listener start another caption in the middle of a method, so the order of steps
 * matters around those calls. ApplyAnchor chooses place and full size; SetOpenness then sets how
 * much of the height is seen.
 */
#include "halvorn/hud/captions/OverlayCaptionPanel.h"

#include <algorithm>
#include <array>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Application.h"
#include "engine/base/Language.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Suggestion.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/CaptionPanel.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/start/PauseController.h"

namespace halvorn {

RECORD(OverlayEntry, key, root, picture, voice)
DESCRIBE(OverlayCaptionPanel,
         FIELDS(mainGroup, panel, frame, openGroup, titleText, lineText, captionPanel, overlays,
                overlayRoot, overlayPicture, backdropGroup, coverGroup, noiseImage, coverAlpha,
                labelGroup, labelText, lineImage, normalAnchor, pausedAnchor, alternateAnchor,
                pausedGroup, coveredGroup),
         FIELDS(plainMode, voiceSource, openSoundSource, openSoundVolume, easeType, fadeTime,
                openTime, fastClose, openHold, minLineTime, readTime, charTime),
         MUST_HAVE(titleText, lineText, panel, lineImage))

constexpr float kNoiseInterval = 0.075f;  // seconds

static void LogIfAsked(std::string_view what, std::string_view name = {}) {
  if (GameSettings::Debug().logCaptions) Log::Info(Text("Captions: ", what, name));
}

static void SetAlpha(const Ref<CanvasGroup>& group, float alpha) {
  if (group) group->SetAlpha(alpha);
}

void OverlayCaptionPanel::Awake() {
  SingletonBehaviour::Awake();
  // Measured before ResetPanels folds the panel up. The height is the least that a caption gets,
  // and the edges are what it needs around its text: a panel of 120 with a text box of 90 leaves
  // 30.
  if (panel) fullSize_ = panel->Size();
  height_ = fullSize_.y;
  if (panel && lineText) lineEdges_ = height_ - RectTransform::Of(*lineText)->Height();
  Localizer::LanguageChanged.AddListener(Bind<&OverlayCaptionPanel::Translate>(this),
                                         {.alwaysActive = true});
  ResetPanels();
}

// ---- The whole ---------------------------------------------------------------------------------

void OverlayCaptionPanel::ResetPanels() {
  queued_ = {};
  ClearTexts();
  StopPausing();
  StopAllCoroutines();
  if (voiceSource) voiceSource->Stop();
  if (openSoundSource) openSoundSource->Stop();
  if (captionPanel) captionPanel->Hide();
  SetSpeaker("");
  // Has to read the openness before the next line clears it. From 0 ShowOverlay still waits its
  // full gap; from infinity the gap comes out as none.
  timer_ = openness_ > 0 ? 0 : Mathf::kInfinity;  // the next one keeps apart from what was seen
  SetOpenness(0);
  if (const auto sound = AudioStateController::Instance()) sound->EndCaption();
}

/// Music steps back for captions, and outlives them.
void OverlayCaptionPanel::OnDestroy() {
  SingletonBehaviour::OnDestroy();
  if (const auto sound = AudioStateController::Instance()) sound->EndCaption();
}

void OverlayCaptionPanel::ClearTexts() {
  sequence = {};
  for (const Ref<Label>& text : {titleText, lineText, labelText})
    if (text) text->text.clear();
  SetAlpha(labelGroup, 0);
  ShowPause(false);
}

void OverlayCaptionPanel::StopPausing() {
  // Both ResetPanels and Close come here; the exchange makes sure that the pauser is taken back
  // once, and only if it was added.
  if (!std::exchange(pausesGame_, false)) return;
  if (const auto pause = PauseController::Instance()) pause->RemovePauser(this);
}

void OverlayCaptionPanel::ShowOverlay(Ref<CaptionSequence> next, bool pauseGame, bool force) {
  if (!next) return;
  if (CheatCommands::overlaysDisabled || !isActiveAndEnabled()) {  // what waits for them goes on
    for (const CaptionLine& line : next->lines) {
      line.MarkFirstKeySeen();
      line.MarkSecondKeySeen();
      line.MarkThirdKeySeen();
    }
    return;
  }
  // There is one place in the queue, so a later caption replaces an earlier one that still waits.
  // One that pauses or is forced breaks off what is being told instead.
  if (sequence && !pauseGame && !force) {
    queued_ = next;
    return;
  }
  LogIfAsked("shows ", next->Name());
  const Ref<RectTransform> before = anchor_;
  ClearTexts();
  sequence = next;
  line_ = 0;
  if (titleText) titleText->text = next->GetTitle();
  SetSpeaker(next->titleKey);
  StopAllCoroutines();
  if (voiceSource) voiceSource->Stop();
  if (const auto sound = AudioStateController::Instance()) sound->BeginCaption();
  // It stays away for a moment after the last one has closed, or it would blink.
  constexpr float kApart = 0.2f;  // seconds
  // Close sets the timer to 0 and it runs on while nothing is told. If the last caption closed
  // 0.05 seconds ago, 0.15 are left; the timer then starts at -0.15, and WatchSuspension keeps the
  // panel unseen while it is negative.
  const float early = openness_ > 0 ? 0 : std::max(0.f, kApart - timer_);
  if (early > 0) SetAlpha(mainGroup, 0);  // else what it brings would be seen until it is away
  Enter(Stage::Delay);
  // After Enter, which sets the timer to 0.
  timer_ = -early;
  PrepareLine();
  // Needs `sequence` and `line_` to be set, because the anchor's layout is sized for the lines
  // that are to come.
  pauseGame ? ApplyPausedLayout() : ApplyPlayingLayout();
  SetOpenness(anchor_ == before ? openness_ : 0);  // elsewhere it grows anew
  if (!pauseGame) return;
  pausesGame_ = true;
  if (const auto pause = PauseController::Instance()) pause->AddPauser(this);
}

void OverlayCaptionPanel::SetSpeaker(const std::string& title) {
  const OverlayEntry* speaker = nullptr;
  for (const OverlayEntry& entry : overlays) {
    // The first entry with this key speaks; a later one with the same key stays off. When none
    // matches, the backdrop is shown in place of a speaker.
    const bool speaks = entry.key == title && !speaker;
    if (speaks) speaker = &entry;
    if (entry.root) entry.root->SetActive(speaks);
  }
  if (overlayRoot) overlayRoot->SetActive(speaker);
  SetAlpha(backdropGroup, speaker ? 0 : 1);
  SetAlpha(coverGroup, speaker && !plainMode ? 1 : 0);
  if (speaker && overlayPicture) overlayPicture->sprite = speaker->picture;
}

void OverlayCaptionPanel::Update() {
  WatchSuspension();
  // Returns before the timer moves and before the reported keys are cleared: every stage stands
  // still, and a key reported meanwhile still counts in the first frame afterwards.
  if (suspended_) return;
  if (!sequence && queued_) ShowOverlay(std::exchange(queued_, {}));
  if (sequence) {
    MoveNoise();
    FollowPages();
    FollowDevice();
    ReadInput();
  }
  // A key counts for one pass of ReadInput. One reported after this point, even by a line that
  // finishes below, is kept for the next frame.
  reportedKeys_.clear();
  timer_ += Time::unscaledDeltaTime;
  if (!sequence) return;
  switch (stage_) {
    case Stage::Delay:
      // A negative start adds to the delay: from -0.15 with a delay of 0.5 it takes 0.65 seconds.
      if (timer_ <= sequence->startDelay) return;
      if (openSoundSource && !plainMode) StartCoroutine(AudioFadeRoutine());
      if (coverGroup && !plainMode)
        TweenUtility::FadeCanvasGroupDelayed(this, coverGroup, fadeTime, openTime, coverAlpha);
      return Enter(Stage::Opening);
    case Stage::Opening:
      // It may be open already for what was told before.
      SetOpenness(openTime > 0 ? std::max(openness_, timer_ / openTime) : 1);
      if (timer_ >= openTime + openHold) StartLine();
      return;
    case Stage::Typing:
      return Type();
    case Stage::Waiting:
      // With a reading time of 4 seconds the caption counts as seen after 2, so whoever leaves in
      // the second half isn't told it again.
      if (IsLast(*CurrentLine()) && timer_ > ReadingTime(*CurrentLine()) / 2) Remember();
      if (MayGoOn(*CurrentLine())) return NextLine();
      TellIfStuck(*CurrentLine());
      return;
    case Stage::Closing:
      // Taking the smaller one keeps a panel that was only partly open, or folded up by
      // FollowPages, from springing open as it closes.
      SetOpenness(openTime > 0 ? std::min(openness_, 1 - timer_ / CloseDuration()) : 0);
      if (timer_ >= CloseDuration()) Close();
      return;
  }
}

/// A menu or a loading scene covers it, or the player looks into another window.
void OverlayCaptionPanel::WatchSuspension() {
  const auto tracker = FirstEncounterTracker::Instance();
  const bool isSuspended = (tracker && tracker->IsSilent()) || !Application::isFocused;
  if (mainGroup) {
    constexpr float kFade = 0.05f;  // seconds
    // Being away differs from being suspended: the panel is unseen, but its stages run on.
    const bool isAway = (stage_ == Stage::Delay && timer_ < 0) || Time::unscaledTime < seenFrom_;
    const float alpha = sequence && !isSuspended && !isAway;
    mainGroup->FadeTowards(alpha, Time::unscaledDeltaTime / kFade);
  }
  // The fade above runs in each frame, what follows only in the one where the state changes.
  if (std::exchange(suspended_, isSuspended) == isSuspended) return;
  if (voiceSource) isSuspended ? voiceSource->Pause() : voiceSource->UnPause();
  if (captionPanel)
    isSuspended || IsAbovePage() ? captionPanel->HideTemporarily() : captionPanel->Restore();
  if (isSuspended) return;
  Translate();  // he may have chosen other keys meanwhile
  WaitForFades();
}

void OverlayCaptionPanel::MoveNoise() {
  noiseTimer_ += Time::unscaledDeltaTime;
  if (!noiseImage || noiseTimer_ <= kNoiseInterval) return;
  noiseTimer_ = 0;
  noiseImage->uvRect.x = looks_.Range(0.f, 1.f);
  noiseImage->uvRect.y = looks_.Range(0.f, 1.f);
}

/// A page opens or closes while somebody speaks.
void OverlayCaptionPanel::FollowPages() {
  // This is the anchor that no longer fits: the alternate one when no page is open, the normal one
  // when there is. A paused caption stands at neither and stays where it is.
  const auto& left = MenuPage::IsAtRoot() ? alternateAnchor : normalAnchor;
  if (!anchor_ || anchor_ != left) return;
  // The stage still runs out and reaches Close; Update merely keeps the openness at 0 until then.
  if (stage_ == Stage::Closing) return SetOpenness(0);  // or it would lie over what is there now
  ApplyPlayingLayout();
  SetOpenness(openness_);
  WaitForFades();
}

/// It comes in anew, once the page or the display has gone that was seen there.
void OverlayCaptionPanel::WaitForFades() {
  SetAlpha(mainGroup, 0);
  seenFrom_ = Time::unscaledTime + MenuPage::TweenTime;
}

/// Lines name keys, or the buttons of a controller, and show them.
void OverlayCaptionPanel::FollowDevice() {
  const bool usesJoystick = InputManager::IsUsingJoystick();
  if (std::exchange(usesJoystick_, usesJoystick) == usesJoystick) return;
  Translate();
  if (const CaptionLine* line = CurrentLine()) ShowImage(*line);
}

// ---- What hurries it ---------------------------------------------------------------------------

void OverlayCaptionPanel::ReportKey(std::string_view key) {
  // Only stored, and acted upon in ReadInput. Lines mark keys themselves while NextLine runs, and
  // going on from here would change the line under it.
  if (sequence) reportedKeys_.emplace_back(key);
}

/// The same key may do something on the way: Space jumps, and some use things with Return.
static bool IsAtWork() {
  using enum InputActionId;
  constexpr std::string_view kHands[] = {"Fire1", "Fire2", "Fire3", "Fire4", "UseGadget"};
  return std::ranges::any_of(std::array{Jump, Dash, Descend, Interact},
                             &InputManager::GetButtonDown) ||
         std::ranges::any_of(kHands, [](std::string_view action) {
           return InputManager::Player()->GetButtonDown(action);
         });
}

// The advance key works whether or not the line may be confirmed. Confirming works for lines that
// allow it, and for all lines while the caption pauses the game; then it doesn't matter what else
// the button does.
bool OverlayCaptionPanel::IsHurried(const CaptionLine& line) const {
  if (!line.advanceKey.empty() && std::ranges::count(reportedKeys_, line.advanceKey)) return true;
  if (!line.advanceByInput && !pausesGame_) return false;
  return InputManager::GetButtonDown(InputActionId::Confirm) && (pausesGame_ || !IsAtWork());
}

void OverlayCaptionPanel::ReadInput() {
  const CaptionLine* line = CurrentLine();
  if (!line || stage_ == Stage::Closing || !IsHurried(*line)) return;
  LogIfAsked("hurried at ", line->text);
  // It takes two steps to get past a line: the first shows all of it, the second leaves it. A line
  // that still waits for its key only loses its voice by the second.
  if (stage_ != Stage::Waiting) return ShowWholeLine();
  if (voiceSource) voiceSource->Stop();
  if (!IsDone(*line)) return;
  // The player may hurry on before half the reading time has passed, when Update hasn't remembered
  // it yet.
  if (IsLast(*line)) Remember();
  NextLine();
}

void OverlayCaptionPanel::ShowWholeLine() {
  // This also ends AudioFadeRoutine, which would have stopped the opening sound itself, and may
  // leave the cover short of its final alpha; so both are brought to their end here.
  StopAllCoroutines();
  if (openSoundSource) openSoundSource->Stop();
  SetAlpha(coverGroup, plainMode ? 0 : coverAlpha);
  SetOpenness(1);
  if (stage_ != Stage::Typing) StartLine();
  // Not an `else`: from the delay or the opening StartLine has just begun to type, and the line is
  // to be finished in the same call.
  if (stage_ == Stage::Typing) FinishTyping();
}

// ---- Lines -------------------------------------------------------------------------------------

const CaptionLine* OverlayCaptionPanel::CurrentLine() const {
  // A number past the last line means that all is told. StartLine takes the missing line as the
  // sign to close.
  const bool isThere = sequence && line_ < static_cast<int>(sequence->lines.size());
  return isThere ? &sequence->lines[line_] : nullptr;
}

void OverlayCaptionPanel::Enter(Stage stage) {
  stage_ = stage;
  timer_ = 0;
}

/// All but its text, which comes when it is typed.
void OverlayCaptionPanel::PrepareLine() {
  const CaptionLine* line = CurrentLine();
  if (!line) return;
  // Marking the key raises an event, and a listener may show another caption at once. `line` would
  // then belong to the former one.
  const Ref<CaptionSequence> before = sequence;
  line->MarkFirstKeySeen();
  if (sequence != before) return;  // something else is told then
  ShowBox();
  if (HasBox()) {
    // Taken from the queue once and kept, so that ShowImage can set it again when the device
    // changes. A line with a box that doesn't ask for it drops the one taken before.
    takenImage_ = line->useQueuedImage ? std::exchange(queuedImage, {}) : nullptr;
    ShowImage(*line);
  }
  if (HasBox() && labelText) labelText->text = ToUpper(sequence->GetLineLabel(line_));
  if (!captionPanel) return;
  line->HasPrompts() ? captionPanel->Show(*line) : captionPanel->Hide();
  if (IsAbovePage()) captionPanel->HideTemporarily();  // on a page its keys do something else
}

bool OverlayCaptionPanel::HasBox() const {
  return CurrentLine() && CurrentLine()->HasLabel() && !plainMode;
}

bool OverlayCaptionPanel::IsAbovePage() const {
  return alternateAnchor && anchor_ == alternateAnchor;
}

/// It stands on the panel, which lies at the edge of the screen above a page.
void OverlayCaptionPanel::ShowBox() const { SetAlpha(labelGroup, HasBox() && !IsAbovePage()); }

void OverlayCaptionPanel::ShowImage(const CaptionLine& line) {
  if (!lineImage) return;
  // The taken picture goes first, then the one for the device, then the line's own. Without any,
  // the picture's object is switched off.
  const Ref<Sprite> own = line.deviceImage.Current() ? line.deviceImage.Current() : line.image;
  lineImage->sprite = takenImage_ ? takenImage_ : own;
  lineImage->gameObject->SetActive(bool(lineImage->sprite));
}

void OverlayCaptionPanel::Speak(const CaptionLine& line) {
  const auto speaker = std::ranges::find(overlays, sequence->titleKey, &OverlayEntry::key);
  const Ref<AudioClip> own = speaker != overlays.end() ? speaker->voice : nullptr;
  const Ref<AudioClip> voice = line.voice ? line.voice : own;
  // A line with nothing to say returns before Stop, so the clip of the line before may play on.
  if (!voice || !voiceSource) return;
  voiceSource->Stop();
  voiceSource->clip = voice;
  LogIfAsked("speaks ", voice->Name());
  voiceSource->Play();
}

void OverlayCaptionPanel::StartLine() {
  const CaptionLine* line = CurrentLine();
  if (!line) return Enter(Stage::Closing);
  visible_ = 0;
  charFactor_ = 1;
  if (lineText) {
    lineText->text = sequence->GetLineText(line_);
    // The whole text is set at once and uncovered letter by letter, so the letters are counted on
    // the full line from the start.
    lineText->maxVisibleCharacters = 0;
  }
  Speak(*line);
  Enter(Stage::Typing);
}

float OverlayCaptionPanel::CharacterTime() const {
  const auto orOne = [](float factor) { return factor > 0 ? factor : 1; };
  const CaptionLine* line = CurrentLine();
  // At 0.03 seconds a letter, a speed of 2 makes it 0.015, and the factor of 10 after a comma
  // 0.15.
  return charFactor_ * charTime /
         ((line ? line->SpeedOrDefault() : 1) * orOne(sequence ? sequence->speedFactor : 1) *
          orOne(CheatCommands::captionSpeedFactor));
}

/// A long frame shows several letters.
void OverlayCaptionPanel::Type() {
  // The time is asked for anew after each letter, as punctuation changes it. With 0.1 seconds gone
  // and 0.03 a letter, three appear and 0.01 is carried over. The stage is checked because the
  // last letter ends the typing and resets the timer.
  while (stage_ == Stage::Typing && timer_ > CharacterTime()) {
    timer_ -= CharacterTime();
    TypeLetter();
  }
}

// Counts characters and not bytes, as the label does; a letter outside ASCII takes several bytes
// in the string.
static char32_t CharacterAt(std::string_view text, int place) {
  while (place-- > 0 && !text.empty()) TakeCharacter(text);
  return text.empty() ? U' ' : TakeCharacter(text);
}

void OverlayCaptionPanel::TypeLetter() {
  const int length = lineText ? lineText->CharacterCount() : 0;
  // The last letter comes with the whole text. An empty line, or no label at all, ends here at the
  // first call, before the label is used.
  if (++visible_ >= length) return FinishTyping();
  lineText->maxVisibleCharacters = visible_;
  const char32_t last = CharacterAt(lineText->text, visible_ - 1);
  charFactor_ = std::u32string_view(U"!,.:?").find(last) != std::u32string_view::npos ? 10 : 1;
}

void OverlayCaptionPanel::FinishTyping() {
  if (lineText) lineText->maxVisibleCharacters = Label::kWholeText;
  // Entered before the key is marked: a caption started by a listener sets its own stage, which
  // this would otherwise overwrite.
  Enter(Stage::Waiting);
  CurrentLine()->MarkSecondKeySeen();
}

/// The player has done what it asks for.
bool OverlayCaptionPanel::IsDone(const CaptionLine& line) const {
  const auto tracker = FirstEncounterTracker::Instance();
  // The list reaches back to when the tracker woke, so something done long before the line lets it
  // go at once.
  return plainMode || line.waitKey.empty() || !tracker ||
         std::ranges::count(tracker->markedKeys, line.waitKey);
}

/// Nobody does what is misspelt, and all else that is to be said waits behind it. Whoever takes his
/// time isn't at fault, though.
void OverlayCaptionPanel::TellIfStuck(const CaptionLine& line) const {
  constexpr float kLong = 60;  // seconds
  // True in the one frame that crosses the minute: at 60.01 with a frame of 0.016 the timer stood
  // at 59.994 before.
  const bool isNow = timer_ > kLong && timer_ - Time::unscaledDeltaTime <= kLong;
  if (!isNow || IsDone(line)) return;
  // There is a tracker here, since IsDone is true without one.
  const auto meant = Suggestion(line.waitKey, FirstEncounterTracker::Instance()->markedKeys);
  (meant.empty() ? Log::Info : Log::Warning)(
      Text("After a minute this still waits for \"", line.waitKey, '"', meant), sequence.Get());
}

/// Seconds from when it stands there in full.
float OverlayCaptionPanel::ReadingTime(const CaptionLine& line) const {
  const int letters = lineText ? lineText->CharacterCount() : 0;
  // The factor stretches the minimum, too. With a minimum of 1.5 seconds, 0.05 a letter and 60
  // letters it is 3, and a factor of 2 makes it 6.
  return std::max(minLineTime, readTime * letters) * line.StayOrDefault();
}

bool OverlayCaptionPanel::IsLast(const CaptionLine& line) const {
  // Compares addresses, so it needs the line from the sequence itself and not a copy.
  return &line == &sequence->lines.back();
}

/// What is cut off before, however the game ends, is new to him next time, too.
void OverlayCaptionPanel::Remember() const {
  // Kept under the asset's name, which HasSeen asks for; a renamed sequence is new to everybody.
  if (const auto saves = SaveManager::Instance()) saves->profile.MarkSeen(sequence->Name());
}

void OverlayCaptionPanel::Hush(bool isKnown) {
  queued_ = {};
  if (isKnown && CurrentLine()) Remember();
  while (CurrentLine()) NextLine();
  // Each line passed on the way may have started its voice, so this comes after the loop.
  if (voiceSource) voiceSource->Stop();
}

void OverlayCaptionPanel::Withdraw(Ref<CaptionSequence> next) {
  // Takes back what still waits; a caption that is already being told goes on.
  if (queued_ == next) queued_ = {};
}

bool OverlayCaptionPanel::MayGoOn(const CaptionLine& line) const {
  const bool speaks = line.voice && voiceSource && voiceSource->isPlaying() &&  // not only hums
                      !CheatCommands::captionsIgnoreVoice;
  return IsDone(line) && !speaks && timer_ > ReadingTime(line);
}

void OverlayCaptionPanel::NextLine() {
  const Ref<CaptionSequence> before = sequence;
  if (const CaptionLine* line = CurrentLine()) line->MarkThirdKeySeen();
  if (sequence != before) return;
  // Asked before the number moves on. HeightFor measured no further than the line that waited, so
  // the panel has to be sized anew for those behind it.
  const bool hasWaited = CurrentLine() && !CurrentLine()->waitKey.empty();
  ++line_;
  if (hasWaited && CurrentLine()) FollowLayout();
  // PrepareLine returns early after the last line, so the box has to go here.
  SetAlpha(labelGroup, 0);
  PrepareLine();
  StartLine();
  if (stage_ != Stage::Closing) return;
  if (captionPanel) captionPanel->Hide();
  // Replaces whatever was queued in the meantime; Update shows it once Close has cleared the
  // sequence.
  if (sequence->followUp) queued_ = sequence->followUp;
}

void OverlayCaptionPanel::Close() {
  // Copied, because ClearTexts lets go of the sequence.
  const std::string endKey = sequence->endKey;
  ClearTexts();
  timer_ = 0;
  SetSpeaker("");
  StopPausing();
  if (const auto sound = AudioStateController::Instance()) sound->EndCaption();
  // Marked when all else is put away, as a listener may start the next caption right here.
  if (!endKey.empty()) FirstEncounterTracker::MarkSeen(endKey);
  // Taken out before the call, so that it is told once and the receiver may set a new one.
  if (const auto told = std::exchange(onClosed, {}); told && told.IsAlive()) told();
}

/// Waits while a menu covers the panel.
Routine OverlayCaptionPanel::AudioFadeRoutine() {
  openSoundSource->Play();
  for (float elapsed = 0; elapsed < fadeTime;) {
    const float volume = TweenUtility::EaseInOutCubic(elapsed / fadeTime, 1, -1, 1);
    openSoundSource->volume = suspended_ ? 0 : openSoundVolume * volume;
    co_await NextFrame();
    // While suspended the sound is mute and its fade stands still, so it goes on at the volume
    // where it was.
    if (!suspended_) elapsed += Time::unscaledDeltaTime;
  }
  openSoundSource->Stop();
}

// ---- How it stands -----------------------------------------------------------------------------

void OverlayCaptionPanel::SetOpenness(float openness) {
  openness_ = Mathf::Clamp01(openness);
  SetAlpha(openGroup, openness_);
  // The height follows the easing, the alpha above the plain openness. Whoever changes the full
  // size has to call this again, or the panel keeps its old height.
  const float height = fullSize_.y * TweenUtility::Ease01(openness_, easeType);
  if (panel) panel->SetSizeDelta({fullSize_.x, height});
}

void OverlayCaptionPanel::ShowPause(bool isPaused) const {
  SetAlpha(pausedGroup, isPaused);
  SetAlpha(coveredGroup, !isPaused);
}

void OverlayCaptionPanel::ApplyNormalLayout() {
  ShowPause(false);
  ApplyAnchor(normalAnchor);
  if (!captionPanel) return;
  captionPanel->RestorePosition();
  captionPanel->Restore();
}

void OverlayCaptionPanel::ApplyPausedLayout() {
  ShowPause(true);
  ApplyAnchor(pausedAnchor);
  if (!captionPanel) return;
  captionPanel->SnapToTarget();
  // A page may have hidden the prompts before.
  captionPanel->Restore();
}

void OverlayCaptionPanel::ApplyAlternateLayout() {
  ShowPause(false);
  ApplyAnchor(alternateAnchor);
  if (captionPanel) captionPanel->HideTemporarily();
}

void OverlayCaptionPanel::ApplyPlayingLayout() {
  MenuPage::IsAtRoot() ? ApplyNormalLayout() : ApplyAlternateLayout();
}

void OverlayCaptionPanel::FollowLayout() {
  ApplyAnchor(anchor_);
  SetOpenness(openness_);
}

void OverlayCaptionPanel::ApplyAnchor(Ref<RectTransform> anchor) {
  if (!anchor || !panel) return;
  // Set before ShowBox, which asks whether this anchor is the one above a page.
  anchor_ = anchor;
  ShowBox();
  for (const Ref<RectTransform>& placed : {panel, frame}) {
    if (!placed) continue;
    placed->SetAnchorMin(anchor->AnchorMin());
    placed->SetAnchorMax(anchor->AnchorMax());
    placed->SetPivot(anchor->Pivot());
    placed->SetAnchoredPosition(anchor->AnchoredPosition());
    placed->SetLocalScale(anchor->LocalScale());
  }
  fullSize_ = sequence ? SizeFor(*sequence, anchor->Width()) : Vector2(anchor->Width(), height_);
  for (const Ref<RectTransform>& placed : {panel, frame})
    if (placed) placed->SetSize(Axis::Horizontal, fullSize_.x);
  if (openGroup) RectTransform::Of(*openGroup)->SetSize(Axis::Vertical, fullSize_.y);
  if (frame) frame->SetSize(Axis::Vertical, fullSize_.y);
  // Only the height is written back. The anchor's width is the limit for the next measurement and
  // must not shrink with this caption.
  anchor->SetSize(Axis::Vertical, fullSize_.y);
}

float OverlayCaptionPanel::Top() const {
  constexpr float kOnIt = 84;  // its keys, or a line's box
  const CaptionLine* line = CurrentLine();
  const bool hasMore = HasBox() || (line && line->HasPrompts());
  // Reckons with the full height even while the panel is still opening: at 40 with a height of 120
  // and a box it gives 244.
  return (panel ? panel->AnchoredPosition().y : 0) + fullSize_.y + (hasMore ? kOnIt : 0);
}

/// High enough for the longest line up to one that waits for the player: what comes after that is
/// long in coming, and may be told elsewhere.
float OverlayCaptionPanel::HeightFor(const CaptionSequence& told, float width) const {
  float height = height_;
  if (!lineText) return height;
  // Measures on the real panel and leaves it at this width; ApplyAnchor sets the final one
  // afterwards. The text is put back below.
  panel->SetSize(Axis::Horizontal, width);
  const std::string shown = std::exchange(lineText->text, {});
  const int count = static_cast<int>(told.lines.size());
  // Past the end the last line is measured: of 3 lines, number 3 becomes 2. Without lines the loop
  // doesn't run.
  for (int line = Mathf::Max(std::min(line_, count - 1), 0); line < count; ++line) {
    lineText->text = told.GetLineText(line);
    height = Mathf::Max(height, lineText->PreferredSize().y + lineEdges_);
    if (!told.lines[line].waitKey.empty()) break;
  }
  lineText->text = shown;
  return height;
}

/// As narrow as it can be without growing higher: then no word stands alone on a line, either.
Vector2 OverlayCaptionPanel::SizeFor(const CaptionSequence& told, float widest) const {
  constexpr float kLeast = 320, kStep = 10;  // canvas units
  const float height = HeightFor(told, widest);
  float enough = widest, least = std::min(kLeast, widest);
  // Halves the range while `enough` stays a width that keeps the height. From 900 it tries 610
  // first, and after six steps the range of 580 is down to about 9, so the result may be a little
  // wider than needed.
  while (enough - least > kStep) {
    const float width = (enough + least) / 2;
    (HeightFor(told, width) > height ? least : enough) = width;
  }
  return {enough, height};
}

/// What is told just now is told on in the new language, which may need more room.
void OverlayCaptionPanel::Translate() {
  if (!sequence) return;
  if (titleText) titleText->text = sequence->GetTitle();
  // An empty text means that typing hasn't begun; StartLine will fetch it then. Otherwise the
  // typing goes on at the same number of letters.
  if (lineText && CurrentLine() && !lineText->text.empty())
    lineText->text = sequence->GetLineText(line_);
  if (labelText && CurrentLine() && CurrentLine()->HasLabel())
    labelText->text = ToUpper(sequence->GetLineLabel(line_));
  if (captionPanel) captionPanel->Translate();
  FollowLayout();
}

}  // namespace halvorn
