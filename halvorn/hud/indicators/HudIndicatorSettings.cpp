#include "halvorn/hud/indicators/HudIndicatorSettings.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

ENUM(IndicatorBoxStyle, Corners, Diagonals, Frame)
ENUM(OnScreenMarkers, Never, KindOne, KindOneOrCovered, Always)
DESCRIBE(HudIndicatorSettings,
         FIELDS(compassBaseScale, arrowsFromView, heightThreshold, edgeBaseScale, insetEllipseSize,
                fullEllipseSize, ellipseCentreOffset, ellipseExponent, frameSprite,
                onScreenMarkerLevel, distanceScaling, scaleDistance, minScale, fadeDistance,
                farAlpha, reshownAlpha),
         FIELDS(hideInActiveState, engagedColours, idleColours, normalEffectColour,
                engagedEffectColour, idleColour, logOccluders, drawBoxes, boxStyle,
                maxBracketLength, boundsScale, mutedBoundsScale, extentSmoothing,
                fullBoxForOtherCategories),
         FIELDS(showCategory1, showCategory4, showCategory5, showCategory6and8, showCategory7,
                showCategory12, showCategory13, categoryColourA, categoryColourB, categoryColourC,
                categoryColourD, defaultCategoryColour, mutedColour))

IndicatorMode HudIndicatorSettings::Mode() {
  return IndicatorMode(SaveManager::Options().optionValueC);
}

float HudIndicatorSettings::ScaleFactor() {
  constexpr float kScales[] = {0.5f, 1, 1.5f, 1.75f, 2};
  return kScales[SaveManager::Options().optionValueD];
}

float HudIndicatorSettings::LineHalfWidth() {
  constexpr float kWidths[] = {1.25f, 2, 4, 8};
  return kWidths[SaveManager::Options().markerOverride];
}

bool HudIndicatorSettings::HasColouredBoxes() { return SaveManager::Options().optionToggleF; }

bool HudIndicatorSettings::ShowBodyKind(const StunnableBody& body) const {
  const bool machines = SaveManager::Options().optionToggleE;
  const bool six = showCategory6and8;
  const bool shown[] = {false,         showCategory1, machines,       machines,      showCategory4,
                        showCategory5, six,           showCategory7,  six,           false,
                        false,         false,         showCategory12, showCategory13};
  const auto category = static_cast<std::size_t>(body.kind);
  return category < std::size(shown) && shown[category];
}

bool HudIndicatorSettings::ShowStaticTarget(const Component& target) {
  return SaveManager::Options().optionToggleD || !target.GetComponentInParent<InteractableDevice>();
}

Color HudIndicatorSettings::ColourForBody(const StunnableBody* body) const {
  const int category = body ? static_cast<int>(body->kind) : 0;
  if (category == 5) return categoryColourB;
  if (category == 12) return categoryColourD;
  if (category == 13) return categoryColourC;
  return (category >= 1 && category <= 4) || category == 8 ? categoryColourA
                                                           : defaultCategoryColour;
}

bool HudIndicatorSettings::DrawFullBox(const StunnableBody* body) const {
  constexpr int kOthers[] = {0, 6, 7, 9, 10};
  if (SaveManager::Options().markerOverride > 0) return true;
  return fullBoxForOtherCategories &&
         std::ranges::count(kOthers, body ? static_cast<int>(body->kind) : 0) > 0;
}

float HudIndicatorSettings::BaseScale() const {
  const IndicatorMode mode = Mode();
  return mode == IndicatorMode::Edge      ? edgeBaseScale
         : mode == IndicatorMode::Compass ? compassBaseScale
                                          : 0;
}

}  // namespace halvorn
