/*
 * Gathers triangles into draw commands, extending the last command while texture, material and
 * clip stay the same and beginning another when one differs. Rectangles and lines are turned into
 * four corners and take the same path through Add. draws_ and looks_ grow together and share their
 * indices; entries from used_ on are left from before a Clear and are refilled.
 */
#include "engine/graphics/Batch.h"

#include "engine/base/Static.h"
#include "engine/graphics/Screen.h"

namespace engine {

command::DrawShape& Batch::Begin(const Look& look) {
  static Static<Ref<Material>> plain;
  if (!*plain) plain = Ref<Material>(new Material("canvas"));
  if (used_ == draws_.size()) {
    draws_.emplace_back(command::DrawShape{});
    looks_.emplace_back();
  }
  auto& shape = std::get<command::DrawShape>(draws_[used_]);
  // A reused entry keeps its properties if the texture is the same. Otherwise it gets a new block,
  // so a copied command that shares the old one keeps its texture.
  if (looks_[used_].texture != look.texture) {
    const auto properties = std::make_shared<MaterialPropertyBlock>();
    properties->SetTexture("mainTexture", look.texture);
    shape.properties = properties;
  }
  shape.material = (look.material ? look.material : *plain)->Snapshot();
  shape.clip = look.clip;
  shape.vertices.clear();
  shape.indices.clear();
  looks_[used_++] = look;
  return shape;
}

void Batch::Add(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
                Ref<Texture> texture) {
  if (indices.empty() || !Screen::IsOpen()) return;
  const Look look{texture ? texture : Texture2D::White(), material_, clip_};
  // Only the last draw is compared, which preserves the order: textures A, B, A make three draws.
  const bool goesOn = used_ > 0 && looks_[used_ - 1] == look;
  auto& shape = goesOn ? std::get<command::DrawShape>(draws_[used_ - 1]) : Begin(look);
  // Must be read before the vertices are appended: with 4 already there, index 2 becomes 6.
  const auto first = static_cast<std::uint32_t>(shape.vertices.size());
  shape.vertices.insert(shape.vertices.end(), vertices.begin(), vertices.end());
  for (const std::uint32_t index : indices) shape.indices.push_back(first + index);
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
  // Half the width to either side: 4 wide along x gives (0, 2). A line without length gets no
  // area.
  const Vector2 side = Vector2::Perpendicular((to - from).Normalized()) * (width / 2);
  const DrawVertex corners[] = {{Vector3(from - side), {}, color},
                                {Vector3(from + side), {}, color},
                                {Vector3(to + side), {}, color},
                                {Vector3(to - side), {}, color}};
  static constexpr std::uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  Add(corners, kIndices);
}

}  // namespace engine
