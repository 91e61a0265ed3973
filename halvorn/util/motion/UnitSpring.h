#pragma once

namespace halvorn {

/// Goes from 0 to 1 as a spring does that is let go.
struct UnitSpring {
  float progress = 0, velocity = 0;

  /// With a damping below 1 it swings past 1; the frequency is its stiffness, per second. An
  /// implicit step: it stays steady however long a frame takes.
  void Step(float damping, float frequency, float seconds) {
    const float pull = frequency * frequency * seconds, reach = pull * seconds;
    const float drag = 1 + 2 * seconds * damping * frequency, scale = 1 / (drag + reach);
    const float before = progress;
    progress = (drag * before + seconds * velocity + reach) * scale;
    velocity = (velocity + pull * (1 - before)) * scale;
  }
};

}  // namespace halvorn
