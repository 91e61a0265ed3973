#include "halvorn/menus/results/TimedEventPage.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(TimedEventPage)

void TimedEventPage::Show() {}

}  // namespace halvorn
