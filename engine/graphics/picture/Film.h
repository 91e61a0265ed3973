#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/picture/Environment.h"

namespace engine {

class DepthOfField;
class PostProcessLayer;

/// What happens to a picture beyond drawing its objects: dark corners before, glow and the
/// tone curve after.
struct Film {
  /// Darkens corners by the camera's depth texture, for the draws that follow.
  static void Occlude(CommandBuffer& commands, Ref<RenderTexture> depth, const Environment& air);
  static void LeaveUnoccluded(CommandBuffer& commands);

  /// Blurs what a lens would.
  static void Focus(CommandBuffer& commands, Ref<RenderTexture> picture, Ref<RenderTexture> depth,
                    const DepthOfField& lens);

  /// From amounts of light to colours of the screen, into a part of the target.
  static void Develop(CommandBuffer& commands, Ref<RenderTexture> picture,
                      Ref<RenderTexture> target, Rect viewport, const Environment& air,
                      const Camera& camera, const PostProcessLayer* layer);
};

}  // namespace engine
