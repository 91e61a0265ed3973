#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lets animations and prefabs make sounds; they call its operations by name.
class SoundCueRelay : public Behaviour {
 public:
  std::string firstSound, secondSound;  ///< sound events
  bool secondEnabled = false;

  void PlayFirst() { Post(firstSound); }
  void PlaySecond() { Post(secondSound); }
  void PlaySecondIfEnabled();

 private:
  void Post(const std::string& event);

  TYPE(SoundCueRelay, Behaviour)
};

}  // namespace halvorn
