#include "halvorn/menus/options/OptionBase.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(OptionBase)
DESCRIBE(OptionArrowButton)

void OptionBase::Start() {}
void OptionBase::Update() {}
void OptionArrowButton::Start() {}

}  // namespace halvorn
