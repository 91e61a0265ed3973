#include "engine/services/Console.h"

#include <algorithm>

#include "engine/base/Static.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/services/CommandLine.h"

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

}  // namespace engine
