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

void ScreenLineDrawer::AddLine(Vector2 from, Vector2 to, Color colour) {
  Add(from, to, colour, 0.5f);
}

void ScreenLineDrawer::AddThickLine(Vector2 from, Vector2 to, Color colour) {
  Add(from, to, colour, HudIndicatorSettings::LineHalfWidth());
}

void ScreenLineDrawer::Add(Vector2 from, Vector2 to, Color colour, float halfWidth) {
  if (std::exchange(frame_, Time::frameCount) != Time::frameCount)
    batches_.clear();  // nobody drew the last one
  const Vector2 screen(static_cast<float>(Screen::width()), static_cast<float>(Screen::height()));
  const Vector2 way = Vector2::Scale(to - from, screen).Normalized();
  const float reach = std::max(0.5f, halfWidth * HudIndicatorSettings::PixelSize(screen.y));
  const Vector2 side = Vector2(-way.y / screen.x, way.x / screen.y) * reach;
  const auto found = std::ranges::find(batches_, colour, &Batch::colour);
  auto& points =
      found != batches_.end() ? found->points : batches_.emplace_back(Batch{colour, {}}).points;
  points.insert(points.end(), {from - side, from + side, to + side, to - side});
}

/// Those that can't be drawn now are gone: they belong to their frame.
void ScreenLineDrawer::OnPostRender() {
  const auto player = PlayerCharacter::Instance();
  const bool isDrawn = Time::timeScale != 0 && player && !player->IsDead();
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
