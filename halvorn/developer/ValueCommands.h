#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Commands of the developer's console that keep what was tuned in the running game:
///
///   FirstPersonMotor.acceleration 0.3    tried, and tried again
///   KeepValues FirstPersonMotor quick    what differs from the prefab, as a text for assets/player
///   TakeValues quick                     and back into the game
///
/// The texts lie in the player's folder, below `values`; the log says where. What is set by hand
/// becomes a component's own value, which no switch of profiles takes back.
class ValueCommands : public Behaviour {
 public:
  /// All values of the first component of a class, or of one that stands at a place: "Eye:Camera".
  static std::string ShowValues(const std::string& component);
  /// Only those that differ from what it had before it was tuned. Never replaces a file.
  static void KeepValues(const std::string& component, const std::string& file);
  static void KeepAllValues(const std::string& component, const std::string& file);
  static void TakeValues(const std::string& file);
  /// Into the component that stands at a place: `TakeValuesAt Gate:Lantern red`.
  static void TakeValuesAt(const std::string& component, const std::string& file);
  /// What both have under the same names; they may be of different classes.
  static void CopyValues(const std::string& from, const std::string& to);
  /// As it was before it was tuned.
  static void DropValues(const std::string& component);

  /// Who answers to which name on which object: NamedHandlerRegistry.
  static std::string ShowHandlers();

  TYPE(ValueCommands, Behaviour)
};

}  // namespace halvorn
