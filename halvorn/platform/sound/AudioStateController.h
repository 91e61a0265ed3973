#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Chooses the music and turns it with what happens: calm, a fight, the player's last chance. Names
/// are those of events and states in the sound banks.
class AudioStateController : public SingletonBehaviour<AudioStateController> {
 public:
  std::string musicMenuEvent = "Music_Menu";
  std::string musicStartEvent = "Music_Base";  ///< between runs
  std::string musicLevelEvent = "Music_Level";
  std::string musicAlternateEvent = "Music_Over";  ///< while the player reads how the run went
  std::string musicEndEvent = "Music_End";         ///< lets all music fade
  std::string stopAllEvent = "Stop_All";
  std::string pauseEvent = "Pause_Music";
  std::string resumeEvent = "Resume_Music";

  std::string stateGroup = "Music";
  std::string engagedValue = "Fight";
  std::string restoredValue = "Calm";
  std::string overrideValue = "Last_Chance";
  float stateRestoreDelay = 1.25f;  ///< seconds that the fight sounds on

  std::string panelStateGroup = "Panel";
  std::string panelStateValue = "Open";

  std::vector<std::string> eventListA;  ///< posted when the player comes back into play
  std::vector<std::string> eventListB;  ///< and when he is taken out of it

  // Music goes on when it is asked for again.
  void PlayMusic(std::string_view event);
  void PlayMenuMusic();
  void PlayLevelMusic();     ///< once, until PlayMusicAndReset
  void PrepareLevelMusic();  ///< while the level is built
  void PlayPendingMusic();   ///< of a great enemy, if the level has its music already
  void EndPendingMusic();    ///< it has fallen, and the level goes on
  void PlayAlternateMusic() { PlayMusic(musicAlternateEvent); }
  void PlayMusicAndReset();
  void PlayEndMusic();

  void SetPaused(bool paused);
  void PostPauseEvent() { SetPaused(true); }
  void StopAndPause();

  /// Enemies are awake around the player.
  void BeginFight();
  /// They are no more; the calm comes back after `stateRestoreDelay`.
  void EndFight();
  void ApplyRestoredState();  ///< now
  void BeginLastChance();     ///< the player's last chance begins and drowns the rest
  void EndLastChance();       ///< it is over

  void BeginCaption();  ///< captions are shown
  void EndCaption();
  void EnterPlay();             ///< the player is in play
  void LeavePlay();             ///< the player is out of play
  void SetInside(bool inside);  ///< the player stands in something that changes how he hears

  bool levelMusicStarted = false;

  // Further names for the same; the game uses those above.
  void ApplyStateNow() { BeginFight(); }
  void ScheduleStateRestore() { EndFight(); }
  void SetStateB() { BeginLastChance(); }
  void SetStateA() { EndLastChance(); }
  void SetPanelState() { BeginCaption(); }
  void ResetPanelState() { EndCaption(); }
  void SetStateAndPostA() { EnterPlay(); }
  void SetStateAndPostB() { LeavePlay(); }

 protected:
  void Update() override;

 private:
  std::string_view LevelMusic() const;
  void SetState(const std::string& group, const std::string& value);
  void PostEvents(const std::vector<std::string>& events);

  std::string currentMusic_;
  bool musicStopped_ = false;  ///< with everything else, so that it must begin anew
  bool soundPaused_ = false;
  bool engaged_ = false, overridden_ = false;
  bool initial_ = true;           ///< no state was set yet, so the next one counts in any case
  float pendingRestoreTime_ = 0;  ///< game time; 0 for none

  TYPE(AudioStateController, SingletonBehaviour<AudioStateController>)
};

}  // namespace halvorn
