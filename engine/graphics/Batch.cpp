#include "engine/graphics/Batch.h"

namespace engine {

void Batch::Add(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
                Ref<Texture> texture) {
  const bool goesOn = !runs_.empty() && runs_.back().texture == texture &&
                      runs_.back().material == material_ && runs_.back().clip == clip_;
  if (!goesOn) runs_.push_back({texture, material_, clip_, {}, {}});
  Run& run = runs_.back();
  const auto first = static_cast<std::uint32_t>(run.vertices.size());
  run.vertices.insert(run.vertices.end(), vertices.begin(), vertices.end());
  for (const std::uint32_t index : indices) run.indices.push_back(first + index);
}

void Batch::AddRect(Rect pixels, Rect uv, Color32 color, Ref<Texture> texture) {
  const Vector2 low = pixels.Min(), high = pixels.Max(), uvLow = uv.Min(), uvHigh = uv.Max();
  const DrawVertex corners[] = {{{low.x, low.y}, uvLow, color},
                                {{low.x, high.y}, {uvLow.x, uvHigh.y}, color},
                                {{high.x, high.y}, uvHigh, color},
                                {{high.x, low.y}, {uvHigh.x, uvLow.y}, color}};
  static constexpr std::uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  Add(corners, kIndices, texture);
}

void Batch::AddLine(Vector2 from, Vector2 to, float width, Color32 color) {
  const Vector2 side = Vector2::Perpendicular((to - from).Normalized()) * (width / 2);
  const DrawVertex corners[] = {{Vector3(from - side), {}, color},
                                {Vector3(from + side), {}, color},
                                {Vector3(to + side), {}, color},
                                {Vector3(to - side), {}, color}};
  static constexpr std::uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  Add(corners, kIndices);
}

}  // namespace engine
