#pragma once

#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
}

namespace halvorn {

/// How a weapon holds and throws what it has seized.
struct LaunchSettings {
  Ref<Material> holdMaterial;      ///< its look meanwhile
  float pullSpeed = 2;             ///< metres a second
  float holdDistance = 2;          ///< metres before the muzzle
  float launchSpeed = 2000;        ///< metres a second
  float flightTime = 1.2f;         ///< seconds until it is its own master again
  float heldAngularDrag = 1.2f;    ///< share of the spin lost a second
  float launchDrag = 3;            ///< share of the speed lost a second, once thrown
  bool kinematicWhenHeld = false;  ///< nothing pushes it while it is held
};

}  // namespace halvorn
