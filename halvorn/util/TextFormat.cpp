/*
 * Turns numbers, flags and names into short texts, mostly by wrapping them in markup or by
 * rounding. The rounding differs on purpose from one function to the next: what is left rounds up,
 * so that it doesn't read 0 too early, and time in minutes rounds down.
 */
#include "halvorn/util/TextFormat.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Mathf.h"
#include "engine/base/Text.h"

namespace halvorn {

std::string TextFormat::Colorize(std::string_view text, std::string_view colour) {
  return Text("<color=", colour, ">", text, "</color>");
}

std::string TextFormat::FormatBool(std::string_view text, bool value) {
  return Text(text, ": ", value ? Colorize("on", trueColour) : Colorize("off", falseColour));
}

std::string TextFormat::FormatNonZero(int n) { return n == 0 ? "0" : Text("<b>", n, "</b>"); }

int TextFormat::ShownHealth(float hitPoints) {
  constexpr float kRounding = 1e-3f;  // else 6 less five blows of 0.6 would read 31
  // Rounding up keeps a small rest visible: 0.05 becomes 0.499 and reads 1, while 14 becomes
  // 139.999 and reads 140.
  return Mathf::CeilToInt(hitPoints * 10 - kRounding);
}

std::string TextFormat::FormatMinutesSeconds(float seconds) {
  const int minutes = Mathf::FloorToInt(seconds / 60);
  const int rest = Mathf::FloorToInt(std::fmod(seconds, 60.0f));
  return Text(minutes, ":", rest < 10 ? "0" : "", rest);
}

std::string TextFormat::FormatSecondsLeft(float seconds) {
  return Text(std::max(Mathf::CeilToInt(seconds), 0), " s");
}

int TextFormat::PercentDone(float part) {
  // The clamp holds back a part that rounds up too far: 0.995 gives 100 and is shown as 99.
  return part < 1 ? std::clamp(Mathf::CeilToInt(part * 100), 0, 99) : 100;
}

bool TextFormat::IsBlank(std::string_view text) {
  return text.find_first_not_of(" \t\n\r\v\f") == text.npos;
}

bool TextFormat::ContainsIgnoreCase(const std::vector<std::string>& list, std::string_view text) {
  return std::any_of(list.begin(), list.end(),
                     [&](const std::string& element) { return IsSameIgnoringCase(element, text); });
}

std::string TextFormat::StripMarker(std::string text) {
  constexpr std::string_view kMarker = "(Clone)";
  // The search goes on where the text was cut, so marks in a row all go.
  for (auto at = text.find(kMarker); at != text.npos; at = text.find(kMarker, at))
    text.erase(at, kMarker.size());
  return text;
}

}  // namespace halvorn
