#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;

/// The panel that plays caption sequences.
class OverlayCaptionPanel : public SingletonBehaviour<OverlayCaptionPanel> {
 public:
  bool plainMode = false;  ///< only the text, without cover, pictures and sound
  float openTime = 0.35f;  ///< seconds that it takes to open and to close

  Ref<CaptionSequence> sequence;  ///< what it shows

  void ShowOverlay(Ref<CaptionSequence> next, bool pauseGame, bool force);
  bool IsOverlayActive() const { return bool(sequence); }

  TYPE(OverlayCaptionPanel, SingletonBehaviour<OverlayCaptionPanel>)
};

}  // namespace halvorn
