#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/WiredEvent.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Something that must hold for a response to run.
class EventCondition : public Behaviour {
 public:
  bool invert = false;

  bool Check() { return Test() != invert; }

 protected:
  virtual bool Test() = 0;

  TYPE(EventCondition, Behaviour)
};

/// What a channel does by itself when it is raised. It lies in the scene, like what it acts on:
///
///   "EntryDetailPanel": { "purchased": { "responses": ["#ring"] } }
///
///   { "id": "ring", "components": {
///     "EngineEventResponse": { "delay": 0.5, "onRespond": [["#bell", "Ring"]] } } }
class DelayedEventResponse : public Behaviour {
 public:
  std::vector<Ref<EventCondition>> conditions;  ///< all must hold
  float delay = 0;  ///< seconds of game time; the conditions are asked again when they are over

  void Trigger(bool allowDelay = true);

 protected:
  virtual void Respond() = 0;

  TYPE(DelayedEventResponse, Behaviour)
};

class LogMessageResponse : public DelayedEventResponse {
 public:
  std::string message;

 protected:
  void Respond() override;

  TYPE(LogMessageResponse, DelayedEventResponse)
};

class EngineEventResponse : public DelayedEventResponse {
 public:
  WiredEvent onRespond;

 protected:
  void Respond() override;

  TYPE(EngineEventResponse, DelayedEventResponse)
};

/// Empty places in the lists are reported and passed over.
struct EventUtility {
  static bool AllConditionsMet(const std::vector<Ref<EventCondition>>& conditions);
  static void TriggerResponses(const std::vector<Ref<DelayedEventResponse>>& responses);
  /// Gives an object the values that another one, perhaps of another class, has under the same
  /// names. How many there were.
  static int CopyFieldsByName(const Object& source, Object& target);
};

}  // namespace halvorn
