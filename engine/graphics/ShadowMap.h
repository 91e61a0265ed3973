#pragma once

#include <span>

#include "engine/graphics/DrawList.h"

namespace engine {

/// How deep a light sees: one layer of a texture.
struct ShadowMap {
  Ref<RenderTexture> texture;
  int layer;
  Matrix4x4 view, projection;

  /// Adds what is drawn of a subject.
  using Fill = void (*)(DrawList& list, const Subject& subject);

  /// Brings it up to date: only parts are drawn in which something has changed since the last time.
  /// One that may lag stays as it is if it shows the right place at all.
  void Draw(std::span<const Subject* const> casters, Fill fill, bool mayLag) const;
};

}  // namespace engine
