#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"

namespace engine {

struct Picture {
  int width = 0, height = 0;
  std::vector<Color32> pixels;  ///< the bottom row first
};

/// The bytes of a PNG file.
std::string ToPng(int width, int height, const std::vector<Color32>& pixels, bool withAlpha);

/// Reads what ToPng writes, and whatever else has eight bits in red, green, blue and is not
/// interlaced. Throws std::runtime_error.
Picture FromPng(std::string_view png);

}  // namespace engine
