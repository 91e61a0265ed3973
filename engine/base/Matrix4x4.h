#pragma once

#include "engine/base/Quaternion.h"

namespace engine {

/// Four columns, as OpenGL wants them. Points are columns too: `a * b` applies b first.
struct Matrix4x4 {
  Vector4 columns[4];

  static const Matrix4x4 Identity, Zero;

  static Matrix4x4 TRS(Vector3 position, Quaternion rotation, Vector3 scale);
  static Matrix4x4 Translate(Vector3 way) { return TRS(way, Quaternion::Identity, Vector3::One); }
  static Matrix4x4 Rotate(Quaternion turn) { return TRS(Vector3::Zero, turn, Vector3::One); }
  static Matrix4x4 Scale(Vector3 scale) { return TRS(Vector3::Zero, Quaternion::Identity, scale); }
  /// The pose of something at `from` that looks at `to`. Its inverse gives view space.
  static Matrix4x4 LookAt(Vector3 from, Vector3 to, Vector3 up) {
    return TRS(from, Quaternion::LookRotation(to - from, up), Vector3::One);
  }

  /// Projections follow OpenGL: they look along -z and map depth to -1 to 1. A view matrix is
  /// therefore Scale({1, 1, -1}) times the inverse of the camera's pose.
  static Matrix4x4 Perspective(float verticalDegrees, float aspect, float near, float far);
  static Matrix4x4 Ortho(float left, float right, float bottom, float top, float near, float far);

  constexpr float& operator()(int row, int column) { return (&columns[column].x)[row]; }
  constexpr float operator()(int row, int column) const { return (&columns[column].x)[row]; }
  const float* Data() const { return &columns[0].x; }
  constexpr Vector4 Row(int row) const {
    return {(*this)(row, 0), (*this)(row, 1), (*this)(row, 2), (*this)(row, 3)};
  }

  Matrix4x4 Inverse() const;  ///< all zero when there is none
  Matrix4x4 Transposed() const { return {{Row(0), Row(1), Row(2), Row(3)}}; }
  Vector3 Position() const { return Vector3(columns[3]); }
  Quaternion Rotation() const;
  Vector3 LossyScale() const;  ///< lengths of the axes; x is negative for a mirrored matrix

  constexpr Vector4 operator*(Vector4 v) const {
    return columns[0] * v.x + columns[1] * v.y + columns[2] * v.z + columns[3] * v.w;
  }
  constexpr Matrix4x4 operator*(const Matrix4x4& b) const {
    return {
        {*this * b.columns[0], *this * b.columns[1], *this * b.columns[2], *this * b.columns[3]}};
  }
  /// Any matrix, with the division by w.
  constexpr Vector3 MultiplyPoint(Vector3 point) const {
    const Vector4 result = *this * Vector4(point, 1);
    return Vector3(result) / result.w;
  }
  /// Faster, for matrices without projection.
  constexpr Vector3 MultiplyPoint3x4(Vector3 point) const {
    return MultiplyVector(point) + Vector3(columns[3]);
  }
  /// Turned and scaled but not moved.
  constexpr Vector3 MultiplyVector(Vector3 vector) const {
    return Vector3(columns[0]) * vector.x + Vector3(columns[1]) * vector.y +
           Vector3(columns[2]) * vector.z;
  }

  constexpr bool operator==(const Matrix4x4&) const = default;
};

inline constexpr Matrix4x4 Matrix4x4::Zero{};
inline constexpr Matrix4x4 Matrix4x4::Identity{
    {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

}  // namespace engine
