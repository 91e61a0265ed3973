#include "halvorn/hud/captions/CaptionSequence.h"

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

RECORD(CaptionLine, text, speed, minTimeFactor, waitKey)
DESCRIBE(CaptionSequence, FIELDS(titleKey, startDelay, speedFactor, followUp, endKey, lines))

static constexpr std::string_view kTexts = "Captions";

std::string CaptionSequence::GetTitle() const { return Localizer::Translate(titleKey, kTexts); }

std::string CaptionSequence::GetLineText(int line) const {
  const std::string& text = lines[line].text;
  if (text.find_first_not_of(" \t\n") == std::string::npos) return {};
  return Localizer::Translate(Text(Name(), line), kTexts, text);
}

}  // namespace halvorn
