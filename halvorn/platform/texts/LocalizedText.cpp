/*
 * Puts translated texts on labels through Localizer. A LocalizedText remembers what its label
 * first said and writes it anew whenever LanguageChanged is raised; a TermBrowser fills its label
 * with one batch of translations per call.
 */
#include "halvorn/platform/texts/LocalizedText.h"

#include "engine/scene/Describe.h"
#include "engine/services/Localization.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(LocalizedText, FIELDS(category, term, baseLanguageOnly), CALLS(Refresh), NEEDS(Label))
DESCRIBE(TermBrowser, FIELDS(languageIndex, batchSize, cursor), CALLS(ShowNextBatch))

void LocalizedText::Start() {
  textComponent_ = GetComponent<Label>();
  if (!textComponent_) return;
  // Kept before the first Refresh overwrites it: a blank term is looked up by this text, which is
  // the fallback as well.
  authoredText_ = textComponent_->text;
  Localizer::LanguageChanged.AddListener(Bind<&LocalizedText::Refresh>(this),
                                         {.alwaysActive = true, .priority = 1});
  Refresh();
}

void LocalizedText::Refresh() {
  if (!textComponent_) return;
  textComponent_->text =
      baseLanguageOnly && Localizer::IsNotBaseLanguage()
          ? ""
          : Localizer::Translate(TextFormat::IsBlank(term) ? authoredText_ : term, category,
                                 authoredText_, true);
}

void TermBrowser::ShowNextBatch() {
  const auto label = GetComponent<Label>();
  const std::string& language = Localizer::Source().Languages().at(languageIndex);
  const std::vector<std::string> terms = Localizer::Source().Terms();
  const int count = static_cast<int>(terms.size());
  label->text.clear();
  // The cursor outlives the call: with 1200 terms and batches of 500, calls begin at 0, 500, 1000
  // and then 0 again. A term without a translation leaves an empty line.
  for (int shown = 0; shown < batchSize && cursor < count; ++shown, ++cursor)
    label->text += Localizer::Source().Translate(terms[cursor], language).value_or("") + "\n";
  if (cursor >= count) cursor = 0;
  Canvas::ForceUpdateCanvases();
}

}  // namespace halvorn
