/*
 * Fills an icon and an optional label for an item and tints the graphics beneath it. SetIcon
 * chooses between an empty place, an unknown item and a known one. Fades run on the graphics
 * gathered once in Awake, while shadow colours go to the Shadow children found at the time of the
 * call, so a child added later can take the shadow colour but not the fade.
 */
#include "halvorn/hud/panels/IconTextGroup.h"

#include <algorithm>

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(IconTextGroup, FIELDS(icon, label, dimColour),
         CALLS(FadeInAll, FadeOutAll, ApplyPaletteColorA, ApplyPaletteColorB, ApplyPaletteColorC,
               ApplyPaletteColorD))

void IconTextGroup::Awake() { graphics_ = GetComponentsInChildren<Graphic>(); }

void IconTextGroup::SetIcon(Ref<ContentDefinition> item, Ref<Sprite> sprite) {
  gameObject->SetActive(true);
  const bool isEmpty = !item || item->HasKind();
  // Set on each call, so that a place that was empty loses its ring when an item comes.
  icon->lineWidth = isEmpty ? kRing : 0;
  // What follows this block reads from item, which may be null here.
  if (isEmpty) {
    if (label) label->text = Localizer::Translate("Empty", kHudTexts);
    icon->sprite = dynamic_cast<Sprite*>(GameSettings::Instance()->iconAsset.Get());
    return;
  }
  const RunRecord* run = SaveManager::CurrentRun();
  // A locked item still has its name shown if the current run's record holds it; without a run the
  // lock alone decides. The icon is shown either way.
  const bool isKnown = !ItemPoolManager::IsLocked(item) ||
                       (run && std::ranges::count(run->items, item->Id(), &RunItemEntry::itemId));
  if (label)
    label->text = isKnown ? item->DisplayName() : Localizer::Translate("Unknown", kHudTexts);
  icon->sprite = sprite ? sprite : dynamic_cast<Sprite*>(item->Icon().Get());
}

void IconTextGroup::FadeInAll(float seconds) { FadeTo(dimColour, seconds); }
void IconTextGroup::FadeOutAll(float seconds) { FadeTo(Color::White, seconds); }

void IconTextGroup::FadeTo(Color colour, float seconds) {
  for (Graphic& graphic : Alive(graphics_)) graphic.CrossFadeColor(colour, seconds);
}

void IconTextGroup::UseLowShadow() { SetShadowColour(HudManager::Instance()->palette.lowShadow); }
void IconTextGroup::UseUsualShadow() { SetShadowColour(HudManager::Instance()->palette.shadow); }
void IconTextGroup::UseNeutralShadow() {
  SetShadowColour(HudManager::Instance()->palette.neutralShadow);
}
void IconTextGroup::UseAccentShadow() {
  SetShadowColour(HudManager::Instance()->palette.accentShadow);
}

void IconTextGroup::SetShadowColour(Color colour) {
  ColorUtil::SetColorOnAll(colour, GetComponentsInChildren<Shadow>());
}

}  // namespace halvorn
