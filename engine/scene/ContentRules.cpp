/*
 * Keeps the rules that content must obey and words the complaint when it breaks one. Rules about
 * components are enrolled at start through GoTogether, NeedsOneOf and AlsoCheck, and
 * ComponentChecks hands out the checks, each of which returns a sentence or an empty string.
 * WhatIsOff instead compares the JSON of an object with the object already read from it.
 * CheckNameLater queues names from text fields, which the layout stage of a frame judges and
 * reports through TellOnce. The queue and the memory of logged faults are cleared by
 * Frame::kReset, while the enrolled rules stay.
 */
#include "engine/scene/ContentRules.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <set>
#include <span>
#include <unordered_map>
#include <utility>

#include "engine/base/AtStart.h"
#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"

namespace engine {

// ---- Faults ------------------------------------------------------------------------------------

static std::set<std::string> told;  // that are in the log
// Forgotten on reset, so that the next game reports the same broken file again.
AT_START(Frame::On(Frame::kReset, [] { told.clear(); }));

ContentError::ContentError(std::string_view path, const std::exception& fault)
    : runtime_error(Text("assets/", path, ": ", fault.what())) {}

void TellOnce(const std::exception& fault) {
  // The whole text is the key, so the same fault in two files is logged for both when ContentError
  // has put their paths in front.
  if (told.insert(fault.what()).second) Log::Error(fault.what());
}

// ---- Checks of components ----------------------------------------------------------------------

static std::vector<ComponentCheck>& AllChecks() {
  static std::vector<ComponentCheck> all;
  return all;
}
void AlsoCheck(ComponentCheck check) { AllChecks().push_back(check); }
const std::vector<ComponentCheck>& ComponentChecks() { return AllChecks(); }

namespace {

/// Fields by the component that has them.
using FieldLists = std::map<std::string_view, std::vector<std::string_view>>;

/// One of those; it may have got another name meanwhile.
const Field& FieldOf(const TypeInfo& type, std::string_view name) {
  if (const Field* field = type.FindField(name)) return *field;
  throw std::logic_error(Text(type.name, " has no field \"", name, "\" to check"));
}

/// Those of a component; none for most.
std::span<const std::string_view> ListedIn(const FieldLists& lists, const TypeInfo& type) {
  // Looks for the exact type name: a derived class described under its own name doesn't inherit
  // the list.
  const auto found = lists.find(type.name);
  if (found == lists.end()) return {};
  return found->second;
}

FieldLists& Companies() {
  static FieldLists all;
  return all;
}

// Compares each list with the first and stops at the first mismatch. Lengths 3, 0, 3 pass, as an
// empty list is let off; 3, 0, 2 is a fault of the third. The first list isn't let off: 0, 2 is a
// fault too.
std::string WhatIsUneven(const Component& component) {
  const TypeInfo& type = component.Type();
  const auto company = ListedIn(Companies(), type);
  const auto countOf = [&](std::string_view name) {
    const Field& list = FieldOf(type, name);
    return list.kind->listSize(list.address(const_cast<Component*>(&component)));
  };
  for (const std::string_view other : company)
    if (const auto count = countOf(other), first = countOf(company[0]); count > 0 && count != first)
      return Text(type.name, " has ", count, " in \"", other, "\", but ", first, " in \"",
                  company[0], '"');
  return {};
}
AT_START(AlsoCheck(&WhatIsUneven));

// Whether a value counts as left out. Floats do only if all of them are 0: (0, 0, 0) does, (0, 0,
// 1) doesn't. Shapes without a case here, such as kBool, never count as empty.
bool IsEmpty(const Kind& kind, const void* value) {
  switch (kind.shape) {
    case Kind::kReference:
      return !Slots::Find(kind.getReference(value));
    case Kind::kList:
      return kind.listSize(value) == 0;
    case Kind::kText:
      return static_cast<const std::string*>(value)->empty();
    case Kind::kFloats:
      return std::ranges::all_of(std::span(static_cast<const float*>(value), kind.count),
                                 [](float number) { return number == 0; });
    case Kind::kNumber:
      return kind.getNumber(value) == 0;
    case Kind::kInteger:
      return kind.getInteger(value) == 0;
    case Kind::kRecord:
      return ToJson(kind, value).Describe() == "\"\"";  // a name that is spelt as text
    default:
      return false;
  }
}

FieldLists& Choices() {
  static FieldLists all;
  return all;
}

std::string WhatIsNowhere(const Component& component) {
  const TypeInfo& type = component.Type();
  const auto choice = ListedIn(Choices(), type);
  // Without this, a type that has no such rule would skip the loop and be reported with an empty
  // list of names.
  if (choice.empty()) return {};
  std::string names;
  for (const std::string_view name : choice) {
    const Field& field = FieldOf(type, name);
    if (!IsEmpty(*field.kind, field.address(const_cast<Component*>(&component)))) return {};
    names += Text(names.empty() ? "\"" : " or \"", name, '"');
  }
  return Text(type.name, " can't do without ", names);
}
AT_START(AlsoCheck(&WhatIsNowhere));

std::string WhatIsMissing(const Component& component) {
  const TypeInfo& type = component.Type();
  // IsA lets a derived class meet the need. Needs of base classes count as well, since DESCRIBE
  // starts from a copy of Super::Info().
  for (const auto need : type.needs)
    if (std::ranges::none_of(component.gameObject->Components(),
                             [&](const Component* it) { return it->Type().IsA(need()); }))
      return Text(type.name, " does nothing without a ", need().name, " beside it");
  return WhatIsEmpty(component);
}
AT_START(AlsoCheck(&WhatIsMissing));

}  // namespace

// Only views of the names are kept, so their text must last as long as the rules, as literals do.
// A second call for the same component changes nothing, because emplace keeps the entry that is
// there.
void GoTogether(std::string_view component, std::vector<std::string_view> lists) {
  Companies().emplace(component, std::move(lists));
}

void NeedsOneOf(std::string_view component, std::vector<std::string_view> fields) {
  Choices().emplace(component, std::move(fields));
}

std::string WhatIsEmpty(const Object& object) {
  for (const Field& field : object.Type().fields)
    if (field.mustBeFilled && IsEmpty(*field.kind, field.address(const_cast<Object*>(&object))))
      return Text(object.Type().name, " can't do without \"", field.name, '"');
  return {};
}

// ---- Values that are switched off --------------------------------------------------------------

/// The switches of its fields, by their names.
static const auto& SwitchesOf(const TypeInfo& type) {
  // Filled once per type. It points into type.fields, so those must not change afterwards.
  static std::unordered_map<const TypeInfo*, std::map<std::string_view, const Field*>> all;
  const auto [known, isNew] = all.try_emplace(&type);
  if (!isNew) return known->second;
  for (const Field& field : type.fields)
    for (const std::string_view verb : {"has", "override"}) {
      if (field.kind->shape != Kind::kBool || !field.name.starts_with(verb)) continue;
      std::string name(field.name.substr(verb.size()));
      name[0] = static_cast<char>(std::tolower(name[0]));
      // "overrideNoise" beside "overrideNoiseScale" isn't meant for all that begins so.
      const bool isForOne =
          type.FindField(name) || std::ranges::count_if(type.fields, [&](auto& it) {
                                    return it.name.starts_with(field.name);
                                  }) > 1;
      // Take "overrideNoise", "overrideNoiseScale" and "noiseScale": two fields start with
      // "overrideNoise", itself included, so it is for "noise" alone and leaves "noiseScale" to
      // the other switch.
      for (const Field& value : type.fields)
        if (isForOne ? value.name == name : value.name.starts_with(name))
          known->second[value.name] = &field;
    }
  return known->second;
}

std::optional<JsonError> WhatIsOff(const Json& values, const Object& object) {
  const auto& switches = SwitchesOf(object.Type());
  if (switches.empty()) return {};
  for (const Json& value : values.items) {
    const auto found = switches.find(value.key);
    if (found == switches.end()) continue;
    const Field& field = *found->second;
    // Read from the object, not the file, so a switch that is on by default counts as on. The cast
    // holds because SwitchesOf takes only kBool fields as switches.
    const bool isOn = *static_cast<bool*>(field.address(const_cast<Object*>(&object)));
    if (!isOn && !values.Find(field.name))  // who says that it shan't knows that
      return JsonError(value,
                       Text('"', value.key, "\" does nothing without \"", field.name, "\": true"));
  }
  return {};
}

// ---- Names -------------------------------------------------------------------------------------

namespace {

using WhyNone = std::string (*)(const std::string& name);
std::vector<std::pair<std::string_view, WhyNone>>& NamingFields() {
  static std::vector<std::pair<std::string_view, WhyNone>> all;
  return all;
}

/// A name in a file that nobody has looked for yet.
struct Named {
  std::string path;
  Json name;
  WhyNone whyNone;
};
std::vector<Named> named;

AT_START(Frame::On(Frame::kReset, [] { named.clear(); }));
AT_START(Frame::On(Frame::kLayout, [] {
  // The queue is emptied before the checks run, so a name that a check adds waits for the next
  // layout stage instead of disturbing this loop.
  for (const auto& [path, name, whyNone] : std::exchange(named, {}))
    if (const std::string fault = whyNone(name.text); !fault.empty())
      TellOnce(ContentError(path, JsonError(name, fault)));
}));

}  // namespace

void NamesIn(std::vector<std::string_view> fields, WhyNone whyNone) {
  for (const std::string_view field : fields) NamingFields().emplace_back(field, whyNone);
}

void CheckNameLater(std::string_view field, const Json& name, const std::string& path) {
  // Case matters: "hitSound" ends with "Sound", but a field called "sound" doesn't. A field that
  // fits two endings is queued for both.
  for (const auto& [ending, whyNone] : NamingFields())
    if (field.ends_with(ending)) named.push_back({path, name, whyNone});
}

}  // namespace engine
