/*
 * Registers a page type whose IsOpen is false at all times.
 */
#include "halvorn/menus/pages/ScrollMenuScreen.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ScrollMenuScreen)

}  // namespace halvorn
