/*
 * Paints a mesh on the processor, with three by three looks for each pixel. The constructor turns,
 * scales and lights the corners once and keeps the triangles that face the eye. BeginRow then
 * clears the looks of one row of pixels and draws into them whatever crosses it, the nearest
 * winning, and At averages them into a pixel. At therefore tells of the row that BeginRow was last
 * called for.
 */
#include "engine/graphics/surfaces/MeshPicture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Quaternion.h"
#include "engine/graphics/shapes/Mesh.h"

namespace engine {

/// Twice that of a triangle; below 0 when it is seen from the front.
static float Area(Vector3 a, Vector3 b, Vector3 c) {
  // With y upwards, (0, 0), (0, 1), (1, 0) runs clockwise and gives 0 * 0 - 1 * 1 = -1: seen from
  // the front.
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

MeshPicture::MeshPicture(const Mesh& mesh, Vector3 degrees, int width, int height)
    : width_(width * kFine), looks_(static_cast<std::size_t>(width_) * kFine) {
  if (mesh.vertices.empty()) return;
  const Quaternion turn = Quaternion::Euler(degrees);
  std::vector<Vector3> places;
  for (const Vector3 vertex : mesh.vertices) places.push_back(turn * vertex);
  // Starts at a real corner, as a box begun at the origin would take that in as well.
  Bounds box(places[0], {});
  for (const Vector3 place : places) box.Encapsulate(place);
  constexpr float kFilled = 0.94f;
  const Vector3 size = box.Size();
  const Vector3 whole(static_cast<float>(width_), static_cast<float>(height * kFine), 0);
  // The tighter side decides. For 32 by 32 pixels there are 96 looks each way; a mesh 2 wide and 1
  // high gets 0.94 * min(48, 96) = 45.12 looks per unit. The lower bound of 1e-4 keeps a flat mesh
  // from dividing by 0.
  const float scale = kFilled * Mathf::Min(whole.x / Mathf::Max(size.x, 1e-4f),
                                           whole.y / Mathf::Max(size.y, 1e-4f));

  const Vector3 toSun = Vector3(-0.5f, 0.7f, -0.6f).Normalized();
  for (std::size_t i = 0; i < places.size(); ++i) {
    const Color32 paint = mesh.colors.empty() ? Color32(Color::White) : mesh.colors[i];
    const Vector3 normal = mesh.normals.empty() ? Vector3::Back : turn * mesh.normals[i];
    // Alpha below 255 marks paint that glows and gets full light; the rest gets from 0.55, turned
    // away from the sun, up to 1. The alpha itself is not kept.
    const bool glows = paint.a < 255;
    const float light = glows ? 1 : 0.55f + 0.45f * Mathf::Max(Vector3::Dot(normal, toSun), 0.0f);
    corners_.push_back(
        {(places[i] - box.center) * scale + whole / 2, (Color(paint) * light).WithAlpha(1)});
  }
  for (int part = 0; part < mesh.SubMeshCount(); ++part) {
    const std::vector<std::uint32_t>& indices = mesh.Triangles(part);
    // Being strictly below 0 also drops triangles without any area, by which Draw would otherwise
    // divide.
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
      if (Area(corners_[indices[i]].place, corners_[indices[i + 1]].place,
               corners_[indices[i + 2]].place) < 0)
        triangles_.insert(triangles_.end(), {indices[i], indices[i + 1], indices[i + 2]});
  }
}

void MeshPicture::BeginRow(int y) {
  std::fill(looks_.begin(), looks_.end(), Look());
  const int first = y * kFine;
  for (std::size_t i = 0; i < triangles_.size(); i += 3) {
    const Corner &a = corners_[triangles_[i]], &b = corners_[triangles_[i + 1]],
                 &c = corners_[triangles_[i + 2]];
    const auto [low, high] = std::minmax({a.place.y, b.place.y, c.place.y});
    if (high < static_cast<float>(first) || low > static_cast<float>(first + kFine)) continue;
    // A row counts when its middle, at row + 0.5, lies within the triangle. From 2.2 to 5.1 with
    // first = 3 these are rows 3 and 4, with middles at 3.5 and 4.5.
    const int top = std::min(first + kFine - 1, static_cast<int>(std::floor(high - 0.5f)));
    for (int row = std::max(first, static_cast<int>(std::ceil(low - 0.5f))); row <= top; ++row)
      Draw(a, b, c, row);
  }
}

void MeshPicture::Draw(const Corner& cornerA, const Corner& cornerB, const Corner& cornerC, int y) {
  const Vector3 a = cornerA.place, b = cornerB.place, c = cornerC.place;
  const float area = Area(a, b, c);
  const float py = static_cast<float>(y) + 0.5f;
  float left = Mathf::kInfinity, right = -Mathf::kInfinity;  // where its edges cross the row
  for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
    if (Mathf::Min(from.y, to.y) > py || Mathf::Max(from.y, to.y) < py) continue;
    const float x = Mathf::Lerp(from.x, to.x, (py - from.y) / (to.y - from.y));
    // A level edge makes the division above one by 0, so its two ends are taken instead of x.
    left = Mathf::Min(left, from.y == to.y ? Mathf::Min(from.x, to.x) : x);
    right = Mathf::Max(right, from.y == to.y ? Mathf::Max(from.x, to.x) : x);
  }
  const int end = std::min(static_cast<int>(std::floor(right - 0.49f)), width_ - 1);
  // The span is a hundredth wider on both sides, so that rounding loses no look at an edge; the
  // three shares below decide what is really inside.
  for (int x = std::max(static_cast<int>(std::ceil(left - 0.51f)), 0); x <= end; ++x) {
    const float px = static_cast<float>(x) + 0.5f;
    // The share of a corner is the area of the triangle with this point in that corner's place,
    // divided by the whole. Both have the same sign inside, so a share below 0 means outside.
    const float ofB = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area;
    const float ofC = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
    const float ofA = 1 - ofB - ofC;
    if (ofA < 0 || ofB < 0 || ofC < 0) continue;
    // Only three rows of looks are kept, so y = 7 lands in the second of them, 7 % 3 = 1.
    Look& look = looks_[static_cast<std::size_t>(x + y % kFine * width_)];
    const float depth = a.z * ofA + b.z * ofB + c.z * ofC;
    if (depth < look.depth)
      look = {depth,
              Color(cornerA.color) * ofA + Color(cornerB.color) * ofB + Color(cornerC.color) * ofC};
  }
}

Color MeshPicture::At(int x) const {
  int red = 0, green = 0, blue = 0, looks = 0;
  for (int i = 0; i < kFine * kFine; ++i) {
    // For x = 2 and i = 5 this is look 6 + 2 in the second row of looks.
    const Color32 seen =
        looks_[static_cast<std::size_t>(x * kFine + i % kFine + i / kFine * width_)].color;
    red += seen.r, green += seen.g, blue += seen.b, looks += seen.a / 255;
  }
  if (looks == 0) return Color::Clear;
  // Divides by the looks that were hit and not by all nine, so edges don't darken: with 4 of 9 hit
  // the colour stays full and alpha becomes 4/9.
  const auto mean = [looks](int sum) { return static_cast<float>(sum) / float(looks * 255); };
  return {mean(red), mean(green), mean(blue), float(looks) / (kFine * kFine)};
}

}  // namespace engine
