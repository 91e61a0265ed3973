/*
 * Hands a menu row's words, size and click action to the label and button below it, once, when the
 * row wakes.
 */
#include "halvorn/menus/pages/MenuRow.h"

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/platform/texts/LocalizedText.h"

namespace halvorn {

DESCRIBE(MenuRow, FIELDS(text, category, fontSize, onClick))

/// Before anything below it starts.
void MenuRow::Awake() {
  const auto words = GetComponentInChildren<LocalizedText>(true);
  const auto label = words->GetComponent<Label>();
  label->fontSize = fontSize;
  if (text.empty()) {
    // With no text of its own the row leaves the label's words to its page, so the translating
    // component is switched off; the font size still applies.
    words->SetEnabled(false);
  } else {
    label->text = text;
    words->category = category;
  }
  if (onClick.calls.empty()) return Log::Warning("Nothing happens here without \"onClick\"", this);
  GetComponentInChildren<SelectableElement>(true)->onClick = onClick;
}

}  // namespace halvorn
