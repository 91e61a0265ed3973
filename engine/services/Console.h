#pragma once

#include <string>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/input/KeyCode.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// The developer's console: shows the log and runs commands (CommandLine.h). While it is open, the
/// game should take no input of its own. Tab completes what is typed, the arrows bring back earlier
/// lines, Page Up and Page Down leaf through the log, and Escape closes it.
class Console : public Behaviour {
 public:
  KeyCode toggleKey = KeyCode::F1;

  /// Lists what can be typed with these letters in it: `Help weapon`, `Help ""` for all.
  static std::string Help(const std::string& letters);

  Listeners<> Opened;
  Listeners<> Closed;

  static Ref<Console> Instance();  ///< may be none
  bool IsOpen() const { return isOpen_; }
  void SetOpen(bool open);

  /// As if it were typed; result or failure go to the log.
  void Run(const std::string& line);

 protected:
  void OnEnable() override;
  void Update() override;
  void OnGUI() override;

 private:
  void Complete();

  bool isOpen_ = false;
  bool isLeaving_ = false;            ///< Escape went down in this frame
  std::string line_;                  ///< being typed
  std::vector<std::string> history_;  ///< the newest last
  std::size_t recalled_ = 0;          ///< how far back the shown line lies
  int scrolled_ = 0;                  ///< lines of the log below the picture

  TYPE(Console, Behaviour)
};

}  // namespace engine
