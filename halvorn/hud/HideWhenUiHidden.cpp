/*
 * Switches its object off while CheatCommands::uiHidden is set, at Start and at each change.
 */
#include "halvorn/hud/HideWhenUiHidden.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {

DESCRIBE(HideWhenUiHidden)

void HideWhenUiHidden::Start() {
  // Refresh turns this very object off, so the listener must still be called then to turn it on
  // again.
  CheatCommands::UiHiddenChanged.AddListener(Bind<&HideWhenUiHidden::Refresh>(this),
                                             {.alwaysActive = true});
  Refresh();
}

void HideWhenUiHidden::Refresh() { gameObject->SetActive(!CheatCommands::uiHidden); }

}  // namespace halvorn
