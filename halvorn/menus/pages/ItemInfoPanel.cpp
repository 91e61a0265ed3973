#include "halvorn/menus/pages/ItemInfoPanel.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(ItemInfoPanel)

void ItemInfoPanel::ShowItem(Ref<ContentDefinition>, int, Delegate<void()>) {}
void ItemInfoPanel::RefreshButtons() {}
void ItemInfoPanel::Open() {}
void ItemInfoPanel::Back() {}
void ItemInfoPanel::OnSlotChosen() {}

}  // namespace halvorn
