#pragma once

#include <span>

#include "engine/graphics/picture/DrawList.h"

namespace engine {

/// How deep a light sees: one layer of a texture.
struct ShadowMap {
  Ref<RenderTexture> texture;
  int layer;
  Matrix4x4 view, projection;
  /// Where the part begins that it shows, in widths of the map. Beyond its edges it goes on at the
  /// other side, so that most of it stays when this moves.
  Vector2 corner = {};

  /// The projection of what lies so many maps further on.
  Matrix4x4 ProjectionAt(Vector2 place) const;

  /// Adds what is drawn of a subject.
  using Fill = void (*)(DrawList& list, const Subject& subject);

  /// Brings it up to date: only parts are drawn in which something has changed since the last time.
  /// One that may lag stays as it is if it shows the right part at all.
  void Draw(std::span<const Subject* const> casters, Fill fill, bool mayLag) const;
};

}  // namespace engine
