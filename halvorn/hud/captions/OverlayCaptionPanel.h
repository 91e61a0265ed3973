#pragma once

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class AudioSource;
class CanvasGroup;
class Label;
class RectTransform;
}  // namespace engine

namespace halvorn {

class CaptionSequence;
struct CaptionLine;

/// The panel that plays caption sequences: it grows, types each line, leaves time to read it, and
/// closes. All of that goes on while the game is paused, and stands still under a menu.
class OverlayCaptionPanel : public SingletonBehaviour<OverlayCaptionPanel> {
 public:
  Ref<CanvasGroup> mainGroup;
  Ref<RectTransform> panel;  ///< grows to its full height
  Ref<Label> titleText, lineText;
  bool plainMode = false;            ///< lines wait for nothing that the player should do
  Ref<AudioSource> openSoundSource;  ///< heard when it opens, and fades; may be none
  float openSoundVolume = 0.6f;
  float fadeTime = 2.5f;  ///< seconds

  // Seconds.
  float openTime = 0.35f;    ///< that it takes to open and to close
  float openHold = 0.4f;     ///< from then to the first line
  float minLineTime = 2.5f;  ///< a line stays when it stands
  float charTime = 0.015f;   ///< for each character; ten times that after a pause in the sentence

  Ref<CaptionSequence> sequence;  ///< what it shows

  /// At once if nothing else is shown, or with `pauseGame` or `force`; else next.
  void ShowOverlay(Ref<CaptionSequence> next, bool pauseGame, bool force);
  bool IsOverlayActive() const { return bool(sequence); }
  bool PausesGame() const { return pausesGame_; }
  /// Nothing is told any more.
  void ResetPanels();

 protected:
  void Awake() override;
  void Update() override;

 private:
  enum class Stage { Delay, Opening, Typing, Waiting, Closing };

  void WatchSuspension();
  void Enter(Stage stage);
  void StartLine();
  void Type();
  void TypeLetter();
  bool MayGoOn(const CaptionLine& line) const;
  void NextLine();
  void Close();
  void SetOpenness(float openness);
  Routine FadeOpenSound();

  Stage stage_ = Stage::Delay;
  float timer_ = 0;  ///< in this stage
  int line_ = 0, visible_ = 0;
  float charFactor_ = 1;
  bool pausesGame_ = false;
  bool suspended_ = false;
  Ref<CaptionSequence> queued_;
  Vector2 fullSize_;

  TYPE(OverlayCaptionPanel, SingletonBehaviour<OverlayCaptionPanel>)
};

}  // namespace halvorn
