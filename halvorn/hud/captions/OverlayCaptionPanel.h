#pragma once

#include <string>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Random.h"
#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/util/time/TweenUtility.h"

namespace engine {
class AudioClip;
class AudioSource;
class CanvasGroup;
class Image;
class Label;
class RawImage;
class RectTransform;
class Sprite;
}  // namespace engine

namespace halvorn {

class CaptionPanel;
class CaptionSequence;
struct CaptionLine;

/// Who speaks, by the title of what he says.
struct OverlayEntry {
  std::string key;       ///< a titleKey
  Ref<GameObject> root;  ///< there while he speaks; may be none
  Ref<Sprite> picture;   ///< in the panel's picture
  Ref<AudioClip> voice;  ///< of lines that have none of their own; may be none
};

/// The panel that plays caption sequences: it grows, types each line, leaves time to read it, and
/// closes. All of that goes on while the game is paused, and stands still under a menu.
class OverlayCaptionPanel : public SingletonBehaviour<OverlayCaptionPanel> {
 public:
  Ref<CanvasGroup> mainGroup;
  Ref<RectTransform> panel;    ///< grows to its full height
  Ref<RectTransform> frame;    ///< is there already, with what hangs on it; may be none
  Ref<CanvasGroup> openGroup;  ///< seen as far as it has grown
  Ref<Label> titleText, lineText;
  Ref<CaptionPanel> captionPanel;  ///< keys that a line is about

  // Who speaks: his picture comes out of a noise that jumps about.
  std::vector<OverlayEntry> overlays;
  Ref<GameObject> overlayRoot;  ///< there while one of them speaks
  Ref<Image> overlayPicture;
  Ref<CanvasGroup> backdropGroup;  ///< in his place for all others
  Ref<CanvasGroup> coverGroup;
  Ref<RawImage> noiseImage;
  float coverAlpha = 0.8f;  ///< of the noise that stays

  // A line's own box.
  Ref<CanvasGroup> labelGroup;
  Ref<Label> labelText;
  Ref<Image> lineImage;
  Ref<Sprite> queuedImage;  ///< for the next line that asks for it

  // Where it stands, at most as wide as they are: usually, while the game waits, and over an open
  // page.
  Ref<RectTransform> normalAnchor, pausedAnchor, alternateAnchor;
  Ref<CanvasGroup> pausedGroup;   ///< seen while the game waits
  Ref<CanvasGroup> coveredGroup;  ///< seen while it doesn't; may be none

  bool plainMode = false;  ///< lines wait for nothing that the player should do, and have no box
  Ref<AudioSource> voiceSource;
  Ref<AudioSource> openSoundSource;  ///< heard when it opens, and fades; may be none
  float openSoundVolume = 0.6f;
  int easeType = Easing::InQuad;  ///< of opening and closing

  // Seconds.
  float fadeTime = 2.5f;     ///< of the noise and of the sound
  float openTime = 0.35f;    ///< that it takes to open and to close
  bool fastClose = false;    ///< to close it takes less than half of that
  float openHold = 1;        ///< from then to the first line
  float minLineTime = 2.5f;  ///< a line stays when it stands
  float readTime = 0.045f;   ///< for each of its letters, if that is longer
  float charTime = 0.015f;   ///< for each character; ten times that after a pause in the sentence

  Ref<CaptionSequence> sequence;  ///< what it shows
  Delegate<void()> onClosed;      ///< called once, when that is over

  /// At once if nothing else is shown, or with `pauseGame` or `force`; else next.
  void ShowOverlay(Ref<CaptionSequence> next, bool pauseGame = false, bool force = false);
  bool IsOverlayActive() const { return bool(sequence); }
  bool HasMoreToTell() const { return CurrentLine() || queued_; }
  bool PausesGame() const { return pausesGame_; }
  const CaptionLine* CurrentLine() const;  ///< null for none
  float CharacterTime() const;
  float Width() const { return fullSize_.x; }  ///< canvas units
  float Top() const;                           ///< canvas units from below, with what stands on it
  /// The player has done something that a line may be about.
  void ReportKey(std::string_view key);
  float CloseDuration() const { return fastClose ? 0.4f * openTime : openTime; }
  void ApplyNormalLayout();
  void ApplyPausedLayout();
  void ApplyAlternateLayout();
  /// The places where it may stand have moved.
  void FollowLayout();
  /// Nothing is told any more, and nothing waits for it.
  void ResetPanels();
  void NextLine();
  /// Ends what is told, and what was to be told next. Unless he knows it now, he is told it again
  /// next time.
  void Hush(bool isKnown);
  /// Unless it is told already, it is too late for that.
  void Withdraw(Ref<CaptionSequence> next);

 protected:
  void Awake() override;
  void Update() override;
  void OnDestroy() override;

 private:
  enum class Stage { Delay, Opening, Typing, Waiting, Closing };

  void WatchSuspension();
  void SetSpeaker(const std::string& title);
  void Speak(const CaptionLine& line);
  void ClearTexts();
  void StopPausing();
  void ReadInput();
  bool IsHurried(const CaptionLine& line) const;
  void ShowWholeLine();
  void MoveNoise();
  void FollowPages();
  void WaitForFades();
  void FollowDevice();
  void Enter(Stage stage);
  void PrepareLine();
  bool HasBox() const;
  bool IsAbovePage() const;
  void ShowBox() const;
  void ShowImage(const CaptionLine& line);
  void StartLine();
  void Type();
  void TypeLetter();
  void FinishTyping();
  bool IsDone(const CaptionLine& line) const;
  float ReadingTime(const CaptionLine& line) const;
  bool IsLast(const CaptionLine& line) const;
  void Remember() const;
  bool MayGoOn(const CaptionLine& line) const;
  void TellIfStuck(const CaptionLine& line) const;
  void Close();
  void SetOpenness(float openness);
  void ShowPause(bool isPaused) const;
  void ApplyPlayingLayout();
  void ApplyAnchor(Ref<RectTransform> anchor);
  float HeightFor(const CaptionSequence& told, float width) const;
  Vector2 SizeFor(const CaptionSequence& told, float widest) const;
  void Translate();
  Routine AudioFadeRoutine();

  Stage stage_ = Stage::Delay;
  float timer_ = 0;  ///< in this stage
  int line_ = 0, visible_ = 0;
  float charFactor_ = 1, noiseTimer_ = 0;
  bool pausesGame_ = false;
  bool suspended_ = false;
  bool usesJoystick_ = false;              ///< in the last frame
  std::vector<std::string> reportedKeys_;  ///< in this frame
  Ref<CaptionSequence> queued_;
  Ref<Sprite> takenImage_;     ///< that was queued for this line; may be none
  Ref<RectTransform> anchor_;  ///< where it stands
  float seenFrom_ = 0;         ///< real time
  Vector2 fullSize_;
  float openness_ = 0;
  float height_ = 0;     ///< canvas units of the panel, for short lines
  float lineEdges_ = 0;  ///< the part of it that no line takes
  RandomStream looks_;

  TYPE(OverlayCaptionPanel, SingletonBehaviour<OverlayCaptionPanel>)
};

}  // namespace halvorn
