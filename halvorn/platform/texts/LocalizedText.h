#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/platform/texts/Localizer.h"

namespace engine {
class Label;
}

namespace halvorn {

/// Keeps the label on its object in the player's language.
class LocalizedText : public Behaviour {
 public:
  std::string category{Localizer::kDefaultCategory};
  std::string term;               ///< empty for the label's own text
  bool baseLanguageOnly = false;  ///< empty in all others

  void Refresh();

 protected:
  void Start() override;

 private:
  std::string authoredText_;
  Ref<Label> textComponent_;

  TYPE(LocalizedText, Behaviour)
};

/// Lists translations on the label of its object, for those who look them through.
class TermBrowser : public Behaviour {
 public:
  int languageIndex = 0;
  int batchSize = 500;  ///< how many are shown at once
  int cursor = 0;       ///< the first one of the next batch

  void ShowNextBatch();

  TYPE(TermBrowser, Behaviour)
};

}  // namespace halvorn
