/*
 * Bakes a clip's keys into evenly spaced samples on loading, so that playing only has to mix two
 * neighbouring rows. OnLoaded builds a curve for each number of each track, and SampleAll fills
 * the rows from them, with rotations as quaternions. Sample gives a pose in the order of Values,
 * and an AnimatedTarget ties one such value to a transform or blend shape. SendEvents works apart
 * from this, on the list of events. Changes to the tracks show only once OnLoaded has run again.
 */
#include "engine/animation/AnimationClip.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"

namespace engine {

RECORD(TransformTrack, position, rotation, scale)
DESCRIBE(AnimationClip, FIELDS(length, loop, tracks, blendShapes, events))

AT_START(Resources::Keep<AnimationClip>("shared", "clip"));

static void ReadEvent(JsonReader& reader, const Json& from, AnimationEvent& event) {
  if (from.shape != Json::kList || from.items.size() < 2 || from.items.size() > 3)
    throw JsonError(from, "An event is a list of seconds, name and perhaps a value");
  // Starts from a blank event, so that no text or number of an earlier value remains.
  event = {};
  reader.Read(from.items[0], event.time);
  reader.Read(from.items[1], event.call.operation);
  event.call.hasConstant = from.items.size() == 3;
  if (!event.call.hasConstant) return;
  if (from.items[2].shape == Json::kText)
    event.call.text = from.items[2].text;
  else
    reader.Read(from.items[2], event.call.number);
}
static Json WriteEvent(const AnimationEvent& event) {
  std::vector<Json> items{double(event.time), event.call.operation};
  if (event.call.hasConstant && event.call.text.empty()) items.emplace_back(event.call.number);
  if (!event.call.text.empty()) items.emplace_back(event.call.text);
  return Json::List(std::move(items));
}
AT_START(SpellAs<AnimationEvent, &ReadEvent, &WriteEvent>());

namespace {

/// Smooth through its keys, without ever swinging past one.
class KeyedCurve {
 public:
  KeyedCurve(std::vector<Vector2> keys, bool loop) : keys_(std::move(keys)) {
    // Needs at least one key, or this would wrap around; OnLoaded skips empty lists.
    const std::size_t last = keys_.size() - 1;
    slopes_.resize(keys_.size());
    // The first and last slopes stay 0, so a curve that doesn't loop starts and ends at rest.
    for (std::size_t i = 1; i < last; ++i) slopes_[i] = Slope(Rise(i - 1), Rise(i));
    // A loop that ends where it began goes through that place without stopping.
    if (loop && last > 0) slopes_[0] = slopes_[last] = Slope(Rise(last - 1), Rise(0));
  }

  float At(float time) const {
    // Finds the first key later than the time. Of two keys at the same moment the second one wins
    // from then on, which makes a jump, and the span below is never 0.
    const auto next = std::upper_bound(keys_.begin(), keys_.end(), time,
                                       [](float t, Vector2 key) { return t < key.x; });
    if (next == keys_.begin()) return keys_.front().y;
    if (next == keys_.end()) return keys_.back().y;
    const std::size_t i = next - keys_.begin() - 1;
    const float span = keys_[i + 1].x - keys_[i].x, t = (time - keys_[i].x) / span;
    const float s = 1 - t;
    // A cubic Hermite curve. Halfway, at t = 0.5, each key's value counts half and the slopes add
    // (first - second) * span / 8.
    return keys_[i].y * (1 + 2 * t) * s * s + keys_[i + 1].y * (3 - 2 * t) * t * t +
           (slopes_[i] * s - slopes_[i + 1] * t) * t * s * span;
  }

