#include "engine/graphics/surfaces/MeshPicture.h"

#include <algorithm>
#include <cmath>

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
  const auto colorOf = [&](std::uint32_t vertex) {
    const Color32 paint = mesh.colors.empty() ? Color32(Color::White) : mesh.colors[vertex];
    const Vector3 normal = mesh.normals.empty() ? Vector3::Back : turn * mesh.normals[vertex];
    const bool glows = paint.a < 255;
    const float light = glows ? 1 : 0.55f + 0.45f * Mathf::Max(Vector3::Dot(normal, toSun), 0.0f);
    return (Color(paint) * light).WithAlpha(1);
  };
  for (int part = 0; part < mesh.SubMeshCount(); ++part) {
    const std::vector<std::uint32_t>& indices = mesh.Triangles(part);
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
      Draw({places[indices[i]], places[indices[i + 1]], places[indices[i + 2]]},
           {colorOf(indices[i]), colorOf(indices[i + 1]), colorOf(indices[i + 2])});
  }
}

void MeshPicture::Draw(const Vector3 (&corners)[3], const Color (&colors)[3]) {
  const auto& [a, b, c] = corners;
  const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  if (area >= 0) return;  // seen from behind
  const auto first = [](float low) { return std::max(static_cast<int>(std::ceil(low - 0.5f)), 0); };
  const float top = std::max({a.y, b.y, c.y}), right = std::max({a.x, b.x, c.x});
  for (int y = first(std::min({a.y, b.y, c.y})); y < height_; ++y) {
    const float py = static_cast<float>(y) + 0.5f;
    if (py > top) break;
    for (int x = first(std::min({a.x, b.x, c.x})); x < width_; ++x) {
      const float px = static_cast<float>(x) + 0.5f;
      if (px > right) break;
      const float ofB = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area;
      const float ofC = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
      const float ofA = 1 - ofB - ofC;
      if (ofA < 0 || ofB < 0 || ofC < 0) continue;
      Look& look = looks_[static_cast<std::size_t>(x + y * width_)];
      const float depth = a.z * ofA + b.z * ofB + c.z * ofC;
      if (depth < look.depth) look = {depth, colors[0] * ofA + colors[1] * ofB + colors[2] * ofC};
    }
  }
}

Color MeshPicture::At(int x, int y) const {
  Color sum = Color::Clear;
  for (int i = 0; i < kFine * kFine; ++i)
    sum = sum +
          looks_[static_cast<std::size_t>(x * kFine + i % kFine + (y * kFine + i / kFine) * width_)]
              .color;
  if (sum.a <= 0) return Color::Clear;
  return (sum * (1 / sum.a)).WithAlpha(sum.a / (kFine * kFine));
}

}  // namespace engine
