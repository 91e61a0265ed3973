/*
 * Marks a device as fixed when the player's body enters, after which its ShowSpent does nothing.
 */
#include "halvorn/world/devices/DeviceFixTrigger.h"

#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(DeviceFixTrigger, FIELDS(device), MUST_HAVE(device))

void DeviceFixTrigger::OnTriggerEnter(Collider& other) {
  // One already spent stays sealed and unmarked.
  if (device && PlayerCharacter::WhoseBody(other) && !device->IsSpent()) device->fixedState = true;
}

}  // namespace halvorn
