#pragma once

#include <string>

/// Should the game crash from now on, this file tells where, and so does the terminal. `c++filt`
/// makes its names readable.
void KeepCrashTrace(const std::string& path);
