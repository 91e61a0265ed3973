#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/WiredEvent.h"

namespace engine {

class SkinnedMeshRenderer;
class Transform;

/// How one object moves. A key is a moment in seconds, then three numbers: [0.4, 0, 90, 0]. The way
/// between keys is smooth and never swings past them.
struct TransformTrack {
  std::vector<Vector4> position;  ///< metres, local
  std::vector<Vector4> rotation;  ///< degrees, local; 720 are two whole turns
  std::vector<Vector4> scale;
};

/// Calls an operation on the components of the animated object. In data a list of seconds, name
/// and, if it takes one, a value: [0.4, "PlayStep", 2].
struct AnimationEvent {
  float time = 0;
  WiredEvent::Call call;  ///< its target is none
};

/// What a clip can move.
struct AnimatedValue {
  enum Property : std::uint8_t { kRotation, kPosition, kScale, kBlendShape };

  Property property = kPosition;
  std::string path;   ///< from the animated object to the one that moves; empty for itself
  std::string shape;  ///< the name of a blend shape

  bool operator==(const AnimatedValue&) const = default;
};

/// A movement: NAME.clip.
///
///   { "length": 0.8, "tracks": { "lid": { "rotation": [[0, 0, 0, 0], [0.8, -70, 0, 0]] } } }
class AnimationClip : public Asset {
 public:
  float length = 1;  ///< seconds
  bool loop = false;
  std::map<std::string, TransformTrack> tracks;  ///< by path: "arm/hand"; "" is the object itself
  /// Path of the skinned mesh, name of the shape, then keys of seconds and weight, 0 to 100.
  std::map<std::string, std::map<std::string, std::vector<Vector2>>> blendShapes;
  std::vector<AnimationEvent> events;

  void OnLoaded() override;

  const std::vector<AnimatedValue>& Values() const { return values_; }
  /// Writes what Values has at that moment, in the same order: rotations as quaternions, all else
  /// from x on.
  void Sample(float seconds, Vector4* values) const;

  /// Makes the calls that lie after one moment and up to another, both in rounds since it began.
  void SendEvents(const Component& on, double after, double upTo) const;

 private:
  static constexpr float kRate = 60;      ///< samples a second, at least
  static constexpr float kLongest = 600;  ///< seconds

  std::vector<AnimatedValue> values_;  ///< rotations first
  std::size_t rotations_ = 0;
  std::vector<Vector4> samples_;  ///< all values of one moment side by side, to the very end

  TYPE(AnimationClip, Asset)
};

/// An animated value of one certain object.
class AnimatedTarget {
 public:
  AnimatedTarget(const AnimatedValue& value, const Transform& root);

  Vector4 Read() const;
  void Write(Vector4 value);

  AnimatedValue::Property property;
  Vector4 rest;  ///< what it was before anything moved it

 private:
  Ref<Transform> transform_;
  Ref<SkinnedMeshRenderer> face_;
  int shape_ = -1;
};

/// A share of the way between two values, rotations the short way round.
Vector4 BlendAnimated(AnimatedValue::Property property, Vector4 a, Vector4 b, float share);

}  // namespace engine
