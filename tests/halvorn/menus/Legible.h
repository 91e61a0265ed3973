#pragma once

#include <algorithm>
#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Font.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/TextLayout.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Shows nothing, but is as small as pages still have to be read on.
struct SmallScreen {
  SmallScreen() { Screen::OpenNull(960, 720); }
  ~SmallScreen() { Screen::Close(); }
};

constexpr float kLeastCapital = 8;  ///< pixels

/// How high its smallest capitals are on the screen, in pixels.
inline float CapitalHeight(const Label& label) {
  constexpr float kCapital = 0.72f;  // of the font's size
  const TextLayout layout = LayOutText(label.text, *Font::Default(), {label.fontSize}, 1e9f);
  float least = label.fontSize;
  for (const TextLayout::Character& character : layout.characters)
    least = std::min(least, character.size);

  const auto place = RectTransform::Of(label);
  const bool isFlat = Canvas::Of(label)->renderMode == RenderMode::ScreenSpaceOverlay;
  const auto onScreen = [&](Vector3 point) {
    return isFlat ? point : Camera::main()->WorldToScreenPoint(point);
  };
  const auto corners = place->WorldCorners();
  const float pixels = Vector2(onScreen(corners[1]) - onScreen(corners[0])).Magnitude();
  const float size = least * pixels / place->Height();
  return kCapital * (isFlat ? std::round(size) : size);  // letters are drawn in whole pixels
}

}  // namespace halvorn
