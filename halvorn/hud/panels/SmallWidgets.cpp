#include "halvorn/hud/panels/SmallWidgets.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DescribableIcon)
DESCRIBE(ShadowColourSetter)
DESCRIBE(CurrencyLabel)

void DescribableIcon::SetSource(Ref<IDescribable>) {}
void ShadowColourSetter::Start() {}
void CurrencyLabel::Start() {}
void CurrencyLabel::Refresh() {}

}  // namespace halvorn
