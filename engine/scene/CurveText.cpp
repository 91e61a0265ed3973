// How curves, gradients and boxes are written in content.
#include <algorithm>

#include "engine/base/Curve.h"
#include "engine/base/Shapes.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"

namespace engine {

RECORD(Bounds, center, extents)
RECORD(Rect, x, y, width, height)

// [[time, value], ...], smooth by itself, or with slopes [time, value, in, out].
static void ReadCurve(JsonReader& reader, const Json& from, AnimationCurve& curve) {
  std::vector<std::vector<float>> keys;
  reader.Read(from, keys);
  // Cleared only after the list has been read, so a value that isn't a list of number lists throws
  // with the old curve intact. A key of the wrong length throws later, when the keys before it are
  // already in.
  curve.keys.clear();
  for (std::vector<float>& key : keys) {
    if (key.size() != 2 && key.size() != 4)
      throw JsonError(from, "A curve has keys of [time, value] or [time, value, in, out]");
    // Missing slopes become 0: [1, 5] turns into 1, 5, 0, 0.
    key.resize(4);
    curve.AddKey({key[0], key[1], key[2], key[3]});
  }
}
static Json WriteCurve(const AnimationCurve& curve) {
  std::vector<std::vector<float>> keys;
  for (const AnimationCurve::Key& key : curve.keys) {
    keys.push_back({key.time, key.value});
    // Slopes are left out only if both are 0, which is what ReadCurve puts back for a short key.
    if (key.inTangent != 0 || key.outTangent != 0)
      keys.back().insert(keys.back().end(), {key.inTangent, key.outTangent});
  }
  return ToJson(KindOf<std::vector<std::vector<float>>>(), &keys);
}

// [[time, colour], ...]; opacity is that of the colours.
static void ReadGradient(JsonReader& reader, const Json& from, Gradient& gradient) {
  constexpr auto kWanted = "A gradient is a list of keys [time, colour]";
  if (from.shape != Json::kList) throw JsonError(from, kWanted);
  std::vector<Gradient::ColorKey> colors;
  std::vector<Gradient::AlphaKey> alphas;
  for (const Json& key : from.items) {
    if (key.shape != Json::kList || key.items.size() != 2) throw JsonError(key, kWanted);
    float time;
    Color color;
    reader.Read(key.items[0], time);
    reader.Read(key.items[1], color);
    // Each key in the file feeds both lists at the same time, so colour and opacity share their
    // times after reading.
    colors.push_back({color, time});
    alphas.push_back({color.a, time});
  }
  gradient = Gradient(std::move(colors), std::move(alphas));
}
static Json WriteGradient(const Gradient& gradient) {
  std::vector<float> times;
  for (const Gradient::ColorKey& key : gradient.colorKeys) times.push_back(key.time);
  for (const Gradient::AlphaKey& key : gradient.alphaKeys) times.push_back(key.time);
  // Sorted first, since unique drops only neighbours that are equal. Colour keys at 0 and 1 with
  // opacity keys at 0 and 0.5 give 0, 0.5, 1.
  std::sort(times.begin(), times.end());
  times.erase(std::unique(times.begin(), times.end()), times.end());

  Json keys = Json::List();
  for (float time : times) {
    // Supplies both colour and opacity, also at a time where just one of the lists has a key.
    const Color color = gradient.Evaluate(time);
    keys.items.push_back(
        Json::List({ToJson(KindOf<float>(), &time), ToJson(KindOf<Color>(), &color)}));
  }
  return keys;
}

AT_START(SpellAs<AnimationCurve, &ReadCurve, &WriteCurve>());
AT_START(SpellAs<Gradient, &ReadGradient, &WriteGradient>());

}  // namespace engine
