/*
 * Looks up the event of a cue in the library and passes it to SoundEventManager. Sounds without an
 * object are held to one in each frame for the same event, and most menu pages count together as
 * one.
 */
#include "halvorn/platform/sound/SoundLibrary.h"

#include <map>
#include <utility>

#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(SoundLibrary,
         FIELDS(spareCue, breakCue, weaponCue, gadgetDropDelay, objectCueA, objectCueB, objectCueC,
                objectCueD, objectCueE, objectCueF, worldCueA, worldCueB, worldCueC, worldCueD,
                enemyCue, levelCue, typeCues, optionCue, menuCueA, menuCueB, menuCueC, menuCueD,
                menuCueE, menuCueF, menuCueG))

void SoundLibrary::Play(std::string SoundLibrary::*cue, Ref<GameObject> on) {
  const auto library = Instance();
  if (!library) return;
  const std::string& event = (*library).*cue;
  // Pages that come and go together are heard as one: the first.
  const bool isPage = cue == &SoundLibrary::menuCueA || cue == &SoundLibrary::menuCueC ||
                      cue == &SoundLibrary::menuCueD || cue == &SoundLibrary::menuCueE;
  static Static<std::map<std::string, int>> frames;
  // Counted by event, not by cue, so two cues with the same event share a frame.
  int& frame = (*frames)[isPage ? "page" : event];
  // A sound on an object neither asks nor changes the frame. Without one, "Menu_Back" and
  // "Menu_Enter" in the same frame leave only the first.
  if (!on && std::exchange(frame, Time::frameCount) == Time::frameCount) return;
  SoundEventManager::PostEvent(event, on);
}

void SoundLibrary::PlayCueByType(int type, Ref<GameObject> on) {
  const auto library = Instance();
  // Types count from 1: type 2 takes typeCues[1], by default "Rotor_Spin".
  if (!library || type < 1 || type > static_cast<int>(library->typeCues.size())) return;
  SoundEventManager::PostEvent(library->typeCues[type - 1], on);
}

}  // namespace halvorn
