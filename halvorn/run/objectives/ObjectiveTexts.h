#pragma once

namespace halvorn {

struct ContentRoller;
struct RunModifier;

struct ObjectiveTexts {
  /// Gives an objective its title and description, in the player's language.
  static void Write(RunModifier& objective, const ContentRoller& choice);
};

}  // namespace halvorn
