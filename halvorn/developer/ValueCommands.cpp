/*
 * Lets values be tuned in the running game, kept as texts, taken back and undone. `untouched`
 * holds what a component had before its first change; whatever changes one here calls Before
 * first, so that KeepValues can compare and DropValues can restore. A component with profiles also
 * needs its values in the last profile, as the next reload would otherwise overwrite the bare
 * fields. Give does this for whole sets, and the handler set at start does it for a single field.
 */
#include "halvorn/developer/ValueCommands.h"

#include <algorithm>
#include <filesystem>
#include <unordered_map>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/services/CommandLine.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/core/events/EventResponse.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

DESCRIBE(ValueCommands, CALLS(ShowValues, KeepValues, KeepAllValues, TakeValues, TakeValuesAt,
                              CopyValues, DropValues, ShowHandlers))

/// What each component had before somebody tuned it.
static Static<std::unordered_map<Ref<Component>, TextDataSet>> untouched;

static Ref<FrameworkBehaviour> WithProfiles(Component& component) {
  // Null for a component without profiles; its fields are then all there is.
  return dynamic_cast<FrameworkBehaviour*>(&component);
}

static void Keep(TextDataSet& values, const TextDataSet::Entry& entry) {
  // The old entry goes first, so a set has one entry for a field and the newest value wins.
  std::erase_if(values.entries, [&](const auto& old) { return old.field == entry.field; });
  values.entries.push_back(entry);
}

/// Without what profiles have made of them.
static TextDataSet OwnValues(Component& component) {
  TextDataSet values = TextDataSet::FromObject(component);
  const auto part = WithProfiles(component);
  if (!part) return values;
  part->Parameters();  // the last profile holds its own values from then on
  // The fields show what the active profiles have made of them. If one has raised 0.3 to 0.5, the
  // object says 0.5, the last profile still has 0.3, and 0.3 is what counts here.
  for (const TextDataSet::Entry& entry : part->profiles.back().data.entries) Keep(values, entry);
  return values;
}

// The first call for a component takes the snapshot, and later ones return the same. It has to
// come before a change, or the tuned value would pass for the old one.
static const TextDataSet& Before(Component& component) {
  // Components that are gone leave the map, so it doesn't grow from level to level.
  std::erase_if(*untouched, [](const auto& known) { return !known.first; });
  const auto known = untouched->find(&component);
  return known != untouched->end() ? known->second
                                   : (*untouched)[&component] = OwnValues(component);
}

/// Values that last: profiles are switched on top of them.
static void Give(Component& component, const TextDataSet& values) {
  Before(component);
  const auto part = WithProfiles(component);
  if (!part) return void(values.Apply(&component));
  for (const TextDataSet::Entry& entry : values.entries) Keep(part->profiles.back().data, entry);
  // Only after the last profile has the new values, so that the reload starts from them; the
  // component hears of it last, when its parameters are settled.
  part->Parameters().ReloadAll();
  part->OnParametersChanged();
}

/// `FirstPersonMotor.acceleration 0.3`
AT_START([] {
  fieldSetting = [](Component& owner, const Field& field, const std::function<void()>& set) {
    // Besides the snapshot, the first call has Parameters() run in OwnValues, which the use of the
    // last profile below relies on.
    Before(owner);
    set();
    const auto part = WithProfiles(owner);
    if (!part) return;
    // Read back after set(), so the profile gets the value as the field has taken it.
    const TextDataSet now = TextDataSet::FromObject(owner);
    for (const TextDataSet::Entry& entry : now.entries)
      if (entry.field->name == field.name) Keep(part->profiles.back().data, entry);
  };
}());

static std::string ValuesPath(const std::string& file) {
  // The ending goes as well: "sub/red.txt" and "red" both mean red.txt in the folder of values.
  const std::string name = std::filesystem::path(file).stem();  // none leads out of the folder
  return Text(SaveFiles::Platform().ValuesPath(), name, ".txt");
}

static void Tell(const std::string& fault, const std::string& path) {
  // An empty fault means that the file was written.
  fault.empty() ? SharedHelpers::LogAnswer(Text("Kept in ", path)) : Log::Error(fault);
}

// Shows the fields as they are now, with what profiles have made of them, unlike KeepValues, which
// goes by the component's own values.
std::string ValueCommands::ShowValues(const std::string& name) {
  Component& component = FindByClass(name);
  std::string text = Text(component.Type().name, " on ", component.Name(), "\n");
  for (const Field& field : component.Type().fields)
    text += Text("  ", field.name, " ",
                 ToJson(*field.kind, field.address(static_cast<Object*>(&component))).ToText(false),
                 "\n");
  return text;
}

void ValueCommands::KeepValues(const std::string& name, const std::string& file) {
  Component& component = FindByClass(name);
  // For a component that nobody has tuned, the snapshot is taken only now; nothing differs from
  // it, and the command ends with the error below.
  const TextDataSet& before = Before(component);
  TextDataSet changes = OwnValues(component);
  // With 0.2 before and 0.3 now an entry stays; with 0.2 both times it goes. A field the snapshot
  // doesn't know stays too.
  std::erase_if(changes.entries, [&](const TextDataSet::Entry& entry) {
    const TextDataSet::Value* old = before.FindEntry(entry.field->name);
    return old && *old == entry.value;
  });
  if (changes.PruneEntries(component) == 0)
    return Log::Error(Text("Nothing of ", component.Type().name, " was changed"));
  Tell(changes.WriteToFile(ValuesPath(file)), ValuesPath(file));
}

void ValueCommands::KeepAllValues(const std::string& name, const std::string& file) {
  Tell(TextDataSet::WriteComponentToFile(FindByClass(name), ValuesPath(file)), ValuesPath(file));
}

void ValueCommands::TakeValues(const std::string& file) {
  // The text itself says which class it is for, so no component has to be named.
  const TypeInfo* type = TextDataSet::TypeOfFile(ValuesPath(file));
  if (!type) return Log::Error(Text("There are no values in ", ValuesPath(file)));
  TakeValuesAt(std::string(type->name), file);
}

void ValueCommands::TakeValuesAt(const std::string& name, const std::string& file) {
  Component& component = FindByClass(name);
  TextDataSet values;
  if (!values.ReadFromFile(ValuesPath(file))) return;
  // The very same class is needed: values of a base class are refused as well.
  if (values.targetType != &component.Type())
    return Log::Error(Text(ValuesPath(file), " is for ", values.targetType->name));
  Give(component, values);
  SharedHelpers::LogAnswer(
      Text(component.Name(), " has ", values.entries.size(), " values of ", file));
}

void ValueCommands::CopyValues(const std::string& from, const std::string& to) {
  const Component& source = FindByClass(from);
  Component& target = FindByClass(to);
  // The fields are written directly and not through Give, so the snapshot that DropValues needs is
  // taken here.
  Before(target);
  const int count = EventUtility::CopyFieldsByName(source, target);
  if (const auto part = WithProfiles(target)) ParameterRegistry::EnsureDefaultProfile(*part);
  SharedHelpers::LogAnswer(Text(target.Name(), " has ", count, " values of ", source.Name()));
}

std::string ValueCommands::ShowHandlers() { return NamedHandlerRegistry::Describe(); }

void ValueCommands::DropValues(const std::string& name) {
  Component& component = FindByClass(name);
  // The snapshot stays in the map, so the component can be tuned and dropped again from the same
  // start.
  Give(component, TextDataSet(Before(component)));
  SharedHelpers::LogAnswer(Text(component.Type().name, " is as it was"));
}

}  // namespace halvorn
