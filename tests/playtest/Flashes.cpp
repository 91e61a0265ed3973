#include "tests/playtest/Flashes.h"

#include <algorithm>
#include <numeric>

#include "engine/base/Color.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"

namespace halvorn {

Flashes::Flashes() {
  Screen::OpenOffscreen(160, 90);
  worst_.what = "flashes a second ";
}
Flashes::~Flashes() { Screen::Close(); }

/// Only what changes by a tenth of white counts, and only below four fifths of it.
bool Flashes::Turn(Place& place, float light) const {
  constexpr float kChange = 0.1f, kBright = 0.8f;
  place.low = std::min(place.low, light);
  place.high = std::max(place.high, light);
  const float change = place.rises ? place.high - light : light - place.low;
  if (change < kChange || (place.rises ? light : place.low) >= kBright) return false;
  place = {light, light, !place.rises};
  return true;
}

void Flashes::Watch() {
  constexpr float kLarge = 0.25f;  // of the picture
  constexpr int kMost = 6;         // turns: up and down three times
  const auto picture = Screen::ReadPixels();
  places_.resize(picture.size());
  int risen = 0, fallen = 0;
  for (std::size_t i = 0; i < picture.size(); ++i) {
    const Color c = Color(picture[i]).Linear();
    if (Turn(places_[i], 0.2126f * c.r + 0.7152f * c.g + 0.0722f * c.b))
      ++(places_[i].rises ? risen : fallen);
  }

  const auto add = [&](std::array<float, 4>& parts, int places) {
    std::rotate(parts.begin(), parts.begin() + 1, parts.end());
    parts.back() = static_cast<float>(places) / static_cast<float>(picture.size());
    return std::accumulate(parts.begin(), parts.end(), 0.f);
  };
  const float up = add(risen_, risen), down = add(fallen_, fallen);
  const float now = Time::unscaledTime;
  std::erase_if(turns_, [=](float time) { return now - time > 1; });
  if (std::max(up, down) < kLarge || rises_ == (up > down)) return;
  rises_ = up > down;
  turns_.push_back(now);
  const int turns = static_cast<int>(turns_.size());
  if (turns <= kMost) return;
  ++worst_.times;
  if (static_cast<float>(turns) / 2 <= worst_.worst) return;
  worst_.worst = static_cast<float>(turns) / 2;
  worst_.where = Text("after ", now, " s");
}

}  // namespace halvorn
