#include "halvorn/hud/captions/CaptionSequence.h"

#include "engine/audio/AudioClip.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

RECORD(CaptionPrompt, isBinding, value)
RECORD(DeviceVariant, enabled, joystick, keyboard)
RECORD(CaptionLine, text, speed, minTimeFactor, waitKey, voice, label, image, deviceImage,
       useQueuedImage, prompts, advanceByInput, advanceKey, firstKey, secondKey, thirdKey)
DESCRIBE(CaptionSequence, FIELDS(titleKey, startDelay, speedFactor, followUp, endKey, lines))

static constexpr std::string_view kTexts = "Captions";

std::string CaptionSequence::GetTitle() const { return Localizer::Translate(titleKey, kTexts); }

/// "{Dash}" becomes the key that dashes.
static std::string NameKeys(std::string text) {
  const auto input = InputManager::Instance();
  std::size_t begin = text.find('{'), end = text.find('}', begin);
  for (; input && end != std::string::npos;
       begin = text.find('{', begin), end = text.find('}', begin)) {
    const std::string action = text.substr(begin + 1, end - begin - 1);
    const std::string key = BindingGlyph::NameOf(
        input->GetBindingLabel(action, InputManager::LastActiveControllerType()));
    text.replace(begin, end + 1 - begin, key);
    begin += key.size();
  }
  return text;
}

static std::string TranslateLine(const std::string& term, const std::string& text) {
  if (text.find_first_not_of(" \t\n") == std::string::npos) return {};
  return NameKeys(Localizer::Translate(term, kTexts, text));
}

std::string CaptionSequence::GetLineText(int line) const {
  return TranslateLine(Text(Name(), line), lines[line].text);
}

std::string CaptionSequence::GetLineLabel(int line) const {
  return TranslateLine(Text(Name(), "_Label", line), lines[line].label);
}

Ref<Sprite> DeviceVariant::Current() const {
  if (!enabled) return {};
  return InputManager::IsUsingJoystick() ? joystick : keyboard;
}

std::string CaptionPrompt::GetText() const { return Localizer::Translate(value, kTexts); }

void CaptionLine::MarkKeySeen(const std::string& key) {
  if (!key.empty()) FirstEncounterTracker::MarkSeen(key);
}

}  // namespace halvorn
