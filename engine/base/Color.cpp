/*
 * Reads colours from hex text and converts them between RGB, HSV and linear light.
 */
#include "engine/base/Color.h"

#include <cmath>

#include <cstring>

namespace engine {

// Takes #rgb, #rrggbb and #rrggbbaa in either case; on failure `color` keeps its value.
bool Color::TryParse(const char* text, Color& color) {
  constexpr char kDigits[] = "0123456789abcdef";
  const std::size_t length = std::strlen(text);
  if (text[0] != '#' || (length != 4 && length != 7 && length != 9)) return false;
  // The last two digits are alpha, opaque unless the text gives them.
  int digits[8] = {0, 0, 0, 0, 0, 0, 15, 15};
  for (std::size_t i = 1; i < length; ++i) {
    const char* digit =
        std::strchr(kDigits, text[i] >= 'A' && text[i] <= 'F' ? text[i] + 32 : text[i]);
    if (!digit) return false;
    const int value = static_cast<int>(digit - kDigits);
    if (length == 4) {
      // Each short digit counts twice: "#f80" is "#ff8800".
      digits[2 * i - 2] = digits[2 * i - 1] = value;
    } else {
      digits[i - 1] = value;
    }
  }
  auto part = [&](int i) {
    return static_cast<float>(digits[2 * i] * 16 + digits[2 * i + 1]) / 255;
  };
  color = {part(0), part(1), part(2), part(3)};
  return true;
}

Color Color::HSVToRGB(float hue, float saturation, float value) {
  auto part = [&](float turn) {  // a trapezoid that runs once round the wheel
    // For hue 0 red is at sector 5, where nothing is taken off, while green at 3 and blue at 1
    // lose the full saturation: pure red.
    const float sector = Mathf::Repeat(hue * 6 + turn, 6);
    return value - value * saturation * Mathf::Clamp01(Mathf::Min(sector, 4 - sector));
  };
  return {part(5), part(3), part(1)};
}

void Color::RGBToHSV(Color color, float& hue, float& saturation, float& value) {
  const auto [r, g, b, a] = color;
  value = color.MaxComponent();
  const float range = value - Mathf::Min(r, Mathf::Min(g, b));
  saturation = value > 0 ? range / value : 0;
  // Greys have no hue, and would divide by 0 below.
  if (range <= 0) {
    hue = 0;
    return;
  }
  const float sector = value == r   ? (g - b) / range
                       : value == g ? 2 + (b - r) / range
                                    : 4 + (r - g) / range;
  // Between red and magenta the sector is negative; this wraps it, so -0.5 becomes about 0.92.
  hue = Mathf::Repeat(sector / 6, 1);
}

Color Color::Linear() const {
  // The sRGB curve, with its straight piece near black; alpha isn't bent.
  const auto light = [](float shown) {
    return shown <= 0.04045f ? shown / 12.92f : std::pow((shown + 0.055f) / 1.055f, 2.4f);
  };
  return {light(r), light(g), light(b), a};
}

}  // namespace engine
