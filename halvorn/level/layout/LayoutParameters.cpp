/*
 * Registers the fields of the layout and palette records and the names of the layout kinds with
 * the engine's description macros.
 */
#include "halvorn/level/layout/LayoutParameters.h"

#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/PaletteEntry.h"

namespace halvorn {

RECORD(LayoutParameters, splitRounds, width, height, minCells, maxCells, bigRoomCount, trimCorners)
ENUM(LayoutKind, Standard, Ring, TwoParts, BridgedParts, ThreeParts)
RECORD(PaletteEntry, nameFragment, colour)

}  // namespace halvorn
