#pragma once

#include <string>
#include <string_view>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What the arrow keys or a controller's cross ask for: 1 is the next one, -1 the one before.
int ChosenStep();

/// With the left mouse button, off all pages, with F, or with a controller's trigger.
bool BeginsToFire();
bool Fires();
/// Where that goes, in pixels: to the pointer, or to the middle for whoever uses none.
Vector2 AimedPoint();
/// Of a controller alone: keys have their own places in these scenes.
float PadAxis(std::string_view action);
bool PadPresses(std::string_view action);  ///< went down in this frame
/// What to do with the mouse, or with a controller's trigger, whose name becomes {0}.
std::string SayFor(std::string_view mouse, std::string_view pad);

}  // namespace halvorn
