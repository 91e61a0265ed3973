/*
 * Draws the game into a small offscreen picture and counts how often large parts of it swing
 * between bright and dark, or in and out of red. Each frame, Watch shrinks the picture, lets Turn
 * decide for each place whether it has just turned, and leaves the marks in turned_. WatchField
 * then adds them up over its rectangle and keeps the times of the turns of the last second. Leaps
 * boils the fields down to the worst of each sort. Watch has to run once for each frame, since the
 * sums reach over the last four calls.
 */
#include "tests/playtest/Flashes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/base/Color.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Transform.h"

namespace halvorn {

// What it compares. What is drawn is larger, since small pictures glow far too wide.
static constexpr int kWidth = 160, kHeight = 90, kScale = 4;

bool Flashes::Field::IsWhole() const { return right - left == kWidth; }

Flashes::Flashes() {
  Screen::OpenOffscreen(kWidth * kScale, kHeight * kScale);
  for (const Kind kind : {kLight, kRed}) {
    places_[kind].resize(kWidth * kHeight);
    turned_[kind].resize(kWidth * kHeight);
    fields_.emplace_back(0, 0, kWidth, kHeight, kind);
    // 25 overlapping parts, a third as wide and as high as the picture and a sixth apart: x = 1
    // spans the columns from 26 up to 80. Dividing last lets the outermost parts end exactly at
    // 160 and 90.
    for (int y = 0; y <= 4; ++y)
      for (int x = 0; x <= 4; ++x)
        fields_.emplace_back(x * kWidth / 6, y * kHeight / 6, (x + 2) * kWidth / 6,
                             (y + 2) * kHeight / 6, kind);
  }
}
Flashes::~Flashes() { Screen::Close(); }

/// Whether it has turned brighter or darker by now. Only a tenth of white counts, and only below
/// four fifths of it; of red, a sixteenth.
int Flashes::Turn(Place& place, Kind kind, float value) {
  constexpr float kBright = 0.8f;
  const float least = kind == kLight ? 0.1f : 0.0625f;
  // Both ends stretch since the last turn, so slow changes add up: from 0.20 over 0.25 to 0.31,
  // light turns in the third frame. Both then start again at 0.31, and a fall to 0.20 turns it
  // back.
  place.low = std::min(place.low, value);
  place.high = std::max(place.high, value);
  const float change = place.rises ? place.high - value : value - place.low;
  // The darker end of the change decides: from 0.85 to 1 doesn't count, from 0.7 to 1 does.
  if (change < least || (kind == kLight && (place.rises ? value : place.low) >= kBright)) return 0;
  place = {value, value, !place.rises};
  return place.rises ? 1 : -1;
}

/// The picture as small as it is compared, in amounts of light.
static std::vector<Vector3> Look() {
  // Averages have to be taken of amounts of light, not of stored values. The table is worked out
  // once, as each frame looks into it 691,200 times.
  static const auto light = [] {
    std::array<float, 256> light;
    for (int i = 0; i < 256; ++i) light[i] = Color(static_cast<float>(i) / 255, 0, 0).Linear().r;
    return light;
  }();
  const auto picture = Screen::ReadPixels();
  std::vector<Vector3> small(kWidth * kHeight);
  for (int y = 0; y < kHeight * kScale; ++y)
    for (int x = 0; x < kWidth * kScale; ++x) {
      const Color32 c = picture[y * kWidth * kScale + x];
      // Pixel 7 of row 5 belongs to place 1 of row 1, which is index 161.
      small[y / kScale * kWidth + x / kScale] += {light[c.r], light[c.g], light[c.b]};
    }
  for (Vector3& place : small) place /= kScale * kScale;
  return small;
}

void Flashes::Watch() {
  constexpr float kTurn = 1;  // degrees; whoever plays here looks to and fro faster than people do
  const Vector3 look = Camera::main() ? Camera::main()->transform->Forward() : Vector3::Forward;
  const bool isElsewhere = Vector3::Angle(std::exchange(look_, look), look) > kTurn;
  const std::vector<Vector3> picture = Look();
  for (std::size_t i = 0; i < picture.size(); ++i) {
    const auto [r, g, b] = picture[i];
    // With 0.5, 0.05 and 0.05 red has more than 0.8 of the sum, 0.48, and the value is 0.4. Black
    // is kept out by r > 0.
    const bool isRed = r > 0 && r >= 0.8f * (r + g + b);
    const float values[] = {0.2126f * r + 0.7152f * g + 0.0722f * b, isRed ? r - g - b : 0};
    for (const Kind kind : {kLight, kRed}) {
      Place& place = places_[kind][i];
      // A turned view changes places without any flash. With both ends at the present value, Turn
      // finds a change of 0.
      if (isElsewhere) place.low = place.high = values[kind];
      turned_[kind][i] = Turn(place, kind, values[kind]);
    }
  }
  for (Field& field : fields_) WatchField(field);
}

void Flashes::WatchField(Field& field) {
  constexpr float kLarge = 0.25f;  // of it
  int risen = 0, fallen = 0;
  for (int y = field.bottom; y < field.top; ++y)
    for (int x = field.left; x < field.right; ++x) {
      const int turned = turned_[field.kind][y * kWidth + x];
      risen += turned > 0;
      fallen += turned < 0;
    }
  const int size = (field.right - field.left) * (field.top - field.bottom);
  // A flash may spread over some frames: a tenth of the places in each of three frames makes 0.3,
  // which is beyond kLarge.
  const auto add = [=](std::array<float, 4>& parts, int places) {
    std::rotate(parts.begin(), parts.begin() + 1, parts.end());
    parts.back() = static_cast<float>(places) / static_cast<float>(size);
    return std::accumulate(parts.begin(), parts.end(), 0.f);
  };
  const float up = add(field.risen, risen), down = add(field.fallen, fallen);
  const float now = Time::unscaledTime;
  std::erase_if(field.turns, [=](float time) { return now - time > 1; });
  // What only moves through a small part turns as much of it dark as bright.
  const float most = field.IsWhole() ? std::max(up, down) : std::abs(up - down);
  // The same swing stays in the sums for four frames, so it counts only if it goes the other way
  // than the last one counted.
  if (most < kLarge || field.rises == (up > down)) return;
  field.rises = up > down;
  field.turns.push_back(now);
  const float flashes = static_cast<float>(field.turns.size()) / 2;  // up and down again
  // Seven turns within a second are 3.5 flashes and beyond the limit; six are 3 and within it.
  field.times += flashes > 3;
  if (flashes <= field.most) return;
  field.most = flashes;
  field.where = Text("after ", now, " s");
}

std::vector<Onlooker::Leap> Flashes::Leaps() const {
  std::vector<Onlooker::Leap> worst(2 * kKinds);
  worst[0].what = "flashes a second ";
  worst[1].what = "flashes a second in a part of the picture ";
  worst[2].what = "red flashes a second ";
  worst[3].what = "red flashes a second in a part of the picture ";
  for (const Field& field : fields_) {
    // Matches the order of the texts above: a part in red is 2 * 1 + 1 = 3.
    Onlooker::Leap& leap = worst[2 * field.kind + !field.IsWhole()];
    // The highest count of one field, not a sum, since the parts overlap and would count the same
    // flash repeatedly.
    leap.times = std::max(leap.times, field.times);
    if (field.most <= leap.worst) continue;
    leap.worst = field.most;
    leap.where = field.where;
  }
  std::erase_if(worst, [](const Onlooker::Leap& leap) { return leap.times == 0; });
  return worst;
}

}  // namespace halvorn
