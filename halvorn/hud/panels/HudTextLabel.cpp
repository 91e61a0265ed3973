/*
 * Puts a translated term on a label and either steps its last three characters into view or names
 * a button in it. Start takes the label's own text as the first term, and ShowEntry replaces it
 * later. Both lead to Translate, which builds the string, and on to Write, which sets label and
 * plate. While enabled, Update moves the dots, or translates anew if an action is named.
 */
#include "halvorn/hud/panels/HudTextLabel.h"

#include "engine/base/Language.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(HudTextLabel, FIELDS(text, plate, stepInterval, startEnabled),
         CALLS(Show, Hide, ShowStored))

constexpr int kDots = 3;

void HudTextLabel::Start() {
  term_ = text->text;
  Translate();
  Localizer::LanguageChanged.AddListener(Bind<&HudTextLabel::Translate>(this),
                                         {.alwaysActive = true});
  SetEnabled(startEnabled);
}

void HudTextLabel::Translate() {
  shownText_ = Localizer::Translate(term_) + dots_;
  if (!action_.empty()) {
    const BindingLabel button = InputManager::Instance()->GetBindingLabel(
        action_, InputManager::LastActiveControllerType());
    shownText_ = Format(shownText_, BindingGlyph::NameOf(button));
  }
  Write();
  visibleCount_ = text->CharacterCount() - (enabled() && action_.empty() ? kDots : 0);
  text->maxVisibleCharacters = visibleCount_;
}

void HudTextLabel::Update() {
  if (!action_.empty()) return Translate();  // he may take up a controller
  timer_ += Time::unscaledDeltaTime;
  if (timer_ <= stepInterval) return;
  timer_ -= stepInterval;
  const int length = text->CharacterCount();
  // The count goes from all but the last three characters up to all of them and starts over: a
  // text of 10 shows 7, 8, 9, 10, then 7 again.
  if (++visibleCount_ > length) visibleCount_ = length - kDots;
  text->maxVisibleCharacters = visibleCount_;
}

void HudTextLabel::Show() {
  SetEnabled(true);
  text->SetEnabled(true);
  Write();
}

void HudTextLabel::Write() {
  text->text = shownText_;
  if (plate) plate->SetEnabled(text->enabled() && !shownText_.empty());
}

void HudTextLabel::Hide() {
  SetEnabled(false);
  text->SetEnabled(false);
  if (plate) plate->SetEnabled(false);
}

void HudTextLabel::ShowEntry(std::string_view term, bool animate, std::string_view action) {
  term_ = term;
  action_ = action;
  dots_ = animate ? "..." : "";
  Show();
  // Translate reads enabled() to decide whether to hold the dots back, so this must come before
  // it.
  SetEnabled(animate || !action_.empty());
  Translate();
  timer_ = 0;
}

}  // namespace halvorn
