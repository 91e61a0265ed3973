#pragma once

#include <string>
#include <vector>

#include "engine/base/Listeners.h"
#include "engine/scene/Object.h"

namespace engine {

/// An event whose receivers are chosen in scenes and prefabs, as a list of (object, operation) or
/// (object, operation, constant):
///
///   "onPulled": [["#bell", "Ring"], ["#gate", "SetHeight", 4]]
///
/// The operation is one of the object's components, or of the object itself ("SetActive").
class WiredEvent {
 public:
  WiredEvent() = default;
  /// Copies what data has wired; listeners added at run time stay with the original.
  WiredEvent(const WiredEvent& other) : calls(other.calls) {}
  WiredEvent& operator=(const WiredEvent& other);

  void AddListener(Delegate<void()> listener) { listeners_.Add(listener); }
  void RemoveListener(const Delegate<void()>& listener) { listeners_.Remove(listener); }
  void RemoveAllListeners() { listeners_.Clear(); }

  /// Those of the data first. A failing call is logged, and the others go on.
  void Invoke();

  struct Call {
    Ref<Object> target;  ///< a component, or a game object for its own operations
    std::string operation;
    bool hasConstant = false;  ///< one of the following, as the operation wants it
    double number = 0;
    std::string text;
    Ref<Object> object;
  };
  std::vector<Call> calls;

 private:
  Listeners<> listeners_;
};

}  // namespace engine
