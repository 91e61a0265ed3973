#include "engine/services/Console.h"

#include <algorithm>

#include "engine/base/Static.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/services/CommandLine.h"
#include "engine/ui/Gui.h"

namespace engine {

DESCRIBE(Console, FIELDS(toggleKey))

static Static<Ref<Console>> instance;

Ref<Console> Console::Instance() { return *instance; }

void Console::OnEnable() { instance = this; }

void Console::SetOpen(bool open) {
  if (isOpen_ == open) return;
  isOpen_ = open;
  (open ? Opened : Closed)();
}

void Console::Run(const std::string& line) {
  Log::Info(Text("> ", line));
  try {
    const std::string printed = RunCommand(line);
    if (!printed.empty()) Log::Info(printed);
  } catch (...) {
    Log::Error(Log::CurrentException());
  }
}

void Console::Update() {
  if (Input::GetKeyDown(toggleKey)) return SetOpen(!isOpen_);
  if (!isOpen_) return;

  Input::Edit(line_);
  const int steps = Input::GetKeyDown(KeyCode::UpArrow) - Input::GetKeyDown(KeyCode::DownArrow);
  if (steps) {
    recalled_ = std::clamp<std::ptrdiff_t>(recalled_ + steps, 0, history_.size());
    line_ = recalled_ ? history_[history_.size() - recalled_] : "";
  }
  if (!Input::GetKeyDown(KeyCode::Return) || line_.empty()) return;
  history_.push_back(std::exchange(line_, ""));
  recalled_ = 0;
  Run(history_.back());
}

void Console::OnGUI() {
  if (!isOpen_) return;
  static constexpr Color kColors[] = {{0.9f, 0.9f, 0.9f}, {1, 0.8f, 0.4f}, {1, 0.45f, 0.4f}};
  constexpr float kMargin = 12, kLineHeight = 20;
  const float width = Screen::width(), height = Screen::height() * 0.5f;
  GUI::color = {0, 0, 0, 0.85f};
  GUI::Box({0, 0, width, height});
  GUI::color = Color::White;

  float y = height - kMargin - kLineHeight;
  GUI::Label({kMargin, y, width, kLineHeight}, Text("> ", line_, "_"));
  const std::vector<LogLine> lines = Log::Recent();
  for (auto line = lines.rbegin(); line != lines.rend() && y > kMargin; ++line) {
    y -= kLineHeight;
    GUI::Label({kMargin, y, width, kLineHeight}, line->text,
               {.textColor = kColors[static_cast<int>(line->level)]});
  }
}

}  // namespace engine
