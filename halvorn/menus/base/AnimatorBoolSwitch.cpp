/*
 * Each call named in the description has an empty body here, so a caller gets control back at once
 * with nothing changed.
 */
#include "halvorn/menus/base/AnimatorBoolSwitch.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(AnimatorBoolSwitch, CALLS(OpenEntry, OpenExit, OpenBoth, CloseEntry, CloseExit, CloseBoth))

void AnimatorBoolSwitch::OpenEntry() {}
void AnimatorBoolSwitch::OpenExit() {}
void AnimatorBoolSwitch::OpenBoth() {}
void AnimatorBoolSwitch::CloseEntry() {}
void AnimatorBoolSwitch::CloseExit() {}
void AnimatorBoolSwitch::CloseBoth() {}

}  // namespace halvorn
