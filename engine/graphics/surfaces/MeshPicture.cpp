#include "engine/graphics/surfaces/MeshPicture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Quaternion.h"
#include "engine/graphics/shapes/Mesh.h"

namespace engine {

MeshPicture::MeshPicture(const Mesh& mesh, Vector3 degrees, int width, int height)
    : width_(width * kFine),
      height_(height * kFine),
      looks_(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_),
             Look{Mathf::kInfinity}) {
  if (mesh.vertices.empty()) return;
  const Quaternion turn = Quaternion::Euler(degrees);
  std::vector<Vector3> places;
  for (const Vector3 vertex : mesh.vertices) places.push_back(turn * vertex);
  Bounds box(places[0], {});
  for (const Vector3 place : places) box.Encapsulate(place);
  constexpr float kFilled = 0.94f;
  const Vector3 size = box.Size();
  const float scale = kFilled * Mathf::Min(static_cast<float>(width_) / Mathf::Max(size.x, 1e-4f),
                                           static_cast<float>(height_) / Mathf::Max(size.y, 1e-4f));
  const Vector3 middle(static_cast<float>(width_) / 2, static_cast<float>(height_) / 2, 0);
  for (Vector3& place : places) place = (place - box.center) * scale + middle;

  const Vector3 toSun = Vector3(-0.5f, 0.7f, -0.6f).Normalized();
  std::vector<Color32> colors;
  for (std::size_t i = 0; i < places.size(); ++i) {
    const Color32 paint = mesh.colors.empty() ? Color32(Color::White) : mesh.colors[i];
    const Vector3 normal = mesh.normals.empty() ? Vector3::Back : turn * mesh.normals[i];
    const bool glows = paint.a < 255;
    const float light = glows ? 1 : 0.55f + 0.45f * Mathf::Max(Vector3::Dot(normal, toSun), 0.0f);
    colors.push_back((Color(paint) * light).WithAlpha(1));
  }
  for (int part = 0; part < mesh.SubMeshCount(); ++part) {
    const std::vector<std::uint32_t>& indices = mesh.Triangles(part);
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
      const std::uint32_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
      Draw({places[a], places[b], places[c]}, {colors[a], colors[b], colors[c]});
    }
  }
}

void MeshPicture::Draw(const Vector3 (&corners)[3], const Color32 (&colors)[3]) {
  const auto& [a, b, c] = corners;
  const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  if (area >= 0) return;  // seen from behind
  const auto first = [](float low) { return std::max(static_cast<int>(std::ceil(low - 0.5f)), 0); };
  const auto last = [](float high, int size) {
    return std::min(static_cast<int>(std::floor(high - 0.5f)), size - 1);
  };
  const int top = last(std::max({a.y, b.y, c.y}), height_);
  for (int y = first(std::min({a.y, b.y, c.y})); y <= top; ++y) {
    const float py = static_cast<float>(y) + 0.5f;
    float left = Mathf::kInfinity, right = -Mathf::kInfinity;  // where its edges cross the row
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
      if (Mathf::Min(from.y, to.y) > py || Mathf::Max(from.y, to.y) < py) continue;
      const float x = Mathf::Lerp(from.x, to.x, (py - from.y) / (to.y - from.y));
      left = Mathf::Min(left, from.y == to.y ? Mathf::Min(from.x, to.x) : x);
      right = Mathf::Max(right, from.y == to.y ? Mathf::Max(from.x, to.x) : x);
    }
    const int end = last(right + 0.01f, width_);
    for (int x = first(left - 0.01f); x <= end; ++x) {
      const float px = static_cast<float>(x) + 0.5f;
      const float ofB = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area;
      const float ofC = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
      const float ofA = 1 - ofB - ofC;
      if (ofA < 0 || ofB < 0 || ofC < 0) continue;
      Look& look = looks_[static_cast<std::size_t>(x + y * width_)];
      const float depth = a.z * ofA + b.z * ofB + c.z * ofC;
      if (depth < look.depth)
        look = {depth, Color(colors[0]) * ofA + Color(colors[1]) * ofB + Color(colors[2]) * ofC};
    }
  }
}

Color MeshPicture::At(int x, int y) const {
  int red = 0, green = 0, blue = 0, looks = 0;
  for (int i = 0; i < kFine * kFine; ++i) {
    const Color32 seen =
        looks_[static_cast<std::size_t>(x * kFine + i % kFine + (y * kFine + i / kFine) * width_)]
            .color;
    red += seen.r, green += seen.g, blue += seen.b, looks += seen.a / 255;
  }
  if (looks == 0) return Color::Clear;
  const auto mean = [looks](int sum) { return static_cast<float>(sum) / float(looks * 255); };
  return {mean(red), mean(green), mean(blue), float(looks) / (kFine * kFine)};
}

}  // namespace engine
