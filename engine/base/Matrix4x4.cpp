/*
 * Builds poses and OpenGL projections column by column, inverts any matrix that has an inverse,
 * and reads rotation and scale back out of a pose. The two readers belong together: both put any
 * mirroring on x, so their results fit each other.
 */
#include "engine/base/Matrix4x4.h"

namespace engine {

// Each column is where one axis ends up, so scale acts first, then rotation, then position.
Matrix4x4 Matrix4x4::TRS(Vector3 position, Quaternion rotation, Vector3 scale) {
  return {{Vector4(rotation * Vector3::Right * scale.x), Vector4(rotation * Vector3::Up * scale.y),
           Vector4(rotation * Vector3::Forward * scale.z), Vector4(position, 1)}};
}

Matrix4x4 Matrix4x4::Perspective(float verticalDegrees, float aspect, float near, float far) {
  const float zoom = 1 / std::tan(verticalDegrees * Mathf::kDeg2Rad / 2);
  // Negative, as the view looks along -z. With near 1 and far 3 the entries are -2 and -3: z = -1
  // gives -1 / 1 = -1, and z = -3 gives 3 / 3 = 1.
  const float depth = near - far;
  return {{{zoom / aspect, 0},
           {0, zoom},
           {0, 0, (far + near) / depth, -1},
           {0, 0, 2 * far * near / depth, 0}}};
}

Matrix4x4 Matrix4x4::Ortho(float left, float right, float bottom, float top, float near,
                           float far) {
  const float width = right - left, height = top - bottom, depth = far - near;
  // With left 0 and right 800, x = 0 lands on -1 and x = 800 on 1. w stays 1.
  return {{{2 / width, 0},
           {0, 2 / height},
           {0, 0, -2 / depth, 0},
           {-(right + left) / width, -(top + bottom) / height, -(far + near) / depth, 1}}};
}

Matrix4x4 Matrix4x4::Inverse() const {
  // Cofactors from the 2 by 2 determinants of the upper and lower rows. In double, since far from
  // the origin the products of a few thousand metres would eat up a float's digits.
  auto m = [this](int row, int column) { return static_cast<double>((*this)(row, column)); };
  auto minor = [&](int row, int a, int b) {
    return m(row, a) * m(row + 1, b) - m(row, b) * m(row + 1, a);
  };
  const double u01 = minor(0, 0, 1), u02 = minor(0, 0, 2), u03 = minor(0, 0, 3);
  const double u12 = minor(0, 1, 2), u13 = minor(0, 1, 3), u23 = minor(0, 2, 3);
  const double l01 = minor(2, 0, 1), l02 = minor(2, 0, 2), l03 = minor(2, 0, 3);
  const double l12 = minor(2, 1, 2), l13 = minor(2, 1, 3), l23 = minor(2, 2, 3);
  const double determinant = u01 * l23 - u02 * l13 + u03 * l12 + u12 * l03 - u13 * l02 + u23 * l01;
  // Only an exact zero counts; a nearly flat matrix gives huge entries instead.
  if (determinant == 0) return Zero;

  auto over = [&](double value) { return static_cast<float>(value / determinant); };
  auto column = [&](int row, double ab, double ac, double ad, double bc, double bd, double cd,
                    float sign) {
    return Vector4(over(m(row, 1) * cd - m(row, 2) * bd + m(row, 3) * bc),
                   over(-m(row, 0) * cd + m(row, 2) * ad - m(row, 3) * ac),
                   over(m(row, 0) * bd - m(row, 1) * ad + m(row, 3) * ab),
                   over(-m(row, 0) * bc + m(row, 1) * ac - m(row, 2) * ab)) *
           sign;
  };
  // Column i of the inverse leaves out row i, so each call gets the other row of that pair and the
  // determinants of the opposite pair.
  return {{column(1, l01, l02, l03, l12, l13, l23, 1), column(0, l01, l02, l03, l12, l13, l23, -1),
           column(3, u01, u02, u03, u12, u13, u23, 1),
           column(2, u01, u02, u03, u12, u13, u23, -1)}};
}

// Column x is not looked at, and the lengths of the other two drop out.
Quaternion Matrix4x4::Rotation() const {
  return Quaternion::LookRotation(Vector3(columns[2]), Vector3(columns[1]));
}

Vector3 Matrix4x4::LossyScale() const {
  const Vector3 x(columns[0]), y(columns[1]), z(columns[2]);
  // Which axis was flipped can't be told, so x takes the sign: scale (1, -1, 1) reads as (-1, 1,
  // 1) with half a turn about z.
  const bool mirrored = Vector3::Dot(Vector3::Cross(x, y), z) < 0;
  return {mirrored ? -x.Magnitude() : x.Magnitude(), y.Magnitude(), z.Magnitude()};
}

}  // namespace engine
