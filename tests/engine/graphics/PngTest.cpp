/*
 * Checks the PNG reader against bytes made elsewhere, and the writer by reading its own output
 * back. Pixels are compared row by row, and damaged input has to end in an exception.
 */
#include "engine/graphics/Png.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace engine {
namespace {

// Three pixels wide, five high; each row foretells its bytes in another of the five ways.
constexpr std::string_view kEveryFilter =
    "89504e470d0a1a0a0000000d49484452000000030000000508020000000f13c1f5000000354944415478da6360"
    "6038e1a6b1aa67410f2337e755378d476e158f98b8a579218859ccbe4e53fb8766f00f166e7b5e6e0d5e200900"
    "66880c96e6dd6b640000000049454e44ae426082";

// Takes two digits per byte, so "89" becomes 0x89; an odd count would leave the last digit to be
// read alone.
std::string FromHex(std::string_view digits) {
  std::string bytes;
  for (std::size_t i = 0; i < digits.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  return bytes;
}

TEST(Png, ReadsWhatOthersWrite) {
  const Picture picture = FromPng(FromHex(kEveryFilter));
  ASSERT_EQ(picture.pixels.size(), 15u);
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 3; ++x)
      EXPECT_EQ(picture.pixels[(4 - y) * 3 + x],
                Color32(x * 70 + y * 11, x * x * 40 + y * y * 9, 200 - x * 30 + y * 13))
          << x << ", " << y;
}

TEST(Png, GivesBackWhatItWasGiven) {
  const std::vector<Color32> pixels = {{1, 2, 3, 4}, {5, 6, 7, 8}};
  const std::string png = ToPng(2, 1, pixels, true);
  EXPECT_EQ(FromPng(png).pixels, pixels);
  EXPECT_EQ(FromPng(ToPng(2, 1, pixels, false)).pixels[0], Color32(1, 2, 3, 255));
  // Each shorter beginning, the empty one included, must throw rather than give half a picture.
  for (std::size_t length = 0; length < png.size(); ++length)
    EXPECT_THROW(FromPng(png.substr(0, length)), std::runtime_error) << length;
}

}  // namespace
}  // namespace engine
