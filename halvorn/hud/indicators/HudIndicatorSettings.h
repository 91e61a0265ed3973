#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/core/SingletonAsset.h"

namespace engine {
class Component;
class Sprite;
}  // namespace engine

namespace halvorn {

class StunnableBody;

enum class IndicatorMode { Off, Edge, Compass };
enum class IndicatorBoxStyle { Corners, Diagonals, Frame };
/// When a target that can be seen keeps its marker.
enum class OnScreenMarkers { Never, KindOne, KindOneOrCovered, Always };

/// A kind of bodies that has marks, and the colour of the boxes round them.
struct MarkedKind {
  BodyKind kind = BodyKind::None;
  Color colour;
};

/// How the HUD marks what the player should find: at the edge of the picture or on a compass.
/// `assets/settings/HudIndicatorSettings.asset`.
class HudIndicatorSettings : public SingletonAsset<HudIndicatorSettings> {
 public:
  // What the player has set.
  static IndicatorMode Mode();
  static bool HasMarks() { return Mode() != IndicatorMode::Off; }
  static bool HasBoxes() { return Mode() == IndicatorMode::Edge; }
  static float ScaleFactor();
  static float LineHalfWidth();    ///< pixels of a picture 720 high
  static bool HasColouredBoxes();  ///< of what lives; else all are muted

  /// What a pixel of a picture 720 high is in one of another height.
  static float PixelSize(float height) { return height / 720; }

  bool ShowBodyKind(const StunnableBody& body) const;
  /// For targets without a body. The player may do without devices and what there is to take.
  static bool ShowStaticTarget(const Component& target);
  Color ColourForBody(const StunnableBody* body) const;
  /// Whether the box round it has all details.
  bool DrawFullBox(const StunnableBody* body) const;
  float BaseScale() const;  ///< of a marker in the current mode

  // The compass.
  float compassBaseScale = 0;
  bool arrowsFromView = false;  ///< above and below are told by the picture, else by the height
  float heightThreshold = 5;    ///< metres until it does

  // The edge: an ellipse, in parts of the picture.
  float edgeBaseScale = 0;
  Vector2 insetEllipseSize{0.8f, 0.7f};   ///< in a level
  Vector2 fullEllipseSize{0.98f, 0.94f};  ///< at the base
  Vector2 ellipseCentreOffset;            ///< of the inset one, from the middle of the picture
  float ellipseExponent = 2;              ///< 2 is round, more is squarer
  Ref<Sprite> frameSprite;                ///< drawn along the inset one while it is widened

  // Markers.
  OnScreenMarkers onScreenMarkerLevel = OnScreenMarkers::Always;
  bool distanceScaling = true;
  float scaleDistance = 10;  ///< metres at which a marker is as large as it is
  float minScale = 0.3f;
  float fadeDistance = 100;  ///< metres at which what fights nobody is faintest
  float farAlpha = 0.4f;     ///< there
  float reshownAlpha = 0.15f;
  bool hideInActiveState = true;  ///< none while the player is out of play
  bool engagedColours = true, idleColours = true;
  Color normalEffectColour{0, 1, 0.129f, 0.128f}, engagedEffectColour{1, 0, 0, 0.128f};
  Color idleColour{0, 0, 0, 0};
  bool logOccluders = false;  ///< tells what covers a target

  // Boxes round what can be seen.
  bool drawBoxes = false;
  IndicatorBoxStyle boxStyle = IndicatorBoxStyle::Corners;
  float maxBracketLength = 20;                        ///< pixels of a picture 720 high
  float boundsScale = 0.5f, mutedBoundsScale = 0.3f;  ///< of what is inside
  float extentSmoothing = 0.5f;                       ///< 0 to 1, of a change in 1/60 s
  bool fullBoxForOtherCategories = true;  ///< thick round what has none of the kinds below

  /// What is marked. Whether machines are, the player decides.
  std::vector<MarkedKind> markedKinds;
  Color defaultCategoryColour{0, 1, 1, 1};  ///< of all that has no kind
  Color mutedColour{0.5f, 0.5f, 0.5f, 1};

 private:
  const MarkedKind* Find(const StunnableBody* body) const;

  TYPE(HudIndicatorSettings, SingletonAsset<HudIndicatorSettings>)
};

}  // namespace halvorn
