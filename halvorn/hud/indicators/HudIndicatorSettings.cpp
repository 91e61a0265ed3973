/*
 * Turns the player's saved options and the tuned fields of this settings object into answers about
 * indicators: their mode and scale, and which targets get one, in what colour and box. Options are
 * read anew on each call, so nothing here has to be refreshed when one changes. Questions about a
 * body go through one lookup in markedKinds, which decides between a kind's own treatment and the
 * default.
 */
#include "halvorn/hud/indicators/HudIndicatorSettings.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/AnimatedSwitchable.h"

namespace halvorn {

ENUM(IndicatorBoxStyle, Corners, Diagonals, Frame)
ENUM(OnScreenMarkers, Never, KindOne, KindOneOrCovered, Always)
RECORD(MarkedKind, kind, colour)
DESCRIBE(HudIndicatorSettings,
         FIELDS(compassBaseScale, arrowsFromView, heightThreshold, edgeBaseScale, insetEllipseSize,
                fullEllipseSize, ellipseCentreOffset, ellipseExponent, frameSprite,
                onScreenMarkerLevel, distanceScaling, scaleDistance, minScale, fadeDistance,
                farAlpha, reshownAlpha),
         FIELDS(hideInActiveState, engagedColours, idleColours, normalEffectColour,
                engagedEffectColour, idleColour, logOccluders, drawBoxes, boxStyle,
                maxBracketLength, boundsScale, mutedBoundsScale, extentSmoothing,
                fullBoxForOtherCategories),
         FIELDS(markedKinds, defaultCategoryColour, mutedColour))

IndicatorMode HudIndicatorSettings::Mode() {
  return IndicatorMode(SaveManager::Options().optionValueC);
}

// The option is an index into the table, not a factor, and has to stay within 0 to 4: 3 gives
// 1.75.
float HudIndicatorSettings::ScaleFactor() {
  constexpr float kScales[] = {0.5f, 1, 1.5f, 1.75f, 2};
  return kScales[SaveManager::Options().optionValueD];
}

float HudIndicatorSettings::LineHalfWidth() {
  constexpr float kWidths[] = {1.25f, 2, 4, 8};
  return kWidths[SaveManager::Options().markerOverride];
}

bool HudIndicatorSettings::HasColouredBoxes() { return SaveManager::Options().optionToggleF; }

// The first entry of a kind wins. The result points into markedKinds, so it mustn't be kept while
// that list changes.
const MarkedKind* HudIndicatorSettings::Find(const StunnableBody* body) const {
  if (!body) return nullptr;
  const auto found = std::ranges::find(markedKinds, body->kind, &MarkedKind::kind);
  return found == markedKinds.end() ? nullptr : &*found;
}

// A kind without an entry is hidden whatever the options say; machines need their toggle as well.
bool HudIndicatorSettings::ShowBodyKind(const StunnableBody& body) const {
  return Find(&body) && (body.kind != BodyKind::Machine || SaveManager::Options().optionToggleE);
}

bool HudIndicatorSettings::ShowStaticTarget(const Component& target) {
  return SaveManager::Options().optionToggleD ||
         (!target.GetComponentInParent<InteractableDevice>() &&
          !target.GetComponentInParent<AnimatedSwitchable>());
}

Color HudIndicatorSettings::ColourForBody(const StunnableBody* body) const {
  const MarkedKind* marked = Find(body);
  return marked ? marked->colour : defaultCategoryColour;
}

// The option that picks the line width also forces full boxes from 1 up. At 0, a null body counts
// as unlisted.
bool HudIndicatorSettings::DrawFullBox(const StunnableBody* body) const {
  return SaveManager::Options().markerOverride > 0 || (fullBoxForOtherCategories && !Find(body));
}

float HudIndicatorSettings::BaseScale() const {
  const IndicatorMode mode = Mode();
  return mode == IndicatorMode::Edge      ? edgeBaseScale
         : mode == IndicatorMode::Compass ? compassBaseScale
                                          : 0;
}

}  // namespace halvorn
