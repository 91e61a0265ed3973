#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Random.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;

/// Through it the whole game asks for captions.
class FirstEncounterTracker : public SingletonBehaviour<FirstEncounterTracker> {
 public:
  std::vector<std::string> markedKeys;  ///< all that the player has done since it woke, once each

  /// Captions stand still as long as anybody wants it: they would lie under a page or a curtain.
  static void SetSilence(Ref<Behaviour> wanting, bool silent);
  bool IsSilent() const;
  void SetFlag() { SetSilence(this, true); }  ///< for events: it wants silence itself
  void ClearFlag() { wantSilence_.clear(); }  ///< nobody wants silence any longer

  /// Whoever has something to show ends all silence.
  void Show(Ref<CaptionSequence> sequence, bool pauseGame = false, bool force = false);
  /// Unless the player has seen it in any run; whether it was shown.
  bool ShowOnce(Ref<CaptionSequence> sequence, bool force = false, bool pauseGame = false);
  /// The same where nothing else is being told, or next if it `waits`; without a tracker nothing
  /// is.
  static void Mention(Ref<CaptionSequence> sequence, bool waits = false);
  static void Remind(Ref<CaptionSequence> sequence, bool waits = false);  ///< though he has seen it
  /// One of them; with `preferUnseen` a new one as long as there is any.
  void ShowRandom(const std::vector<Ref<CaptionSequence>>& list, bool preferUnseen);
  /// None when all are known.
  Ref<CaptionSequence> FirstUnseen(const std::vector<Ref<CaptionSequence>>& list) const;
  bool HasSeen(Ref<CaptionSequence> sequence) const;
  static inline GameEventChannel<std::string> KeySeen;  ///< with the key, each time
  /// The player knows it now; captions that wait for that go on.
  static void MarkSeen(std::string_view key);
  /// Whether a caption is shown that pauses the game.
  static bool IsCaptionPausing();

  // Further names for the same; the game uses those above.
  static bool PanelState() { return IsCaptionPausing(); }

 private:
  std::vector<Ref<Behaviour>> wantSilence_;
  std::vector<Ref<CaptionSequence>> told_;  ///< those drawn from a list, the newest first
  RandomStream looks_;

  TYPE(FirstEncounterTracker, SingletonBehaviour<FirstEncounterTracker>)
};

}  // namespace halvorn
