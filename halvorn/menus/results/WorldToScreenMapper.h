#pragma once

#include <string>
#include <vector>

#include "engine/ui/Graphic.h"
#include "halvorn/Engine.h"
#include "halvorn/platform/saves/RunRecord.h"

namespace engine {
class Label;
}

namespace halvorn {

/// A graph of a run on the statistics page: steps in its rectangle, from the run's start on the
/// left to its end. It draws itself from there when it is revealed.
class WorldToScreenMapper : public Graphic {
 public:
  Ref<Label> label;       ///< says how many there were; may be none
  float lineWidth = 4;    ///< canvas units
  float delay = 0.15f;    ///< seconds from being revealed to the first stroke
  float duration = 0.4f;  ///< seconds from the first stroke to the last
  Color fillColor;        ///< below the line

  /// One step up for each event.
  void PlotEventTimes(const std::vector<float>& times, float totalTime);
  void PlotSamples(const std::vector<RunStatistics::HealthSample>& samples, float totalTime);

  /// Begins to draw, if it hasn't.
  void Reveal() { isRevealed_ = true; }
  void RevealAtOnce();
  void Hide();

  /// Its corners, 0 to 1 in the rectangle, as far as a part of the width.
  std::vector<Vector2> CutAt(float fraction) const;

  void Draw(Sheet& sheet) const override;

 protected:
  void Update() override;

 private:
  std::vector<Vector2> points_;
  bool isRevealed_ = false;
  float progress_ = 0;  ///< seconds of real time since it was revealed

  TYPE(WorldToScreenMapper, Graphic)
};

}  // namespace halvorn
