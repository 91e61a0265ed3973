/*
 * Plots a leg's recorded channels in the bottom right corner and averages the time between its
 * lifts. Update hangs a ValueHistory on the leg while gizmos are on; OnGUI draws whenever it finds
 * one, so removing it also ends the plot.
 */
#include "halvorn/developer/motion/StepGraph.h"

#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/animation/walkers/SolverComponent.h"

namespace halvorn {

RECORD(GraphChannel, name, color, visible)
DESCRIBE(StepGraph, FIELDS(leg, channels))

constexpr int kFrames = 240;

void StepGraph::Update() {
  if (!leg || !*Camera::drawGizmos) return OnDisable();
  if (!leg->leg.history) leg->leg.history = std::make_unique<ValueHistory>(kFrames);
  // Goes on only in the frame a planted foot leaves the ground; the exchange must come first, as
  // the second test reads the new value.
  if (!std::exchange(wasPlanted_, leg->leg.planted) || wasPlanted_) return;
  // Lifts at 10 and 10.8 seconds add 800; gaps of 5 seconds or more are left out of the average,
  // though lastLift_ still moves on.
  if (const float pause = Time::time - std::exchange(lastLift_, Time::time); pause < 5)
    pauses_.Add(Mathf::RoundToInt(pause * 1000));
}

void StepGraph::OnDisable() {
  if (leg) leg->leg.history.reset();
}

void StepGraph::OnGUI() {
  if (!leg || !leg->leg.history) return;
  constexpr float kWidth = 480, kHeight = 120, kMargin = 24;
  const Rect place{Screen::width() - kWidth - kMargin, Screen::height() - kHeight - kMargin, kWidth,
                   kHeight};
  GUI::color = {0, 0, 0, 0.7f};
  GUI::Box(place);
  ValueHistory& history = *leg->leg.history;
  float line = place.y + 4;
  for (const GraphChannel& channel : channels) {
    if (!channel.visible) continue;
    GUI::color = channel.color;
    Vector2 before;
    for (int i = 1; i < kFrames; ++i) {  // the oldest first
      const ValueHistory::Record& record = history.Get(i);
      const auto value = record.find(channel.name);
      const float height = value == record.end() ? 0 : Mathf::Clamp(value->second, -1, 1);
      // Two pixels a frame. A value of 1 lies 6 pixels below the top edge, -1 lies 6 above the
      // bottom.
      const Vector2 point{place.x + kWidth * static_cast<float>(i) / kFrames,
                          place.y + kHeight * (0.5f - 0.45f * height)};
      if (i > 1) GUI::DrawLine(before, point);
      before = point;
    }
    GUI::color = Color::White;
    GUI::Label({place.x + 8, line, kWidth, 16}, channel.name, {.textColor = channel.color});
    line += 16;
  }
  GUI::color = Color::White;
  GUI::Label({place.x + 8, line, kWidth, 16},
             Text("a step in ", Mathf::RoundToInt(pauses_.Average()), " ms"));
}

}  // namespace halvorn