 private:
  float Rise(std::size_t i) const {
    return (keys_[i + 1].y - keys_[i].y) / Mathf::Max(keys_[i + 1].x - keys_[i].x, 1e-6f);
  }
  static float Slope(float before, float after) {
    // The harmonic mean leans towards the flatter side: 1 and 3 give 1.5. Where the curve turns or
    // one side is flat the slope is 0, which keeps it from swinging past the key and also avoids
    // dividing by 0.
    return before * after > 0 ? 2 * before * after / (before + after) : 0;
  }
  std::vector<Vector2> keys_;  ///< time and value
  std::vector<float> slopes_;
};

/// One curve for each of a track's numbers.
struct Curves {
  AnimatedValue value;
  std::vector<KeyedCurve> numbers;
};

Curves FromTrack(AnimatedValue value, std::vector<Vector4> keys, bool loop) {
  // Stable, so that two keys at the same moment keep their order in the data, which decides the
  // direction of the jump.
  std::stable_sort(keys.begin(), keys.end(), [](Vector4 a, Vector4 b) { return a.x < b.x; });
  Curves curves{std::move(value), {}};
  for (int number = 1; number <= 3; ++number) {
    std::vector<Vector2> one;
    // Number 0 is the time, so the values are 1 to 3: the key [0.4, 0, 90, 0] gives the second
    // curve the point (0.4, 90).
    for (const Vector4& key : keys) one.emplace_back(key.x, (&key.x)[number]);
    curves.numbers.emplace_back(std::move(one), loop);
  }
  return curves;
}

/// All values at so many moments, the first `rotations` of them as turns.
std::vector<Vector4> SampleAll(const std::vector<Curves>& all, std::size_t rotations, float length,
                               std::size_t moments) {
  std::vector<Vector4> samples(moments * all.size());
  for (std::size_t moment = 0; moment < moments; ++moment) {
    // Needs at least two moments, or this divides by 0. The last row lies exactly at the length.
    const float time = length * static_cast<float>(moment) / static_cast<float>(moments - 1);
    Vector4* row = samples.data() + moment * all.size();
    for (std::size_t i = 0; i < all.size(); ++i) {
      for (std::size_t number = 0; number < all[i].numbers.size(); ++number)
        (&row[i].x)[number] = all[i].numbers[number].At(time);
      if (i >= rotations) continue;
      // The angles are interpolated before they become a quaternion, which can't tell 720 degrees
      // from 0; this way whole turns survive as many small steps.
      const Quaternion turn = Quaternion::Euler(Vector3(row[i]));
      row[i] = {turn.x, turn.y, turn.z, turn.w};
      // Neighbours on the same side, so that plain numbers lie between them.
      if (moment > 0 && Vector4::Dot(row[i], (row - all.size())[i]) < 0) row[i] = -row[i];
    }
  }
  return samples;
}

}  // namespace

void AnimationClip::OnLoaded() {
  std::vector<Curves> all;
  const auto add = [&](AnimatedValue::Property property,
                       std::vector<Vector4> TransformTrack::*keys) {
    for (const auto& [path, track] : tracks)
      if (!(track.*keys).empty()) all.push_back(FromTrack({property, path, {}}, track.*keys, loop));
  };
  add(AnimatedValue::kRotation, &TransformTrack::rotation);
  // Rotations have to be added first: this count tells SampleAll which values to convert and
  // Sample which ones to normalize.
  rotations_ = all.size();
  add(AnimatedValue::kPosition, &TransformTrack::position);
  add(AnimatedValue::kScale, &TransformTrack::scale);
  for (const auto& [path, shapes] : blendShapes)
    for (const auto& [shape, keys] : shapes)
      if (!keys.empty())
        all.push_back({{AnimatedValue::kBlendShape, path, shape}, {KeyedCurve(keys, loop)}});

  // Written as a negation so that NaN is refused too.
  if (!(length <= kLongest)) throw std::length_error(Text("A clip can't be ", length, " s long"));
  // Keeps the divisions by length valid and gives even the shortest clip two rows, as SampleAll
  // and Sample need.
  length = Mathf::Max(length, 1e-3f);
  values_.clear();
  for (const Curves& curves : all) values_.push_back(curves.value);
  // 0.51 s gives 30.6, so 31 steps and 32 rows, slightly closer together than 1/60 s.
  const auto last = static_cast<std::size_t>(std::ceil(length * kRate));
  samples_ = SampleAll(all, rotations_, length, last + 1);
}

void AnimationClip::Sample(float seconds, Vector4* values) const {
  const std::size_t count = values_.size();
  if (count == 0) return;
  const float last = static_cast<float>(samples_.size() / count - 1);
  const float at = Mathf::Clamp01(seconds / length) * last;
  // Stops one row short so that a next row exists even at the end. With 30 steps in 0.5 s, 0.26 s
  // lies at 15.6, row 15 with a share of 0.6; 0.5 s takes row 29 with a share of 1.
  const auto moment = static_cast<std::size_t>(Mathf::Min(at, last - 1));
  const float share = at - static_cast<float>(moment);
  const Vector4* a = samples_.data() + moment * count;
  const Vector4* b = a + count;
  for (std::size_t i = 0; i < count; ++i) values[i] = a[i] + (b[i] - a[i]) * share;
  // A straight mix of two unit quaternions is shorter than 1. It can't be 0, since neighbours were
  // put on the same side.
  for (std::size_t i = 0; i < rotations_; ++i)
    values[i] = values[i] / std::sqrt(values[i].SqrMagnitude());
}

void AnimationClip::SendEvents(const Component& on, double after, double upTo) const {
  WiredEvent due;
  for (const AnimationEvent& event : events) {
    // How often its moment has come by then.
    const auto times = [&](double round) {
      // For a looping clip of 1 s with an event at 0.25 s, the count is 0 at round 0.2 and 2 at
      // round 1.3, so that step sends it twice. Without a loop it is sent once at most.
      const double count = std::floor(round - event.time / length) + 1;
      return loop ? count : Mathf::Clamp(count, 0.0, 1.0);
    };
    for (double count = times(after); count < times(upTo); ++count) {
      const std::size_t before = due.calls.size();
      for (Component* component : on.gameObject->Components()) {
        if (!component->Type().FindOperation(event.call.operation)) continue;
        due.calls.push_back(event.call);
        due.calls.back().target = component;
      }
      if (due.calls.size() == before)
        Log::Warning(Text("The clip ", Name(), " calls \"", event.call.operation,
                          "\", which nothing beside it has"),
                     &on);
    }
  }
  // Calls are made only after the events and components have been walked, since an operation may
  // change either.
  due.Invoke();
}

// ---- Targets -----------------------------------------------------------------------------------

AnimatedTarget::AnimatedTarget(const AnimatedValue& value, const Transform& root)
    : property(value.property) {
  transform_ =
      value.path.empty() ? Ref<Transform>(root.gameObject->transform) : root.Find(value.path);
  const bool isShape = property == AnimatedValue::kBlendShape;
  if (isShape && transform_) {
    face_ = transform_->GetComponent<SkinnedMeshRenderer>();
    if (face_) shape_ = face_->FindBlendShape(value.shape);
  }
  // What is missing only brings a warning; the target remains in its place, so that the others
  // still match the clip's values by index.
  if (!transform_ || (isShape && shape_ < 0))
    Log::Warning(Text("A clip moves ", transform_ ? "the shape \"" : "\"",
                      transform_ ? value.shape : value.path, "\", which isn't there"),
                 &root);
  rest = Read();
}

Vector4 AnimatedTarget::Read() const {
  const Transform* transform = transform_.Get();
  if (!transform) return {};
  switch (property) {
    case AnimatedValue::kRotation: {
      const Quaternion turn = transform->LocalRotation();
      return {turn.x, turn.y, turn.z, turn.w};
    }
    case AnimatedValue::kPosition:
      return Vector4(transform->LocalPosition());
    case AnimatedValue::kScale:
      return Vector4(transform->LocalScale());
    case AnimatedValue::kBlendShape:
      return {face_ ? face_->GetBlendShapeWeight(shape_) : 0, 0};
  }
  return {};
}

void AnimatedTarget::Write(Vector4 value) {
  Transform* transform = transform_.Get();
  if (!transform) return;
  // What stands still is left alone: every write makes physics and drawing look again.
  const auto same = [&](const auto& now) {
    // Compares as many floats as the present value has, four for a quaternion and three for a
    // vector, and relies on their lying side by side from x on.
    return std::equal(&now.x, &now.x + sizeof(now) / sizeof(float), &value.x);
  };
  switch (property) {
    case AnimatedValue::kRotation:
      if (!same(transform->LocalRotation()))
        transform->SetLocalRotation({value.x, value.y, value.z, value.w});
      break;
    case AnimatedValue::kPosition:
      if (!same(transform->LocalPosition())) transform->SetLocalPosition(Vector3(value));
      break;
    case AnimatedValue::kScale:
      if (!same(transform->LocalScale())) transform->SetLocalScale(Vector3(value));
      break;
    case AnimatedValue::kBlendShape:
      if (face_) face_->SetBlendShapeWeight(shape_, value.x);
      break;
  }
}

Vector4 BlendAnimated(AnimatedValue::Property property, Vector4 a, Vector4 b, float share) {
  if (property != AnimatedValue::kRotation) return a + (b - a) * share;
  // A quaternion and its negative are the same turn; flipping one takes the shorter way.
  if (Vector4::Dot(a, b) < 0) b = -b;
  const Vector4 between = a + (b - a) * share;
  const float square = between.SqrMagnitude();
  // A target without its transform reads as all zeros, and at share 0 that leaves nothing to
  // normalize.
  return square > 0 ? between / std::sqrt(square) : b;
}

}  // namespace engine
