/*
 * Gives float vectors of two, three and four parts their shared arithmetic through a base template
 * that calls back into the derived type. A new size supplies Dot, +, -, * and / by a number, and
 * gets lengths, angles, blending, damping and comparison from them. The integer vectors stand
 * apart and compare exactly. Float == tolerates rounding, so hashed containers must pair
 * VectorHash with ExactlyEqual, which agree on what the same key is.
 */
#pragma once

#include <cmath>
#include <compare>
#include <cstdint>

#include "engine/base/Mathf.h"

namespace engine {

/// What vectors of every size have in common.
template <class V>
struct VectorBase {
  constexpr float SqrMagnitude() const { return V::Dot(Self(), Self()); }
  float Magnitude() const { return std::sqrt(SqrMagnitude()); }
  /// Zero when it is 1e-5 long or shorter.
  V Normalized() const {
    const float length = Magnitude();
    return length > 1e-5f ? Self() / length : V();
  }
  void Normalize() { static_cast<V&>(*this) = Normalized(); }

  static float Distance(V a, V b) { return (a - b).Magnitude(); }
  /// Degrees, 0 to 180; 0 when one of them is zero.
  static float Angle(V from, V to) {
    // One root of the product gives both lengths multiplied: squares of 9 and 16 give 12.
    const float lengths = std::sqrt(from.SqrMagnitude() * to.SqrMagnitude());
    if (lengths < 1e-15f) return 0;
    // Rounding can push the quotient of parallel vectors slightly past 1, where acos gives NaN.
    return std::acos(Mathf::Clamp(V::Dot(from, to) / lengths, -1.0f, 1.0f)) * Mathf::kRad2Deg;
  }
  // A `t` outside 0 to 1 goes beyond the ends: from 2 to 4 with 1.5 gives 5.
  static constexpr V LerpUnclamped(V a, V b, float t) { return a + (b - a) * t; }
  static constexpr V Lerp(V a, V b, float t) { return LerpUnclamped(a, b, Mathf::Clamp01(t)); }
  static V MoveTowards(V current, V target, float maxDistance) {
    const V way = target - current;
    const float distance = way.Magnitude();
    // The test for 0 matters when maxDistance is negative, which moves away from the target:
    // without it, equal points would divide by zero. Returning `target` itself makes the arrival
    // exact.
    if (distance == 0 || distance <= maxDistance) return target;
    return current + way * (maxDistance / distance);
  }
  static V ClampMagnitude(V vector, float maxLength) {
    // Comparing squares spares the root for vectors within the limit. An infinite limit stays
    // infinite when squared, so it leaves finite vectors as they are.
    return vector.SqrMagnitude() > maxLength * maxLength ? vector.Normalized() * maxLength : vector;
  }
  /// Follows `target` like a critically damped spring that takes about `smoothTime` seconds.
  static V SmoothDamp(V current, V target, V& velocity, float smoothTime,
                      float maxSpeed = Mathf::kInfinity, float deltaTime = Time::deltaTime) {
    // `velocity` carries the motion from one call to the next, so the caller keeps it, starting
    // with zero for something at rest. The lower bound keeps omega finite when smoothTime is 0.
    smoothTime = Mathf::Max(0.0001f, smoothTime);
    const float omega = 2 / smoothTime;
    const float x = omega * deltaTime;
    // Approximates e to the power of -x without calling exp: for x = 1 it gives 1 / 2.715, about
    // 0.368.
    const float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
    // Shortening the gap limits the speed: a target further off than maxSpeed * smoothTime pulls
    // no harder than one at that distance. `current - change` below is then the nearer goal.
    const V change = ClampMagnitude(current - target, maxSpeed * smoothTime);
    const V impulse = (velocity + change * omega) * deltaTime;
    const V next = current - change + (change + impulse) * decay;
    // Positive when `next` lies past the target as seen from `current`: from 0 to 10, a step to 11
    // gives 10 * 1.
    if (V::Dot(target - current, next - target) > 0) {  // never beyond the target
      velocity = V();
      return target;
    }
    velocity = (velocity - impulse * omega) * decay;
    return next;
  }

