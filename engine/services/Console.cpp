/*
 * Edits one line of input and draws it beneath the recent log, leaving the meaning of commands to
 * RunCommand. Update handles the keys in a fixed order: toggling, leaving, editing, history,
 * scrolling, completion and finally running the line. Commands, results and failures all go to the
 * log, which OnGUI reads anew each time, so the console stores no output itself. Instance gives
 * the console that was enabled last.
 */
#include "engine/services/Console.h"

#include <algorithm>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/input/InputEvents.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Messenger.h"
#include "engine/services/CommandLine.h"
#include "engine/ui/Gui.h"

namespace engine {

DESCRIBE(Console, FIELDS(toggleKey), CALLS(Help))

static Static<Ref<Console>> enabledConsole;

Ref<Console> Console::Instance() { return *enabledConsole; }

void Console::OnEnable() { enabledConsole = this; }

void Console::SetOpen(bool open) {
  // Setting the present state again raises nothing. The state changes before the listeners run, so
  // IsOpen already gives them the new answer.
  if (isOpen_ == open) return;
  isOpen_ = open;
  (open ? Opened : Closed)();
}

/// For who types no more than "help", as one does at first.
constexpr std::string_view kFirstHelp =
    "\"Help door\" lists what has \"door\" in its name, and Tab completes what you type";

void Console::Run(const std::string& line) {
  Log::Info(Text("> ", line));
  const auto* console = std::exchange(Messenger::running, nullptr);  // whoever types knows who asks
  try {
    // Trailing spaces are cut off before comparing. For a line of nothing but spaces, npos + 1
    // wraps to 0 and leaves an empty text.
    const bool isLost = ToLower(line.substr(0, line.find_last_not_of(' ') + 1)) == "help";
    const std::string printed = isLost ? std::string(kFirstHelp) : RunCommand(line);
    if (!printed.empty()) Log::Info(printed);
  } catch (...) {
    Log::Error(Log::CurrentException());
  }
  // A failing command gets here as well, since whatever it throws is caught above.
  Messenger::running = console;
}

std::string Console::Help(const std::string& letters) {
  std::string text;
  for (const std::string& command : FindCommands(letters)) text += command + "\n";
  return text.empty() ? "There is no such command; Tab also completes classes and their values"
                      : text;
}

/// As far as all that may be meant agree; then the log shows them.
void Console::Complete() {
  const std::vector<std::string> all = CompleteCommand(line_);
  if (line_.find(' ') != line_.npos || all.empty()) return;
  // Begins with the whole first name and shortens it at each difference. `SetFloor` and `SetFlag`
  // leave `SetFl`, 5 letters.
  std::size_t shared = all.front().size();
  for (const std::string& name : all) {
    const auto [end, other] =
        std::mismatch(name.begin(), name.end(), all.front().begin(), all.front().end(),
                      [](char a, char b) { return IsSameIgnoringCase(a, b); });
    shared = std::min<std::size_t>(shared, end - name.begin());
  }
  // While Tab still lengthens the line, no list is shown; it appears once nothing more can be
  // added. The line is replaced either way and so takes on the case of the first name.
  const bool isNews = shared > line_.size();
  line_ = all.front().substr(0, shared);
  if (all.size() == 1) return void(line_ += line_.ends_with('.') ? "" : " ");
  if (isNews) return;
  constexpr std::size_t kMost = 60;
  std::string text;
  for (std::size_t i = 0; i < std::min(all.size(), kMost); ++i) text += all[i] + "  ";
  Log::Info(all.size() > kMost ? Text(text, "and ", all.size() - kMost, " more") : text);
}

void Console::Update() {
  // A frame after the press, which would open whatever else listens to it.
  const bool isLeft = std::exchange(isLeaving_, Input::GetKeyDown(KeyCode::Escape));
  if (Input::GetKeyDown(toggleKey)) return SetOpen(!isOpen_);
  if (!isOpen_) return;
  if (isLeft) return SetOpen(false);

  InputEvents::isKeyboardAlone = true;
  Input::Edit(line_);
  const int steps = Input::GetKeyDown(KeyCode::UpArrow) - Input::GetKeyDown(KeyCode::DownArrow);
  if (steps) {
    // 0 stands for an empty line and 1 for the newest: with 3 lines kept, 1 shows index 2 and 3
    // shows index 0. The signed type is needed because a step down from 0 wraps around in size_t;
    // as -1 it is clamped to 0.
    recalled_ = std::clamp<std::ptrdiff_t>(recalled_ + steps, 0, history_.size());
    line_ = recalled_ ? history_[history_.size() - recalled_] : "";
  }
  constexpr int kPage = 10;
  scrolled_ = std::max(0, scrolled_ + kPage * (Input::GetKeyDown(KeyCode::PageUp) -
                                               Input::GetKeyDown(KeyCode::PageDown)));
  if (Input::GetKeyDown(KeyCode::Tab)) return Complete();
  const bool isEntered =
      Input::GetKeyDown(KeyCode::Return) || Input::GetKeyDown(KeyCode::KeypadEnter);
  if (!isEntered || line_.empty()) return;
  scrolled_ = 0;
  history_.push_back(std::exchange(line_, ""));
  recalled_ = 0;
  Run(history_.back());
}

void Console::OnGUI() {
  if (!isOpen_) return;
  static constexpr Color kColors[] = {{0.9f, 0.9f, 0.9f}, {1, 0.8f, 0.4f}, {1, 0.45f, 0.4f}};
  constexpr float kMargin = 12, kLineHeight = 20;
  const float width = Screen::width(), height = Screen::height() * 0.5f;
  const bool isCurtained = std::exchange(GUI::isCurtained, false);  // one reads how a load goes
  GUI::color = {0, 0, 0, 0.85f};
  GUI::Box({0, 0, width, height});
  GUI::color = Color::White;

  float y = height - kMargin - kLineHeight;
  GUI::Label({kMargin, y, width - 2 * kMargin, kLineHeight}, Text("> ", line_, "_"),
             {.wordWrap = true, .showsEnd = true});
  const std::vector<LogLine> log = Log::Recent();
  // Counts the rows still to be skipped, from the newest upwards. Skipped rows take up no height.
  int below = scrolled_;
  for (auto entry = log.rbegin(); entry != log.rend() && y > kMargin; ++entry) {
    std::string_view rest = entry->text;
    while (rest.ends_with('\n')) rest.remove_suffix(1);
    for (bool more = true; more && y > kMargin;) {  // from the last of its lines to the first
      const std::size_t end = rest.rfind('\n');
      more = end != rest.npos;
      const std::string_view row = more ? rest.substr(end + 1) : rest;
      if (more) rest = rest.substr(0, end);
      if (below-- > 0) continue;
      y -= kLineHeight;
      GUI::Label({kMargin, y, width, kLineHeight}, row,
                 {.textColor = kColors[static_cast<int>(entry->level)]});
    }
  }
  // Not below zero means that the log ran out before any row was drawn. With 5 rows and scrolled_
  // at 10, `below` ends at 5, and 10 - 5 - 1 = 4 leaves just the oldest row showing next time.
  if (below >= 0) scrolled_ = std::max(scrolled_ - below - 1, 0);  // the first line stays in sight
  GUI::isCurtained = isCurtained;
}

}  // namespace engine
