/*
 * Runs the reactions that data attaches to a channel. TriggerResponses walks the channel's list
 * and calls Trigger on each; Trigger asks the conditions, then either calls the subclass's Respond
 * at once or hands the response to the dispatcher with its delay. An exception ends only the
 * response that threw it, so the rest of the list still runs.
 */
#include "halvorn/core/events/EventResponse.h"

#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/events/EventDispatcher.h"

namespace halvorn {

RECORD(GameEvent, responses)
DESCRIBE(EventCondition, FIELDS(invert))
DESCRIBE(DelayedEventResponse, FIELDS(conditions, delay))
DESCRIBE(LogMessageResponse, FIELDS(message))
DESCRIBE(EngineEventResponse, FIELDS(onRespond))

void DelayedEventResponse::Trigger(bool allowDelay) {
  if (!EventUtility::AllConditionsMet(conditions)) return;
  // With `allowDelay` false, even a delay of 0.5 responds at once, so whoever has already waited
  // doesn't queue it again.
  if (!allowDelay || delay == 0) return Respond();
  if (auto dispatcher = EventDispatcher::Instance()) dispatcher->QueueResponse(*this, delay);
}

void LogMessageResponse::Respond() { Log::Info(message); }
void EngineEventResponse::Respond() { onRespond.Invoke(); }

bool EventUtility::AllConditionsMet(const std::vector<Ref<EventCondition>>& conditions) {
  for (const Ref<EventCondition>& condition : conditions) {
    // An empty place counts as met, so a list of nothing else lets the response run, as an empty
    // list does.
    if (!condition)
      Log::Warning("An event response has an empty place among its conditions");
    else if (!condition->Check())
      return false;
  }
  return true;
}

void EventUtility::TriggerResponses(const std::vector<Ref<DelayedEventResponse>>& responses) {
  for (std::size_t i = 0; i < responses.size(); ++i) {
    const Ref<DelayedEventResponse> response = responses[i];  // it may change the list
    // Asked before the test for empty places: a lost reference is passed over silently, an empty
    // one is logged.
    if (response.IsLost()) continue;
    if (!response) {
      Log::Warning("A channel has an empty place among its responses");
      continue;
    }
    try {
      response->Trigger();
    } catch (...) {
      Log::Exception("A response failed", response.Get());
    }
  }
}

int EventUtility::CopyFieldsByName(const Object& source, Object& target) {
  int count = 0;
  for (const Field& field : target.Type().fields) {
    const Field* from = source.Type().FindField(field.name);
    // The source's kind must pass for the target's, not the other way round. Fields that don't fit
    // keep their value and aren't counted.
    if (!from || !from->kind->Is(*field.kind) || !field.kind->copy) continue;
    field.kind->copy(field.address(&target), from->address(const_cast<Object*>(&source)));
    ++count;
  }
  if (auto* component = dynamic_cast<Component*>(&target)) component->OnFieldsChanged();
  return count;
}

}  // namespace halvorn
