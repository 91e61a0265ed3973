#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Environment.h"

namespace engine {

class PostProcessLayer;

/// What happens to a picture beyond drawing its objects: dark corners before, beams, glow and the
/// tone curve after.
struct Film {
  /// Darkens corners by the camera's depth texture, for the draws that follow.
  static void Occlude(CommandBuffer& commands, Ref<RenderTexture> depth, const Environment& air);
  static void LeaveUnoccluded(CommandBuffer& commands);

  /// From amounts of light to colours of the screen, into a part of the target. `sunInAir`: its
  /// shadow maps are there to draw beams by.
  static void Develop(CommandBuffer& commands, Ref<RenderTexture> picture, Ref<RenderTexture> depth,
                      Ref<RenderTexture> target, Rect viewport, const Environment& air,
                      const Camera& camera, const PostProcessLayer* layer, bool sunInAir);
};

}  // namespace engine
