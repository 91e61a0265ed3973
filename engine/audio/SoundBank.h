#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Object.h"

namespace engine {

class AudioClip;

/// One thing that happens when an event is posted: a sound starts, or others end.
struct SoundAction {
  std::vector<Ref<AudioClip>> play;  ///< one of them, not the same twice running
  float volume = 1;
  Vector2 pitch{1, 1};  ///< a speed between the two
  bool loop = false;
  float reach = 40;  ///< metres to silence; 0 is heard everywhere alike
  float near = 0;    ///< metres within which it gets no louder; 0 is a fifteenth of its reach
  std::string bus = "Effects";
  std::string state;  ///< "Music/Fight": heard only while the group Music is in Fight
  std::string set;    ///< "Duel/Walker": brings the group Duel into that state

  // Sounds by the events that started them, on the same object; "Music*" means all that begin so.
  std::string stop, pause, resume;
  bool everywhere = false;  ///< on all objects

  float delay = 0;  ///< seconds before it happens
  float fade = 0;   ///< seconds to full volume, or to silence; of pauses too
};

/// A table of sound events, loaded as a whole with its sounds. See assets/weapons/weapons.bank.
class SoundBank : public Asset {
 public:
  std::map<std::string, std::vector<SoundAction>> events;
  /// Group, state, bus, volume: what each state does to the volumes of buses. Also names those that
  /// only code sets.
  std::map<std::string, std::map<std::string, std::map<std::string, float>>> states;
  std::map<std::string, float> fades;  ///< by group, seconds that a change of its state takes
  /// The bus whose volume a parameter from 0 to 100 sets.
  std::map<std::string, std::string> parameters;

  TYPE(SoundBank, Asset)
};

}  // namespace engine
