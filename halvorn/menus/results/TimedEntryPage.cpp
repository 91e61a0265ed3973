#include "halvorn/menus/results/TimedEntryPage.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimedEntryPage)

void TimedEntryPage::Show() {}

}  // namespace halvorn