  constexpr V& operator+=(V other) { return static_cast<V&>(*this) = Self() + other; }
  constexpr V& operator-=(V other) { return static_cast<V&>(*this) = Self() - other; }
  constexpr V& operator*=(float factor) { return static_cast<V&>(*this) = Self() * factor; }
  constexpr V& operator/=(float divisor) { return static_cast<V&>(*this) = Self() / divisor; }
  friend constexpr V operator-(V vector) { return vector * -1; }
  friend constexpr V operator*(float factor, V vector) { return vector * factor; }

  /// Equal but for rounding: less than about 1e-5 apart. Maps need ExactlyEqual.
  friend constexpr bool operator==(V a, V b) { return (a - b).SqrMagnitude() < 9.99999944e-11f; }

 private:
  // The cast is valid only because V itself derives from VectorBase<V>; another type as V would
  // break it.
  constexpr const V& Self() const { return static_cast<const V&>(*this); }
};

struct Vector2 : VectorBase<Vector2> {
  float x = 0, y = 0;

  constexpr Vector2() = default;
  constexpr Vector2(float x, float y) : x(x), y(y) {}

  static const Vector2 Zero, One, Up, Down, Left, Right;

  static constexpr float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
  static constexpr Vector2 Scale(Vector2 a, Vector2 b) { return {a.x * b.x, a.y * b.y}; }
  static constexpr Vector2 Min(Vector2 a, Vector2 b) {
    return {Mathf::Min(a.x, b.x), Mathf::Min(a.y, b.y)};
  }
  static constexpr Vector2 Max(Vector2 a, Vector2 b) {
    return {Mathf::Max(a.x, b.x), Mathf::Max(a.y, b.y)};
  }
  /// A quarter turn counter-clockwise.
  static constexpr Vector2 Perpendicular(Vector2 v) { return {-v.y, v.x}; }
  /// Degrees, counter-clockwise positive.
  static float SignedAngle(Vector2 from, Vector2 to) {
    // Angle has no sign; the dot product supplies it. From (1, 0) to (0, 1) the perpendicular is
    // (0, 1), the product 1 and the result +90.
    return Angle(from, to) * Mathf::Sign(Dot(Perpendicular(from), to));
  }

  constexpr Vector2 operator+(Vector2 v) const { return {x + v.x, y + v.y}; }
  constexpr Vector2 operator-(Vector2 v) const { return {x - v.x, y - v.y}; }
  constexpr Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
  constexpr Vector2 operator/(float divisor) const { return {x / divisor, y / divisor}; }
};

struct Vector3 : VectorBase<Vector3> {
  float x = 0, y = 0, z = 0;

  constexpr Vector3() = default;
  constexpr Vector3(float x, float y, float z = 0) : x(x), y(y), z(z) {}
  constexpr explicit Vector3(Vector2 v, float z = 0) : x(v.x), y(v.y), z(z) {}
  constexpr explicit operator Vector2() const { return {x, y}; }

  static const Vector3 Zero, One, Up, Down, Left, Right, Forward, Back;

