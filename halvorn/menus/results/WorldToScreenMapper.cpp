/*
 * Draws a graph as a line of steps over a filled area and uncovers it from left to right. The Plot
 * methods store points between 0 and 1 in both directions; Update advances the progress in real
 * time, and Draw cuts the line there and fits it to the rectangle.
 */
#include "halvorn/menus/results/WorldToScreenMapper.h"

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Sheet.h"

namespace halvorn {

DESCRIBE(WorldToScreenMapper, FIELDS(label, lineWidth, delay, duration, fillColor))

static float PartOf(float time, float total) {
  // Without a total time everything lies at the right edge, and nothing is divided by 0.
  return total > 0 ? Mathf::Clamp01(time / total) : 1;
}

// Expects the times in ascending order. Events at 30 and 60 of 120 seconds give (0, 0), (0.25, 0),
// (0.25, 0.5), (0.5, 0.5), (0.5, 1), (1, 1).
void WorldToScreenMapper::PlotEventTimes(const std::vector<float>& times, float totalTime) {
  if (label) label->text = Text(times.size());
  points_ = {{0, 0}};
  const auto count = static_cast<float>(times.size());
  for (std::size_t i = 0; i < times.size(); ++i) {
    const float x = PartOf(times[i], totalTime), step = static_cast<float>(i);
    points_.insert(points_.end(), {{x, step / count}, {x, (step + 1) / count}});
  }
  points_.emplace_back(1, times.empty() ? 0 : 1);
}

void WorldToScreenMapper::PlotSamples(const std::vector<RunStatistics::HealthSample>& samples,
                                      float totalTime) {
  if (label) label->text.clear();
  points_.clear();
  float most = 0;
  for (const auto& sample : samples) most = Mathf::Max(most, sample.value);
  for (const auto& [time, value] : samples) {
    // The highest sample reaches the top, and values below 0 lie on the bottom.
    const float x = PartOf(time, totalTime), y = most > 0 ? Mathf::Max(value, 0.0f) / most : 0;
    // Holds the last height up to this sample, so that a change is an upright step and not a
    // slope.
    if (!points_.empty()) points_.emplace_back(x, points_.back().y);
    points_.emplace_back(x, y);
  }
  if (!points_.empty()) points_.emplace_back(1, points_.back().y);
}

void WorldToScreenMapper::RevealAtOnce() {
  isRevealed_ = true;
  progress_ = delay + duration;
}

void WorldToScreenMapper::Hide() {
  isRevealed_ = false;
  progress_ = 0;
}

void WorldToScreenMapper::Update() {
  if (isRevealed_) progress_ = Mathf::Min(progress_ + Time::unscaledDeltaTime, delay + duration);
}

std::vector<Vector2> WorldToScreenMapper::CutAt(float fraction) const {
  if (fraction >= 1) return points_;
  std::vector<Vector2> part;
  for (const Vector2 point : points_) {
    part.push_back(point);
    if (point.x < fraction) continue;
    // Moving the point back changes no height, since the points make steps: cut at 0.3, a flat
    // piece from 0.25 to 0.5 keeps its y.
    part.back().x = fraction;
    break;
  }
  return part;
}

void WorldToScreenMapper::Draw(Sheet& sheet) const {
  const Ref<RectTransform> rectangle = RectTransform::Of(*this);
  if (!rectangle || progress_ <= delay) return;
  const Rect rect = rectangle->GetRect();
  std::vector<Vector2> line = CutAt(duration > 0 ? (progress_ - delay) / duration : 1);
  for (Vector2& point : line) point = rect.Min() + Vector2::Scale(point, rect.Size());
  if (line.size() < 2) return;
  // Only the flat pieces have an area below them; upright ones have no width and are passed over.
  for (std::size_t i = 1; i < line.size(); ++i)
    if (line[i].x > line[i - 1].x)
      sheet.AddRect({line[i - 1].x, rect.y, line[i].x - line[i - 1].x, line[i].y - rect.y},
                    {0, 0, 1, 1}, fillColor);
  sheet.AddLine(line, false, lineWidth, color);
}

}  // namespace halvorn
