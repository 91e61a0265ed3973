/*
 * Turns the data of a caption sequence into what the panel shows. Texts and labels of lines are
 * translated first, and then an action named in braces is replaced by its keys on the controller
 * last used, so that a translation can put the keys wherever it likes. The result therefore
 * depends on the device and the bindings, and has to be fetched again when they change.
 */
#include "halvorn/hud/captions/CaptionSequence.h"

#include "engine/audio/AudioClip.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

RECORD(CaptionPrompt, isBinding, value)
RECORD(DeviceVariant, enabled, joystick, keyboard)
RECORD(CaptionLine, text, speed, minTimeFactor, waitKey, voice, label, image, deviceImage,
       useQueuedImage, prompts, advanceByInput, advanceKey, firstKey, secondKey, thirdKey)
DESCRIBE(CaptionSequence, FIELDS(titleKey, startDelay, speedFactor, followUp, endKey, lines),
         MUST_HAVE(lines))

static constexpr std::string_view kTexts = "Captions";

std::string CaptionSequence::GetTitle() const { return Localizer::Translate(titleKey, kTexts); }

static std::string KeysOf(std::string_view action) {
  if (!InputKit::FindAction(action)) {
    Log::Error(Text("A caption asks for keys: ", InputKit::WhyNone(action)));
    return Text('{', action, '}');
  }
  std::string keys;
  for (const auto& key : InputManager::GetControllerMaps(InputManager::LastActiveControllerType()))
    if (key->action.name == action)
      keys += (keys.empty() ? "" : " / ") + BindingGlyph::NameOf(*key);
  return keys.empty() ? BindingGlyph::NameOf(BindingLabel()) : keys;
}

/// "{Dash}" becomes the keys that dash.
static std::string NameKeys(std::string text) {
  std::size_t begin = text.find('{'), end = text.find('}', begin);
  for (; InputManager::Instance() && end != std::string::npos;
       begin = text.find('{', begin), end = text.find('}', begin)) {
    const std::string action = text.substr(begin + 1, end - begin - 1);
    const std::string key = KeysOf(action);
    text.replace(begin, end + 1 - begin, key);
    // The search has to go on behind the inserted text: for an unknown action KeysOf gives the
    // braces back, and starting at the same place would find them again without end. In "Press
    // {Dash}" begin is 6 and end 11, so six characters are replaced; with "Space" it goes on at
    // 11.
    begin += key.size();
  }
  return text;
}

static std::string TranslateLine(const std::string& term, const std::string& text) {
  if (text.find_first_not_of(" \t\n") == std::string::npos) return {};
  return NameKeys(Localizer::Translate(term, kTexts, text));
}

std::string CaptionSequence::GetLineText(int line) const {
  if (TextFormat::IsBlank(lines[line].text))
    Resources::TellFault(*this, "lines", Text("Line ", line + 1, " has no text"));
  // The term is the asset's name and the number from 0, such as "Dash0" for the first line, while
  // the fault above counts from 1. Inserting a line shifts the terms of those behind it.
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
