/*
 * Keeps the order in which result lines are revealed, and reads the button that cuts this short or
 * ends it. Next moves on by one line, Advance runs once a frame.
 */
#include "halvorn/menus/results/ResultLines.h"

#include <utility>

#include "engine/base/Time.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/TimedEntryPage.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

void ResultLines::BeginLines(const std::vector<Ref<TimedPopupPanel>>& lines) {
  lines_ = lines;
  isWhole_ = false;
  index_ = -1;
  readyTime_ = Time::time + TimedEntryPage::kInputDelay;
  for (TimedPopupPanel& line : Alive(lines_)) {
    line.owner = this;
    line.Dim();
  }
}

void ResultLines::Next() {
  if (++index_ < static_cast<int>(lines_.size()))
    lines_[index_]->BeginReveal();
  else
    isWhole_ = true;
}

bool ResultLines::Advance(bool canBeSkipped) {
  if (Time::time < readyTime_) return false;
  if (index_ < 0) Next();
  if (!RunFlowController::CanTakeInput()) return false;
  if (!InputManager::GetButtonDown(InputActionId::GoOn)) return false;
  // The first press finds isWhole_ false, sets it and shows every line; the second finds it true
  // and goes on.
  if (std::exchange(isWhole_, true) || canBeSkipped) return true;
  for (TimedPopupPanel& line : Alive(lines_)) line.Show();
  return false;
}

}  // namespace halvorn
