#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

class Component;
struct Field;

/// Calls an operation or reads and sets a value by name, from a line of text. Classes make theirs
/// known with CALLS, FIELDS and STATICS.
///
///   SetFloor 3                     of whichever class has it
///   CheatCommands.SetFloor 3       where several have one
///   GiveWeapon "sun lance" 2
///   infiniteAmmo on                a static; alone it tells the value
///   Lantern.colour 1,0.8,0.5       of the first Lantern in the scenes, if possible one that is on
///   Gate:Lantern.colour 1,0,0      of the one on or below the first object called Gate
///
/// Gives what there is to print. Throws std::runtime_error when the line makes no sense, and passes
/// on what the operation throws.
std::string RunCommand(std::string_view line);

/// What may stand at the start of a line and begins so, whatever the case of its letters.
std::vector<std::string> CompleteCommand(std::string_view begin);
/// The commands and values with these letters in their name, each with what it takes.
std::vector<std::string> FindCommands(std::string_view letters);

/// Whom a line means by "Lantern" or "Gate:Lantern". Throws like RunCommand.
Component& FindByClass(std::string_view name);

/// How a line changes a field; the game may put something of its own in its place that takes note
/// of it. `set` does it.
using FieldSetting = void (*)(Component& owner, const Field& field,
                              const std::function<void()>& set);
inline FieldSetting fieldSetting = [](Component&, const Field&, const std::function<void()>& set) {
  set();
};

}  // namespace engine
