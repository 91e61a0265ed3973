#include "halvorn/hud/panels/SmallWidgets.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Label.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/ColorUtil.h"

namespace halvorn {

DESCRIBE(DescribableIcon, FIELDS(image))
DESCRIBE(ShadowColourSetter, FIELDS(colour))
DESCRIBE(CurrencyLabel, FIELDS(text))

void DescribableIcon::SetSource(const IDescribable& source) { image->sprite = source.Icon(); }

void ShadowColourSetter::Start() {
  ColorUtil::SetColorOnAll(colour, GetComponentsInChildren<Shadow>());
}

void CurrencyLabel::Start() {
  for (GameEvent* event : {&SaveManager::CurrencyChanged, &SaveManager::ProfileReloaded})
    event->AddListener(Bind<&CurrencyLabel::Refresh>(this), {.alwaysActive = true});
  Refresh();
}

void CurrencyLabel::Refresh() {
  if (const auto saves = SaveManager::Instance())
    text->text = TextFormat::FormatNonZero(saves->profile.currency);
}

}  // namespace halvorn
