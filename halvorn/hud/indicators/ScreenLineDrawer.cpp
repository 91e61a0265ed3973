#include "halvorn/hud/indicators/ScreenLineDrawer.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(ScreenLineDrawer)

void ScreenLineDrawer::Start() { material_ = new Material("colored"); }

std::vector<Vector2>& ScreenLineDrawer::PointsOf(std::vector<Batch>& batches, Color colour) {
  if (std::exchange(frame_, Time::frameCount) != Time::frameCount) {  // nobody drew the last one
    thin_.clear();
    thick_.clear();
  }
  const auto found = std::ranges::find(batches, colour, &Batch::colour);
  return found != batches.end() ? found->points : batches.emplace_back(Batch{colour, {}}).points;
}

void ScreenLineDrawer::AddLine(Vector2 from, Vector2 to, Color colour) {
  auto& points = PointsOf(thin_, colour);
  points.insert(points.end(), {from, to});
}

void ScreenLineDrawer::AddThickLine(Vector2 from, Vector2 to, Color colour) {
  const Vector2 screen(static_cast<float>(Screen::width()), static_cast<float>(Screen::height()));
  const Vector2 way = Vector2::Scale(to - from, screen).Normalized();
  const Vector2 side =
      Vector2(-way.y / screen.x, way.x / screen.y) * HudIndicatorSettings::LineHalfWidth();
  auto& points = PointsOf(thick_, colour);
  points.insert(points.end(), {from - side, from + side, to + side, to - side});
}

/// Those that can't be drawn now are gone: they belong to their frame.
void ScreenLineDrawer::OnPostRender() {
  const auto player = PlayerCharacter::Instance();
  const bool isDrawn = Time::timeScale != 0 && player && !player->IsDead();
  if (isDrawn && (!thin_.empty() || !thick_.empty()) && material_->SetPass(0)) {
    GL::PushMatrix();
    GL::LoadOrtho();
    Draw(thin_, GL::Lines);
    Draw(thick_, GL::Quads);
    GL::PopMatrix();
  }
  thin_.clear();
  thick_.clear();
}

void ScreenLineDrawer::Draw(std::vector<Batch>& batches, int mode) {
  for (const Batch& batch : batches) {
    GL::Begin(static_cast<GL::Mode>(mode));
    GL::Color(batch.colour);
    for (const Vector2 point : batch.points) GL::Vertex3(point.x, point.y, 0);
    GL::End();
  }
}

}  // namespace halvorn
