#pragma once

#include <string>

/// Makes the player's folder for saves this game's own until the program ends. A second game, and
/// one whose folder can't be written, plays on a copy that vanishes with it, and says so in a line.
///
/// An empty wish gives the usual place: the user's data folder with `name` in it.
void OpenDataFolder(const std::string& wish, const std::string& name);
