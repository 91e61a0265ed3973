#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// What files below assets/ have to keep to, beside what their fields are, and how whoever breaks
// that is told. Each component states its own rules below its DESCRIBE.
namespace engine {

class Component;
class Object;
struct Json;
struct JsonError;

/// A fault in a file below assets/.
struct ContentError : std::runtime_error {
  ContentError(std::string_view path, const std::exception& fault);
};

/// Logs a fault unless that was done: a broken file may be nested in a hundred others.
void TellOnce(const std::exception& fault);

/// Says that lists of a component belong together: all that aren't empty are as long as the first.
///   AT_START(GoTogether("RendererTint", {"propertyNames", "targetColours"}));
void GoTogether(std::string_view component, std::vector<std::string_view> lists);

/// Says that a component can't do without one of these fields at least.
///   AT_START(NeedsOneOf("LightGradientFlicker", {"light", "renderer"}));
void NeedsOneOf(std::string_view component, std::vector<std::string_view> fields);

/// Looks at each component from a file, once the file is built; it gives what is wrong with it, or
/// nothing: AT_START(AlsoCheck(&WhatIsWrong));
using ComponentCheck = std::string (*)(const Component& component);
void AlsoCheck(ComponentCheck check);
const std::vector<ComponentCheck>& ComponentChecks();  ///< those above, too

/// Says what is named by text fields whose own names end so. What is wrong with such a name, or
/// nothing, is asked for once a frame is over: it may be of something that is read later.
///   AT_START(NamesIn({"Sound", "Event"}, &WhyNoEvent));
void NamesIn(std::vector<std::string_view> fields, std::string (*whyNone)(const std::string& name));
/// A text field has been read; the path is that of its file.
void CheckNameLater(std::string_view field, const Json& name, const std::string& path);

/// The first value in a file that does nothing, since nobody has switched it on there: "minAngle"
/// goes with "hasMin"; but where there is a "min", only that does.
std::optional<JsonError> WhatIsOff(const Json& values, const Object& object);

/// What an object lacks that it can't do without, as a sentence; empty if it has all.
std::string WhatIsEmpty(const Object& object);

}  // namespace engine
