/*
 * Collects coloured lines during a frame and draws them once the camera has rendered. Points are
 * parts of the picture, but widths are reckoned in pixels. Each call turns its points into quads
 * at once, batched by colour; OnPostRender draws the batches and empties them, so a line that
 * should stay must be added anew each frame.
 */
#include "halvorn/hud/indicators/ScreenLineDrawer.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(ScreenLineDrawer)

void ScreenLineDrawer::Start() { material_ = new Material("colored"); }

void ScreenLineDrawer::AddLine(Vector2 from, Vector2 to, Color colour) {
  Add(std::array{from, to}, colour, false);
}

void ScreenLineDrawer::AddThickLine(Vector2 from, Vector2 to, Color colour) {
  Add(std::array{from, to}, colour, true);
}

void ScreenLineDrawer::AddCorner(Vector2 from, Vector2 corner, Vector2 to, Color colour,
                                 bool isThick) {
  Add(std::array{from, corner, to}, colour, isThick);
}

void ScreenLineDrawer::Add(std::span<const Vector2> points, Color colour, bool isThick) {
  if (std::exchange(frame_, Time::frameCount) != Time::frameCount)
    batches_.clear();  // nobody drew the last one
  const Vector2 screen(static_cast<float>(Screen::width()), static_cast<float>(Screen::height()));
  // In pixels, since parts of the picture differ in length across and up; sides taken from those
  // would not stand square to the line.
  const auto wayOf = [&](std::size_t line) {
    return Vector2::Scale(points[line + 1] - points[line], screen);
  };
  const float halfWidth = isThick ? HudIndicatorSettings::LineHalfWidth() : 0.5f;
  float reach = halfWidth * HudIndicatorSettings::PixelSize(screen.y);
  for (std::size_t i = 0; i + 1 < points.size(); ++i)  // thick corners would hide what is small
    reach = std::min(reach, wayOf(i).Magnitude() / 3);
  reach = std::max(reach, 0.5f);
  const auto sideOf = [&](std::size_t line) {
    if (line + 1 >= points.size()) return Vector2();
    const Vector2 way = wayOf(line).Normalized();
    return Vector2(-way.y / screen.x, way.x / screen.y) * reach;
  };
  const auto found = std::ranges::find(batches_, colour, &Batch::colour);
  auto& drawn =
      found != batches_.end() ? found->points : batches_.emplace_back(Batch{colour, {}}).points;
  Vector2 before, side = sideOf(0);
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    // Both quads at a corner use the sum of the two sides there, so they meet without gap or
    // overlap. With a reach of 2 pixels, going right and then up gives (0, 2) + (-2, 0) = (-2, 2),
    // the exact mitre of a right angle. Open ends add a zero side.
    const Vector2 next = sideOf(i + 1), from = before + side, to = side + next;
    drawn.insert(drawn.end(),
                 {points[i] - from, points[i] + from, points[i + 1] + to, points[i + 1] - to});
    before = std::exchange(side, next);
  }
}

/// Those that can't be drawn now are gone: they belong to their frame.
void ScreenLineDrawer::OnPostRender() {
  const auto player = PlayerCharacter::Instance();
  // Lines added in frame 10 may still be drawn in 11, but not in 12.
  const bool isNew = Time::frameCount <= frame_ + 1;  // frames without a picture may lie between
  const bool isDrawn =
      isNew && Time::timeScale != 0 && player && !player->IsDead() && !CheatCommands::IsHudHidden();
  if (isDrawn && !batches_.empty() && material_->SetPass(0)) {
    GL::PushMatrix();
    GL::LoadOrtho();
    for (const Batch& batch : batches_) {
      GL::Begin(GL::Quads);
      GL::Color(batch.colour);
      for (const Vector2 point : batch.points) GL::Vertex3(point.x, point.y, 0);
      GL::End();
    }
    GL::PopMatrix();
  }
  batches_.clear();
}

}  // namespace halvorn
