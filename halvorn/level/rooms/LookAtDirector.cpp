#include "halvorn/level/rooms/LookAtDirector.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LookAtDirector)

void LookAtDirector::FindMatching() { travellers.clear(); }
void LookAtDirector::FixedUpdate() {}

}  // namespace halvorn
