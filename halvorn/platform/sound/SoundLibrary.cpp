#include "halvorn/platform/sound/SoundLibrary.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/sound/SoundEventManager.h"

namespace halvorn {

DESCRIBE(SoundLibrary,
         FIELDS(spareCue, breakCue, weaponCue, gadgetDropDelay, objectCueA, objectCueB, objectCueC,
                objectCueD, objectCueE, objectCueF, worldCueA, worldCueB, worldCueC, worldCueD,
                enemyCue, levelCue, typeCues, optionCue, menuCueA, menuCueB, menuCueC, menuCueD,
                menuCueE, menuCueF, menuCueG))

void SoundLibrary::Play(std::string SoundLibrary::*cue, Ref<GameObject> on) {
  if (const auto library = Instance()) SoundEventManager::PostEvent((*library).*cue, on);
}

void SoundLibrary::PlayCueByType(int type, Ref<GameObject> on) {
  const auto library = Instance();
  if (!library || type < 1 || type > static_cast<int>(library->typeCues.size())) return;
  SoundEventManager::PostEvent(library->typeCues[type - 1], on);
}

}  // namespace halvorn
