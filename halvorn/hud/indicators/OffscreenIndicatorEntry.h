#pragma once

#include <unordered_map>

#include "engine/base/Shapes.h"
#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "engine/scene/Layers.h"
#include "halvorn/Engine.h"

namespace engine {
class Camera;
class Renderer;
}  // namespace engine

namespace halvorn {

class IndicatorElement;
class IndicatorTarget;
class ScreenLineDrawer;
class StunnableBody;

/// The part of the picture that marks stay in: an ellipse, or something squarer. In parts of the
/// picture, as viewport points are.
struct IndicatorEllipse {
  Vector2 centre{0.5f, 0.5f}, size{1, 1};
  float exponent = 2;

  /// Whether a point is inside, and before the camera.
  bool Contains(Vector3 viewportPoint) const;
  /// Where its border shows the way to a point.
  Vector2 BorderTowards(Vector3 viewportPoint) const;

 private:
  float Reach(Vector2 way) const;  ///< 1 on the border
};

/// What marks are placed by in a frame.
struct IndicatorView {
  Ref<Camera> camera;
  Ref<ScreenLineDrawer> lines;  ///< may be none
  IndicatorEllipse ellipse;
  LayerMask occlusionMask = 0;
  Vector2 area;             ///< canvas units of what holds the marks
  float horizontalFov = 0;  ///< degrees
};

/// A target that the HUD shows, and its mark.
class OffscreenIndicatorEntry : public Tracked {
 public:
  Ref<IndicatorElement> element;  ///< none until it is first needed
  Ref<IndicatorTarget> target;
  int lastFrame = 0;  ///< in which the target was there to be shown

  /// Where the mark belongs; false when it needs none now. Marks are placed from the middle of the
  /// left side of their area.
  bool FindPlaceAtEdge(const IndicatorView& view, Vector2& place);
  Vector2 PlaceOnCompass(const IndicatorView& view) const;
  /// Puts the mark there, as large and in the colours that it should have now.
  void ShowAt(Vector2 place);
  void Hide();
  void ShowArrows(const IndicatorView& view) const;

  /// Frames what is seen of the target.
  void DrawBoxes(const IndicatorView& view);

 private:
  bool IsCovered(const IndicatorView& view, Vector3 point);
  void UpdateScale() const;
  void UpdateColour() const;
  void DrawBox(const IndicatorView& view, const Renderer& renderer, bool muted, float size);
  Rect ScreenRectOfBounds(const Camera& camera, const Renderer& renderer, float scale);

  bool covered_ = false;
  float nextLook_ = 0;                                        ///< game time
  std::unordered_map<Ref<const Renderer>, Vector3> extents_;  ///< of the frames, as they grow
};

}  // namespace halvorn
