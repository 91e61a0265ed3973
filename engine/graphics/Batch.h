#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/graphics/CommandBuffer.h"

namespace engine {

/// Coloured, textured triangles in pixels from the bottom left, drawn in the order they were added.
/// Colours are those seen on the screen.
///
///   Batch batch;
///   batch.AddRect({20, 20, 200, 40}, {0, 0, 1, 1}, Color::White, picture);
///   Graphics::Draw(batch);
class Batch {
 public:
  /// Nothing outside is drawn from here on.
  void SetClip(std::optional<Rect> pixels) { clip_ = pixels; }
  /// How what is added from here on is drawn; none for plain texture times colour.
  void SetMaterial(Ref<Material> material) { material_ = material; }

  /// A texture of none is white. Indices count from the first of these vertices. Without a screen
  /// nothing is added.
  void Add(std::span<const DrawVertex> vertices, std::span<const std::uint32_t> indices,
           Ref<Texture> texture = {});
  void AddRect(Rect pixels, Rect uv, Color32 color, Ref<Texture> texture = {});
  void AddLine(Vector2 from, Vector2 to, float width, Color32 color);

  /// Empties it. What is added next takes over its memory.
  void Clear() { used_ = 0; }
  bool IsEmpty() const { return used_ == 0; }

  /// One for each run of triangles that look alike.
  std::span<const Command> Draws() const { return {draws_.data(), used_}; }

 private:
  struct Look {
    Ref<Texture> texture;
    Ref<Material> material;
    std::optional<Rect> clip;
    bool operator==(const Look&) const = default;
  };
  command::DrawShape& Begin(const Look& look);

  std::vector<Command> draws_;
  std::vector<Look> looks_;  ///< of each draw
  std::size_t used_ = 0;
  std::optional<Rect> clip_;
  Ref<Material> material_;
};

}  // namespace engine
