#include "engine/graphics/Batch.h"

namespace engine {

void Batch::Add(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
                Ref<Texture> texture) {
  if (indices.empty()) return;
  const auto goesOn = [&](const Run& last) {
    return last.texture == texture && last.material == material_ && last.clip == clip_;
  };
  if (used_ == 0 || !goesOn(runs_[used_ - 1])) {
    if (used_ == runs_.size()) runs_.emplace_back();
    Run& next = runs_[used_++];
    next.texture = texture;
    next.material = material_;
    next.clip = clip_;
    next.vertices.clear();
    next.indices.clear();
  }
  Run& run = runs_[used_ - 1];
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
