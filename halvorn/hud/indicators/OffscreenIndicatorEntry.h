#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/base/Shapes.h"
#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "engine/scene/Layers.h"
#include "halvorn/Engine.h"

namespace engine {
class Camera;
class Renderer;
class Transform;
}  // namespace engine

namespace halvorn {

class IndicatorElement;
class IndicatorTarget;
class ScreenLineDrawer;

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
  /// What marks keep off: lists and panels, as parts of the picture with room for a mark round
  /// them.
  std::span<const Rect> taken;
  float crosshairRadius = 0;  ///< canvas units
};

/// A target that the HUD shows, and its mark. Marks come and go within a moment, so that what runs
/// from pillar to pillar doesn't make them flicker.
class OffscreenIndicatorEntry : public Tracked {
 public:
  Ref<IndicatorElement> element;  ///< none until it is first needed
  Ref<IndicatorTarget> target;
  int lastFrame = 0;      ///< in which the target was there to be shown
  bool sought = false;    ///< he has to find it: its mark is clear from afar
  Ref<Transform> wayOut;  ///< that he has to take to get there, so that its mark points to it
  std::optional<Vector3> stairs;  ///< to that one; their foot comes first
  int before = 0, after = 0;      ///< other marks that stand there on its left and on its right
  float foughtTime = -Mathf::kInfinity;  ///< game time at which it fought him last
  float warnedTime = -Mathf::kInfinity;  ///< the same, at which it was about to strike him

  /// Where the mark belongs; false when it needs none now. Marks are placed from the middle of the
  /// left side of their area.
  bool FindPlaceAtEdge(const IndicatorView& view, Vector2& place);
  Vector2 PlaceOnCompass(const IndicatorView& view);
  /// Brings the mark a frame nearer to being seen, or not. Whether there is anything to see.
  bool Fade(bool shown);
  bool IsSeen() const { return presence_ > 0; }
  /// Against the player, also if it has just lost him, as behind the frame of a door.
  bool Fights() const;
  bool Warns() const;  ///< it shines
  bool StandsAtRim() const { return isAtRim_ && IsSeen() && element; }
  /// Marks that stand there make room for one another.
  static void KeepApart(std::vector<OffscreenIndicatorEntry*>& marks);
  /// Puts the mark there, as large and in the colours that it should have now.
  void ShowAt(Vector2 place);
  void Hide();
  void ShowArrows(const IndicatorView& view) const;
  /// At the rim, to what lies beyond it; else it would seem to be right there.
  void PointOut(const IndicatorView& view) const;

  /// Frames what is seen of the target.
  void DrawBoxes(const IndicatorView& view);

 private:
  /// Whether something stands before a point. That changes slowly, so it isn't asked each frame.
  struct Sight {
    bool covered = false;
    float nextLook = 0;  ///< game time
  };
  /// What one frame goes round.
  struct Framed {
    std::vector<Ref<Renderer>> parts;
    Ref<Transform> anchor;
    Vector3 extents{};  ///< of the frame, as it grows
    Sight sight{};
  };

  Vector3 SeenPoint() const;  ///< that its mark leads to
  bool IsCovered(const IndicatorView& view, Vector3 point, Sight& sight) const;
  Vector2 RunRound(const IndicatorEllipse& ellipse, Vector3 seen);
  Vector2 KeepOff(const IndicatorView& view, Vector2 spot) const;
  float Beside() const;
  Vector2 MoveAside(Vector2 aside);
  float Distance() const;
  bool IsClear() const;
  float Strength() const;
  void UpdateScale(float step);
  void UpdateColour();
  void GatherFramed();
  void DrawBox(const IndicatorView& view, Framed& framed, const Bounds& bounds, bool muted,
               float size) const;
  static Rect ScreenRectOfBounds(const Camera& camera, Framed& framed, const Bounds& bounds,
                                 float scale);

  Sight sight_;
  float presence_ = 0;                ///< 0 to 1
  Vector2 aside_;                     ///< canvas units that the mark stands off its place
  bool isAtRim_ = false;              ///< of the picture
  bool ledHim_ = false;               ///< it was there when it was needed last
  float rim_ = 0;                     ///< degrees, where it belongs there
  float spread_ = 0;                  ///< degrees that it stands off that for others
  Vector2 spot_;                      ///< of the picture, where its target was seen last
  Vector3 point_, way_;               ///< where it is, and from his eye
  float scale_ = 0;                   ///< of its mark
  float strength_ = 0;                ///< of its opacity
  float beside_ = 1;                  ///< of that, for how far its target is from right behind him
  bool isRight_ = false;              ///< on a compass
  Vector2 behind_;                    ///< how far it is off its spot there, of the picture
  float neededTime_ = 0;              ///< game time at which it was needed last
  std::vector<Ref<Renderer>> given_;  ///< the target's own, as last asked
  std::vector<Framed> framed_;
  float nextGathering_ = 0;  ///< game time
};

}  // namespace halvorn
