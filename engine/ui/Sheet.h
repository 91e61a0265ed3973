#pragma once

#include <vector>

#include "engine/graphics/CommandBuffer.h"
#include "engine/ui/Label.h"

namespace engine {

/// Flat, coloured shapes, in the order in which they are drawn.
struct Sheet {
  struct Patch {
    Ref<Texture> texture;
    std::vector<DrawVertex> vertices;
    std::vector<std::uint32_t> indices;
  };
  std::vector<Patch> patches;

  /// How it lies on the pixels that it will be seen on, so that letters are sharp: how many of them
  /// a unit has, and, while it is upright, the pixel at zero.
  float scale = 1;
  bool isUpright = false;
  Vector2 origin;

  /// A convex shape with a corner more in each; corners and their places in the texture.
  void AddFan(std::span<const Vector2> corners, std::span<const Vector2> uvs, Color32 color,
              Ref<Texture> texture);
  void AddRect(Rect place, Rect uv, Color32 color, Ref<Texture> texture = {});
  /// Clockwise corners of a shape that can all be seen from the first one. Its edges are soft.
  void AddShape(std::span<const Vector2> corners, Color32 color);
  /// A line through all points, and back to the first when it is closed. Its edges are soft.
  void AddLine(std::span<const Vector2> points, bool isClosed, float width, Color32 color);
  void AddText(const TextLayout& layout, const Font& font, Rect place, TextAnchor alignment,
               Color color, int visibleCharacters = 99999);

  /// What another sheet holds.
  void Add(const Patch& patch);

  /// Empties it. The next shapes take over its memory.
  void Clear();

 private:
  Patch& PatchFor(Ref<Texture> texture);
};

/// Leaves of a convex shape, given by its corners in order, what lies in a rectangle.
void CutTo(Rect rect, std::vector<DrawVertex>& corners);

}  // namespace engine