  static constexpr float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
  static constexpr Vector3 Cross(Vector3 a, Vector3 b) {
    // The order matters, as swapping the two negates the result: Right with Up gives Forward, Up
    // with Right gives Back.
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
  }
  static constexpr Vector3 Scale(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
  static constexpr Vector3 Min(Vector3 a, Vector3 b) {
    return {Mathf::Min(a.x, b.x), Mathf::Min(a.y, b.y), Mathf::Min(a.z, b.z)};
  }
  static constexpr Vector3 Max(Vector3 a, Vector3 b) {
    return {Mathf::Max(a.x, b.x), Mathf::Max(a.y, b.y), Mathf::Max(a.z, b.z)};
  }

  /// Degrees, clockwise positive when `axis` points at the viewer.
  static float SignedAngle(Vector3 from, Vector3 to, Vector3 axis) {
    // Only the side to which `axis` points counts, not its length. From Right to Up about Forward
    // gives +90.
    return Angle(from, to) * Mathf::Sign(Dot(axis, Cross(from, to)));
  }
  static constexpr Vector3 Reflect(Vector3 direction, Vector3 normal) {
    // `normal` must have length 1, or the part taken away is scaled by its squared length. (1, -1,
    // 0) against (0, 1, 0) has a dot product of -1 and becomes (1, 1, 0).
    return direction - normal * (2 * Dot(normal, direction));
  }
  /// The part of `vector` along `normal`, of any length; zero along zero.
  static constexpr Vector3 Project(Vector3 vector, Vector3 normal) {
    const float square = normal.SqrMagnitude();
    // Dividing by the square makes up for the length of `normal`: (3, 4, 0) along (2, 0, 0) gives
    // 6 / 4 = 1.5 times the normal, so (3, 0, 0).
    return square < 1e-37f ? Vector3() : normal * (Dot(vector, normal) / square);
  }
  static constexpr Vector3 ProjectOnPlane(Vector3 vector, Vector3 normal) {
    return vector - Project(vector, normal);
  }

  /// Turns the direction and blends the length.
  static Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t);
  static Vector3 Slerp(Vector3 a, Vector3 b, float t) {
    return SlerpUnclamped(a, b, Mathf::Clamp01(t));
  }
  // The angle is in radians, unlike those of Angle. maxLength limits the change of length, not the
  // length itself.
  static Vector3 RotateTowards(Vector3 current, Vector3 target, float maxRadians, float maxLength);

  constexpr Vector3 operator+(Vector3 v) const { return {x + v.x, y + v.y, z + v.z}; }
  constexpr Vector3 operator-(Vector3 v) const { return {x - v.x, y - v.y, z - v.z}; }
  constexpr Vector3 operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
  constexpr Vector3 operator/(float divisor) const {
    return {x / divisor, y / divisor, z / divisor};
  }
};

struct Vector4 : VectorBase<Vector4> {
  float x = 0, y = 0, z = 0, w = 0;

  constexpr Vector4() = default;
  constexpr Vector4(float x, float y, float z = 0, float w = 0) : x(x), y(y), z(z), w(w) {}
  constexpr explicit Vector4(Vector3 v, float w = 0) : x(v.x), y(v.y), z(v.z), w(w) {}
  // Drops w without dividing by it, so a point in clip space needs its division first.
  constexpr explicit operator Vector3() const { return {x, y, z}; }

  static const Vector4 Zero, One;

  static constexpr float Dot(Vector4 a, Vector4 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  }

  constexpr Vector4 operator+(Vector4 v) const { return {x + v.x, y + v.y, z + v.z, w + v.w}; }
  constexpr Vector4 operator-(Vector4 v) const { return {x - v.x, y - v.y, z - v.z, w - v.w}; }
  constexpr Vector4 operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
  constexpr Vector4 operator/(float d) const { return {x / d, y / d, z / d, w / d}; }
};

struct Vector2Int {
  int x = 0, y = 0;

  constexpr Vector2Int() = default;
  constexpr Vector2Int(int x, int y) : x(x), y(y) {}
  // Whole numbers beyond 16777216 may be rounded, as a float has 24 significant bits.
  constexpr explicit operator Vector2() const {
    return {static_cast<float>(x), static_cast<float>(y)};
  }

  constexpr Vector2Int operator+(Vector2Int v) const { return {x + v.x, y + v.y}; }
  constexpr Vector2Int operator-(Vector2Int v) const { return {x - v.x, y - v.y}; }
  constexpr Vector2Int operator*(int factor) const { return {x * factor, y * factor}; }
  // Orders by x, then y, so (1, 9) comes before (2, 0), and brings an exact == with it. Ordered
  // maps can use it directly.
  constexpr auto operator<=>(const Vector2Int&) const = default;
};

struct Vector3Int {
  int x = 0, y = 0, z = 0;

