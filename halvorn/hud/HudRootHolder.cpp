/*
 * Switches the held object off as the scene starts if the cheat commands have it hidden.
 */
#include "halvorn/hud/HudRootHolder.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {

DESCRIBE(HudRootHolder, FIELDS(root))

void HudRootHolder::Start() {
  if (CheatCommands::Instance() && !CheatCommands::hudRootShown) root->SetActive(false);
}

}  // namespace halvorn
