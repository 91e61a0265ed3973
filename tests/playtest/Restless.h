#pragma once

#include <string>

namespace halvorn {

/// Lets somebody play a whole evening, from the menu through `levels` levels, who presses anything
/// whenever something changes: a page, a curtain, the lift, a caption, his death. After each time
/// he wants to play on. Gives what kept him from it; empty for an evening without a fault.
/// `damages`: after each level he leaves the game, and finds his profile damaged.
std::string PlayRestlessly(int seed, int levels, bool damages = false);

}  // namespace halvorn
