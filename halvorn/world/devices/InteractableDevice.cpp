#include "halvorn/world/devices/InteractableDevice.h"

#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"

namespace halvorn {

RECORD(DeviceLook, frame, sign, mapIcon, marker)
DESCRIBE(InteractableDevice,
         FIELDS(deviceType, useVolume, blockingColliders, rooms, normalLook, lockedLook, spentLook,
                frames, signs, highlightRenderer, mapIcon, linkedObject, restoreLinkedOnActivate,
                promptSuppressed, holdRate, decayRate, inputLockDelay, fixedState, neverSealed,
                openSoundEvent, closeSoundEvent, deniedKey, linkedBehaviour, extraBehaviours))

void InteractableDevice::ShowLocked() { locked_ = true; }
void InteractableDevice::ShowSpent() { spent_ = true; }
void InteractableDevice::ShowNormal(bool) { locked_ = spent_ = false; }
void InteractableDevice::InterruptUse() {}
void InteractableDevice::CloseNow() { usable_ = true; }
void InteractableDevice::HideLinkedObject() {}
void InteractableDevice::RestoreHiddenObject() {}
void InteractableDevice::EnableLinkedBehaviour() {}
void InteractableDevice::DisableLinkedBehaviour() {}
void InteractableDevice::DisableExtraBehaviours() {}

}  // namespace halvorn
