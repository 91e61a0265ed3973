#pragma once

#include <algorithm>

namespace engine {

/// The part of a picture's width that one of 16:9 has of it: what a wider one shows beyond lies at
/// its sides. Shaders of PostProcess get it as `usualWidth`.
inline float UsualWidth(int width, int height) {
  return std::min(16 / 9.f * static_cast<float>(height) / static_cast<float>(width), 1.f);
}

}  // namespace engine
