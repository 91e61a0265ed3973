/*
 * Answers questions about named buttons and axes from two maps, which Rebuild makes from the
 * described lists. The static questions go through Instance, which finds or makes the service and
 * has RegisterDefaults fill empty lists and rebuild the maps. Ask and Axis then read the maps, so
 * a change to the button or key axis lists takes effect with the next Rebuild. Rebinding writes to
 * the map at once and, if it is to be kept, to the lists as well.
 */
#include "halvorn/core/InputService.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace halvorn {

RECORD(KeyAxis, positiveKey, negativeKey)
DESCRIBE(InputService,
         FIELDS(useEngineAxes, buttonNames, buttonKeys, keyAxisNames, keyAxisKeys, engineAxisNames))

namespace {

struct DefaultButton {
  const char* name;
  KeyCode key;
};
constexpr DefaultButton kButtons[] = {
    {"Fire1", KeyCode::Mouse0},   {"Fire4", KeyCode::E},
    {"Fire3", KeyCode::Q},        {"Back", KeyCode::Backspace},
    {"Fire2", KeyCode::Mouse1},   {"UseGadget", KeyCode::R},
    {"Jump", KeyCode::Space},     {"Descend", KeyCode::C},
    {"Dash", KeyCode::LeftShift}, {"Interact", KeyCode::F},
    {"Confirm", KeyCode::Return}, {"ConfirmKeypad", KeyCode::KeypadEnter},
    {"Pause", KeyCode::P},        {"Menu", KeyCode::Escape},
};

/// Writes a value at the place of its name in two lists that belong together.
template <class T>
void Put(std::vector<std::string>& names, std::vector<T>& values, const std::string& name,
         T value) {
  // Both lists must be equally long, as a place found in one is used in the other.
  const auto found = std::find(names.begin(), names.end(), name);
  if (found != names.end()) {
    values[found - names.begin()] = value;
    return;
  }
  names.push_back(name);
  values.push_back(value);
}

}  // namespace

InputService& InputService::Instance() {
  // The mark is cleared first, so a nested call from RegisterDefaults doesn't start over. As it is
  // set from the beginning, a service that has made itself the instance beforehand still gets its
  // defaults with the first question; one that takes over later needs Reinitialize for that.
  if (std::exchange(*needsInit_, false) || !*instance_) {
    if (!*instance_) {
      const auto prefab = Resources::Load<GameObject>("InputService");
      const auto object = prefab ? prefab : GameObject::Create("InputService");
      if (!prefab) DontDestroyOnLoad(object);
      auto service = object->GetComponent<InputService>();
      instance_ = service ? service : object->AddComponent<InputService>();
    }
    (*instance_)->RegisterDefaults();
  }
  return **instance_;
}

void InputService::RegisterDefaults(Group group) {
  const auto wants = [&](Group one) { return group == Group::All || group == one; };
  // A single entry keeps the whole table out: a service with one button of its own gets none of
  // the default ones.
  if (wants(Group::Buttons) && buttonNames.empty())
    for (const DefaultButton& button : kButtons) SetButton(button.name, button.key);
  if (wants(Group::KeyAxes) && keyAxisNames.empty()) {
    SetAxis(std::string(kMoveY), KeyCode::W, KeyCode::S);
    SetAxis(std::string(kMoveX), KeyCode::D, KeyCode::A);
  }
  if (wants(Group::EngineAxes) && engineAxisNames.empty()) {
    AddEngineAxis(std::string(kLookX));
    AddEngineAxis(std::string(kLookY));
  }
  Rebuild();
}

void InputService::SetButton(const std::string& name, KeyCode key) {
  Put(buttonNames, buttonKeys, name, key);
}

void InputService::SetAxis(const std::string& name, KeyCode positive, KeyCode negative) {
  Put(keyAxisNames, keyAxisKeys, name, {positive, negative});
}

void InputService::AddEngineAxis(const std::string& name) {
  if (std::find(engineAxisNames.begin(), engineAxisNames.end(), name) == engineAxisNames.end())
    engineAxisNames.push_back(name);
}

void InputService::Rebuild() {
  buttons_.clear();
  keyAxes_.clear();
  // Of three names with two keys, the third gets no binding. If a name stands twice, its first
  // entry counts, as emplace doesn't overwrite.
  for (std::size_t i = 0; i < std::min(buttonNames.size(), buttonKeys.size()); ++i)
    buttons_.emplace(buttonNames[i], buttonKeys[i]);
  for (std::size_t i = 0; i < std::min(keyAxisNames.size(), keyAxisKeys.size()); ++i)
    keyAxes_.emplace(keyAxisNames[i], keyAxisKeys[i]);
}

void InputService::RebindButton(const std::string& name, KeyCode key, bool keep) {
  InputService& it = Instance();
  const auto found = it.buttons_.find(name);
  if (found == it.buttons_.end())
    return Log::Warning(Text("There is no button action ", name, " to rebind"));
  // An override of SetButton must not rebuild the map, since `found` is still used after it.
  if (keep) it.SetButton(name, key);
  found->second = key;
}

void InputService::RebindAxis(const std::string& name, KeyCode positive, KeyCode negative,
                              bool keep) {
  InputService& it = Instance();
  const auto found = it.keyAxes_.find(name);
  if (found == it.keyAxes_.end())
    return Log::Warning(Text("There is no key axis ", name, " to rebind"));
  if (keep) it.SetAxis(name, positive, negative);
  found->second = {positive, negative};
}

bool InputService::Ask(std::string_view name, bool (*question)(KeyCode)) {
  const auto found = buttons_.find(name);
  if (found != buttons_.end()) return question(found->second);
  Log::Error(Text("No key is bound to the action ", name));
  return false;
}

bool InputService::Held(std::string_view name) { return Ask(name, &Input::GetKey); }
bool InputService::Down(std::string_view name) { return Ask(name, &Input::GetKeyDown); }
bool InputService::Up(std::string_view name) { return Ask(name, &Input::GetKeyUp); }
bool InputService::Active(std::string_view name) {
  // In the frame of its release a key no longer counts as held, so that is asked separately.
  return Ask(name, [](KeyCode key) { return Input::GetKey(key) || Input::GetKeyUp(key); });
}

float InputService::Axis(std::string_view name) {
  // Key axes go first and give -1, 0 or 1. The negative key wins: A and D together give -1 on
  // MoveX. With `useEngineAxes` the name must stand in engineAxisNames, where the defaults put
  // just the two look axes; otherwise the answer is an error and 0.
  if (const auto keys = keyAxes_.find(name); keys != keyAxes_.end() && !useEngineAxes) {
    if (Input::GetKey(keys->second.negativeKey)) return -1;
    return Input::GetKey(keys->second.positiveKey) ? 1 : 0;
  }
  if (std::find(engineAxisNames.begin(), engineAxisNames.end(), name) != engineAxisNames.end())
    return Input::GetAxisRaw(name);
  Log::Error(Text("Nothing is bound to the axis ", name));
  return 0;
}

}  // namespace halvorn
