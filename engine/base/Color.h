#pragma once

#include "engine/base/Vector.h"

namespace engine {

/// Red, green, blue and opacity, 0 to 1; brighter than 1 where light is meant.
struct Color {
  float r = 0, g = 0, b = 0, a = 0;

  constexpr Color() = default;
  constexpr Color(float r, float g, float b, float a = 1) : r(r), g(g), b(b), a(a) {}
  constexpr explicit Color(Vector4 v) : r(v.x), g(v.y), b(v.z), a(v.w) {}
  constexpr explicit operator Vector4() const { return {r, g, b, a}; }

  static const Color White, Black, Gray, Clear, Red, Green, Blue, Yellow, Cyan, Magenta;

  /// From "#RGB", "#RRGGBB" or "#RRGGBBAA"; false, and `color` untouched, for any other text.
  static bool TryParse(const char* text, Color& color);
  /// All 0 to 1; hue 0 is red.
  static Color HSVToRGB(float hue, float saturation, float value);
  static void RGBToHSV(Color color, float& hue, float& saturation, float& value);

  static constexpr Color LerpUnclamped(Color a, Color b, float t) { return a + (b - a) * t; }
  static constexpr Color Lerp(Color a, Color b, float t) {
    return LerpUnclamped(a, b, Mathf::Clamp01(t));
  }
  constexpr Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  /// The amount of light behind a colour as screens show it. Opacity stays.
  Color Linear() const;
  constexpr float Grayscale() const { return 0.299f * r + 0.587f * g + 0.114f * b; }
  constexpr float MaxComponent() const { return Mathf::Max(r, Mathf::Max(g, b)); }

  constexpr Color operator+(Color c) const { return {r + c.r, g + c.g, b + c.b, a + c.a}; }
  constexpr Color operator-(Color c) const { return {r - c.r, g - c.g, b - c.b, a - c.a}; }
  constexpr Color operator*(Color c) const { return {r * c.r, g * c.g, b * c.b, a * c.a}; }
  constexpr Color operator*(float f) const { return {r * f, g * f, b * f, a * f}; }
  constexpr Color operator/(float d) const { return {r / d, g / d, b / d, a / d}; }
  /// Equal but for rounding.
  friend constexpr bool operator==(Color a, Color b) { return Vector4(a) == Vector4(b); }
};

inline constexpr Color Color::White{1, 1, 1}, Color::Black{0, 0, 0}, Color::Gray{0.5f, 0.5f, 0.5f},
    Color::Clear{0, 0, 0, 0}, Color::Red{1, 0, 0}, Color::Green{0, 1, 0}, Color::Blue{0, 0, 1},
    Color::Yellow{1, 0.92156863f, 0.015686275f}, Color::Cyan{0, 1, 1}, Color::Magenta{1, 0, 1};

/// Four bytes, as textures and vertices store colours.
struct Color32 {
  std::uint8_t r = 0, g = 0, b = 0, a = 0;

  constexpr Color32() = default;
  constexpr Color32(std::uint8_t r, std::uint8_t g, std::uint8_t b, std::uint8_t a = 255)
      : r(r), g(g), b(b), a(a) {}
  constexpr Color32(Color c) : r(Byte(c.r)), g(Byte(c.g)), b(Byte(c.b)), a(Byte(c.a)) {}
  constexpr operator Color() const { return Color(r, g, b, a) / 255; }

  constexpr bool operator==(const Color32&) const = default;

 private:
  static constexpr std::uint8_t Byte(float value) {
    return value > 0 ? static_cast<std::uint8_t>(Mathf::Min(value, 1.0f) * 255 + 0.5f) : 0;
  }
};

}  // namespace engine
