#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class CaptionSequence;

/// Through it the whole game asks for captions.
class FirstEncounterTracker : public SingletonBehaviour<FirstEncounterTracker> {
 public:
  bool suspended = false;  ///< captions stand still

  void Show(Ref<CaptionSequence> sequence, bool pauseGame, bool force);

  TYPE(FirstEncounterTracker, SingletonBehaviour<FirstEncounterTracker>)
};

}  // namespace halvorn
