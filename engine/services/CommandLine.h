#pragma once

#include <string>
#include <string_view>

namespace engine {

/// Calls an operation or reads and sets a value by name, from a line of text. Classes make theirs
/// known with CALLS, FIELDS and STATICS.
///
///   SetFloor 3                     of whichever class has it
///   CheatCommands.SetFloor 3       where several have one
///   GiveWeapon "sun lance" 2
///   infiniteAmmo on                a static; alone it tells the value
///   Lantern.colour 1,0.8,0.5       of the first Lantern in the scenes
///
/// Gives what there is to print. Throws std::runtime_error when the line makes no sense, and passes
/// on what the operation throws.
std::string RunCommand(std::string_view line);

}  // namespace engine
