/*
 * Reads timed inputs from text and gives them to InputEvents when their time comes. Parse makes a
 * sorted list of steps; Play copies it into the one Running state, and Advance, called in each
 * frame, does what is due. Times count from Play, in unscaled time. ParseStep eats a line from
 * both ends: time and verb in front, numbers at the back, and what remains is the name.
 */
#include "engine/input/InputScript.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "engine/base/File.h"
#include "engine/base/Kind.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Resources.h"
#include "engine/scene/TextAsset.h"

namespace engine {
namespace {

// With \r, so that lines may also end in the Windows way.
constexpr std::string_view kSpace = " \t\r";

/// Cuts off the first word.
std::string_view TakeWord(std::string_view& line) {
  // A blank line finds npos, and cutting off more than the size is undefined.
  line.remove_prefix(std::min(line.find_first_not_of(kSpace), line.size()));
  const std::string_view word = line.substr(0, line.find_first_of(kSpace));
  line.remove_prefix(word.size());
  return word;
}

/// Cuts off the last word, which must be a number.
float TakeLastNumber(std::string_view& line) {
  // When nothing is found, npos + 1 is 0: a blank line becomes empty here, and a lone word is
  // taken whole below.
  line = line.substr(0, line.find_last_not_of(kSpace) + 1);
  const std::string_view word = line.substr(line.find_last_of(kSpace) + 1);
  float number = 0;
  const auto [end, error] = std::from_chars(word.begin(), word.end(), number);
  // The word must be read to its end, so "2x" fails and doesn't pass as 2.
  if (error != std::errc() || end != word.end() || word.empty())
    throw std::runtime_error(Text("expected a number, not \"", word, "\""));
  line.remove_suffix(word.size());
  return number;
}

KeyCode FindKey(std::string_view name) {
  for (const ControllerKind kind : {ControllerKind::Keyboard, ControllerKind::Mouse}) {
    const auto element = InputElement::Find(kind, name);
    if (element && !element->isAxis) return static_cast<KeyCode>(element->id);
  }
  for (const EnumName& key : EnumNames(typeid(KeyCode)))
    if (key.name == name) return static_cast<KeyCode>(key.value);
  return KeyCode::None;
}

}  // namespace

InputScript::Step InputScript::ParseStep(std::string_view line) {
  // named tells that an action or a key follows, numbers how many numbers end the line.
  struct Form {
    std::string_view word;
    Verb verb;
    bool named;
    int numbers;
  };
  static constexpr Form kForms[] = {
      {"press", Verb::Press, true, 0},  {"release", Verb::Release, true, 0},
      {"hold", Verb::Hold, true, 1},    {"axis", Verb::Axis, true, 1},
      {"mouse", Verb::Mouse, false, 2}, {"point", Verb::Point, false, 2},
      {"wheel", Verb::Wheel, false, 1},
  };
  Step step;
  std::string_view time = TakeWord(line);
  step.time = TakeLastNumber(time);
  const std::string_view word = TakeWord(line);
  const auto form = std::find_if(std::begin(kForms), std::end(kForms),
                                 [=](const Form& each) { return each.word == word; });
  if (form == std::end(kForms)) throw std::runtime_error(Text("can't \"", word, "\""));
  step.verb = form->verb;
  // y stands last and is cut off first: "mouse 120 -40" gives y -40, then x 120.
  if (form->numbers == 2) step.y = TakeLastNumber(line);
  if (form->numbers >= 1) step.x = TakeLastNumber(line);

  line.remove_prefix(std::min(line.find_first_not_of(kSpace), line.size()));
  line = line.substr(0, line.find_last_not_of(kSpace) + 1);
  if (!form->named) {
    if (!line.empty()) throw std::runtime_error(Text("\"", line, "\" is too much"));
  } else if (InputKit::FindAction(line)) {
    // Actions go before keys, so a name that both have means the action.
    step.action = line;
  } else {
    step.key = FindKey(line);
    if (step.key == KeyCode::None || step.verb == Verb::Axis)
      throw std::runtime_error(Text("there is no action ",
                                    step.verb == Verb::Axis ? "" : "and no key ", "named \"", line,
                                    "\""));
  }
  return step;
}

// Scripts among the assets are read with all others, so that a mistake is found early.
AT_START(Resources::Keep<TextAsset>("scripts", "input", [](Asset&, const std::string& text) {
  InputScript::Parse(text);
}));

InputScript InputScript::Parse(std::string_view text, std::string_view file) {
  InputScript script;
  // Blank and comment lines count too, so that errors name the line as an editor shows it.
  for (int number = 1; !text.empty(); ++number) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    line = line.substr(0, line.find('#'));
    if (line.find_first_not_of(kSpace) == line.npos) continue;
    try {
      const Step step = ParseStep(line);
      script.steps_.push_back(step);
      if (step.verb != Verb::Hold) continue;
      // "0.5 hold W 2" becomes a Hold at 0.5 and a Release at 2.5.
      Step end = step;
      end.time += step.x;
      end.verb = Verb::Release;
      script.steps_.push_back(end);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(Text(file, ":", number, ": ", error.what()));
    }
  }
  // The end of a hold may lie behind steps of later lines, hence the sort. It is stable, so that
  // steps of the same time keep the order of their lines.
  std::stable_sort(script.steps_.begin(), script.steps_.end(),
                   [](const Step& a, const Step& b) { return a.time < b.time; });
  return script;
}

InputScript InputScript::Load(const std::string& path) {
  const auto text = File::Read(path);
  if (!text) throw std::runtime_error(Text("There is no file ", path));
  return Parse(*text, path);
}

struct InputScript::Running {
  std::vector<Step> left;  // the last comes first
  float start = 0;
};

InputScript::Running& InputScript::Current() {
  static Static<Running> running;
  return running;
}

void InputScript::Play() const {
  // Turned round, so that Advance can take from the end. It is a copy, so the script may be gone
  // while it plays; what was left of an earlier one is dropped.
  Current() = {{steps_.rbegin(), steps_.rend()}, Time::unscaledTime};
}

bool InputScript::IsPlaying() { return !Current().left.empty(); }

void InputScript::Advance() {
  constexpr float kRounding = 1e-4f;  // a step at 0.5 s is due in the frame that should be there
  Running& running = Current();
  // A long frame does all the steps that fell into it, in their order.
  while (!running.left.empty() &&
         Time::unscaledTime - running.start >= running.left.back().time - kRounding) {
    running.left.back().Do();
    // Only now, so that IsPlaying is still true while the last step is done.
    running.left.pop_back();
  }
}

void InputScript::Step::Do() const {
  switch (verb) {
    case Verb::Press:
    // A Hold only presses; Parse has added its release as a step of its own.
    case Verb::Hold:
      action.empty() ? InputEvents::Press(key) : InputEvents::SetAction(action, 1);
      break;
    case Verb::Release:
      action.empty() ? InputEvents::Release(key) : InputEvents::SetAction(action, 0);
      break;
    case Verb::Axis:
      InputEvents::SetAction(action, x);
      break;
    case Verb::Mouse:
      InputEvents::MoveMouse({x, y});
      break;
    case Verb::Point:
      InputEvents::PointMouse({x, y});
      break;
    case Verb::Wheel:
      InputEvents::TurnWheel(x);
      break;
  }
}

}  // namespace engine
