/*
 * Lists the layers by name for the engine; numbers have gaps, so CapturedParts, third here, is 8.
 */
#include "halvorn/Layers.h"

#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(Layer::Number, Default, IgnoreRaycast, CapturedParts, Solid, SolidDetail, Obstacle, Fringe,
     Breakable, Deflector, DeflectedShot, Debris, PlayerBody, ThrownWeapon, Actor, HiddenSegment,
     Platform, Shell, Player, FirstPerson)

}  // namespace halvorn