  constexpr Vector3Int() = default;
  constexpr Vector3Int(int x, int y, int z) : x(x), y(y), z(z) {}
  constexpr explicit operator Vector3() const {
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)};
  }

  constexpr Vector3Int operator+(Vector3Int v) const { return {x + v.x, y + v.y, z + v.z}; }
  constexpr Vector3Int operator-(Vector3Int v) const { return {x - v.x, y - v.y, z - v.z}; }
  constexpr Vector3Int operator*(int factor) const { return {x * factor, y * factor, z * factor}; }
  constexpr auto operator<=>(const Vector3Int&) const = default;
};

/// For maps keyed by vectors: std::unordered_map<Vector3, Value, VectorHash, ExactlyEqual>.
struct ExactlyEqual {
  // The tolerant == can't sort keys into groups: 0 equals 0.8e-5 and that equals 1.6e-5, but 0
  // doesn't equal 1.6e-5. Here a key with NaN doesn't even match itself.
  constexpr bool operator()(Vector2 a, Vector2 b) const { return a.x == b.x && a.y == b.y; }
  constexpr bool operator()(Vector3 a, Vector3 b) const {
    return a.x == b.x && a.y == b.y && a.z == b.z;
  }
  constexpr bool operator()(Vector2Int a, Vector2Int b) const { return a == b; }
  constexpr bool operator()(Vector3Int a, Vector3Int b) const { return a == b; }
};

struct VectorHash {
  std::size_t operator()(Vector2 v) const { return Mix(Bits(v.x), Bits(v.y), 0); }
  std::size_t operator()(Vector3 v) const { return Mix(Bits(v.x), Bits(v.y), Bits(v.z)); }
  // Negative numbers wrap to unsigned ones, which is well defined and keeps different values
  // different.
  std::size_t operator()(Vector2Int v) const { return Mix(v.x, v.y, 0); }
  std::size_t operator()(Vector3Int v) const { return Mix(v.x, v.y, v.z); }

 private:
  static std::uint32_t Bits(float value) {
    return __builtin_bit_cast(std::uint32_t, value + 0.0f);  // -0 equals 0
  }
  static std::size_t Mix(std::uint32_t x, std::uint32_t y, std::uint32_t z) {
    // x fills the upper half and y the lower, so (1, 2) packs to 0x100000002. Adding z after the
    // multiplication keeps it from merely shifting y. Overflow wraps on purpose, and the shifts
    // carry high bits down to the low ones, which many hash tables use to choose a bucket.
    std::uint64_t hash = (std::uint64_t{x} << 32 | y) * 0x9E3779B97F4A7C15u + z;
    hash = (hash ^ hash >> 32) * 0xD6E8FEB86659FD93u;
    return hash ^ hash >> 32;
  }
};

// Defined out here because a class is incomplete within its own body and can't hold constexpr
// values of its own type there; inline lets many .cpp files include them.
inline constexpr Vector2 Vector2::Zero{0, 0}, Vector2::One{1, 1}, Vector2::Up{0, 1},
    Vector2::Down{0, -1}, Vector2::Left{-1, 0}, Vector2::Right{1, 0};
inline constexpr Vector3 Vector3::Zero{0, 0, 0}, Vector3::One{1, 1, 1}, Vector3::Up{0, 1, 0},
    Vector3::Down{0, -1, 0}, Vector3::Left{-1, 0, 0}, Vector3::Right{1, 0, 0},
    Vector3::Forward{0, 0, 1}, Vector3::Back{0, 0, -1};
inline constexpr Vector4 Vector4::Zero{0, 0, 0, 0}, Vector4::One{1, 1, 1, 1};

}  // namespace engine
