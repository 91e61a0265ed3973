#pragma once

#include <string>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/input/ControllerMap.h"

namespace engine {

/// Waits until the player presses or moves something and binds it to an action. Each mapper hears
/// the controllers of its map's kind only; several may listen at once.
class InputMapper : public Tracked {
 public:
  struct Context {
    int actionId = -1;
    Ref<ControllerMap> map;
    AxisRange side = AxisRange::Full;  ///< of an axis action; Full waits for a whole axis
    Ref<ElementMap> replaced;          ///< may be none
  };
  struct Candidate {
    Ref<Controller> controller;
    InputElement element;
    std::string elementName;
  };
  struct Conflict {
    enum Response { Cancel, Replace, Add };
    std::vector<Ref<ElementMap>> others;  ///< what the element does already in that map
    Response response = Replace;          ///< written by the listener
  };

  float timeOut = 0;  ///< real seconds; 0 waits for ever
  bool ignoreMouseX = false, ignoreMouseY = false;
  bool allowButtonsOnFullAxis = true;  ///< such a button then moves the positive side
  Delegate<bool(const Candidate&)> isElementAllowed;  ///< none allows all

  Listeners<Ref<ElementMap>> Mapped;
  Listeners<> Stopped;
  Listeners<> TimedOut;
  Listeners<Conflict&> ConflictFound;
  Listeners<const std::string&> Failed;

  void Start(const Context& context);
  void Stop();
  bool IsListening() const;

  /// Part of the frame.
  static void UpdateAll();

 private:
  void Update();
  std::vector<Candidate> Candidates() const;
  void Bind(const Candidate& candidate);

  Context context_;
  float startTime_ = 0;
};

}  // namespace engine
