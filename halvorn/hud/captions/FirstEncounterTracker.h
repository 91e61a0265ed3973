#pragma once

#include <string_view>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;

/// Through it the whole game asks for captions.
class FirstEncounterTracker : public SingletonBehaviour<FirstEncounterTracker> {
 public:
  bool suspended = false;  ///< captions stand still

  void Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force);
  /// Unless the player has seen it in any run; whether it was shown.
  bool ShowOnce(Ref<CaptionSequence> sequence, bool force, bool pauseGame);
  /// The player knows it now; captions that wait for that go on.
  static void MarkSeen(std::string_view key);
  /// Whether a caption is shown that pauses the game.
  static bool PanelState() { return false; }

  TYPE(FirstEncounterTracker, SingletonBehaviour<FirstEncounterTracker>)
};

}  // namespace halvorn
