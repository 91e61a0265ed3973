#pragma once

namespace halvorn {

/// What GameOptions::frameRateCap chooses from: frames a second, -1 for as many as there are.
inline constexpr int kFrameRates[] = {-1, 30, 60};

}  // namespace halvorn
