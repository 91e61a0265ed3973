#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/Engine.h"

namespace halvorn {

/// Short texts for the log, the console and the screens with statistics.
struct TextFormat {
  // For Colorize: "#FF8800".
  static constexpr std::string_view trueColour = "#7CFF6B";
  static constexpr std::string_view falseColour = "#FF5A4D";
  static constexpr std::string_view logColourA = "#9BE8FF";
  static constexpr std::string_view logColourB = "#FFC24D";

  /// Marks a text so that labels show it in a colour.
  static std::string Colorize(std::string_view text, std::string_view colour);
  static std::string ColorizeFixed(std::string_view colour, std::string_view text) {
    return Colorize(text, colour);
  }
  static std::string ColourizeLogA(std::string_view text) { return Colorize(text, logColourA); }
  static std::string ColourizeLogB(std::string_view text) { return Colorize(text, logColourB); }
  static std::string Colourize1(std::string_view text) { return Colorize(text, logColourA); }
  static std::string Colourize2(std::string_view text) { return Colorize(text, "#F4D58D"); }
  static std::string Colourize3(std::string_view text) { return Colorize(text, "#C7A6FF"); }
  static std::string Colourize4(std::string_view text) { return Colorize(text, "#FF9BC8"); }
  static std::string Colourize5(std::string_view text) { return Colorize(text, "#8FD3B6"); }
  static std::string Colourize6(std::string_view text) { return Colorize(text, "#FFF3D0"); }
  static std::string Colourize7(std::string_view text) { return Colorize(text, "#A9B4C2"); }
  static std::string Colourize8(std::string_view text) { return Colorize(text, falseColour); }
  static std::string Colourize9(std::string_view text) { return Colorize(text, logColourB); }

  /// "Invincible: on", the last word in a colour.
  static std::string FormatBool(std::string_view text, bool value);
  static std::string_view BoolLabel(bool value) { return value ? "yes" : "no"; }
  static std::string FormatNonZero(int n);                 ///< bold, unless it is 0
  static std::string FormatMinutesSeconds(float seconds);  ///< "1:05"
  /// "5 s"; 0 is told once it is over, and no sooner.
  static std::string FormatSecondsLeft(float seconds);
  static int PercentDone(float part);       ///< 1 as soon as it begins, 100 once it is whole
  static int ShownHealth(float hitPoints);  ///< players read 140 for 14

  static bool IsBlank(std::string_view text);  ///< empty, or nothing but white space

  /// In any case of the letters A to Z.
  static bool ContainsIgnoreCase(const std::vector<std::string>& list, std::string_view text);

  /// Without the mark that copies of prefabs have in their names.
  static std::string StripMarker(std::string text);
  /// The names of a list of references, without that mark.
  template <class Items>
  static std::vector<std::string> CollectNames(const Items& items) {
    std::vector<std::string> names;
    for (const auto& item : items) names.push_back(StripMarker(item->Name()));
    return names;
  }
};

}  // namespace halvorn
