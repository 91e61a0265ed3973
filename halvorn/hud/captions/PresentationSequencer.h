#pragma once

#include <string>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Image;
}

namespace halvorn {

class CaptionSequence;
class IntroductionFilm;

/// Introduces a new player to the game: a film, his way from the base to the first level, which is
/// the same for everybody, and there one thing after the other, each when he first needs it. What
/// he does by himself isn't told.
class PresentationSequencer : public SingletonBehaviour<PresentationSequencer> {
 public:
  Ref<IntroductionFilm> filmPrefab;   ///< none for no film
  Ref<GameObject> stepsRoot;          ///< shows how far he is
  std::vector<Ref<Image>> stepDiscs;  ///< one for each thing that he learns in the level

  /// Whether the player is being introduced and hasn't reached his first level yet.
  static bool IsSpecialLevelKind();
  /// Whether he is still being told things there.
  static bool IsTeaching();
  /// Whether the film is shown.
  static bool IsFilmOn();
  /// He needs none of it, wherever he is by now.
  void End();

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  struct Step;
  static const Step kSteps[];

  /// He knows all of it.
  void Skip();
  void OnStationEntered();
  void OnLevelStarted();
  void OnLevelEnded();
  void OnKeySeen(const std::string& key);
  static void StartOver();
  static void ShowWayOut(bool shown);
  void Complete();
  void OnFilmEnded(bool skipped);
  void BringToLevel();
  bool IsBusy() const;
  bool Fires(std::string_view action) const;
  void TeachNextStep();
  void WatchAlarm();
  void ShowSteps();
  static void Tell(const Ref<CaptionSequence>& caption, bool pause = false);

  bool isOn_ = false;  ///< there is still something to tell
  bool filmDone_ = false, beginTold_ = false, alarmTold_ = false, stepTold_ = false;
  bool wasPaused_ = false;  ///< in the last frame
  float readyTime_ = 0;     ///< game time; nothing is said before
  int step_ = 0;
  float stepTime_ = 0;  ///< game time at which it was told

  TYPE(PresentationSequencer, SingletonBehaviour<PresentationSequencer>)
};

}  // namespace halvorn
