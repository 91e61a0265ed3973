/*
 * Keeps a channel's listeners sorted by priority and calls them in turn, even while they raise,
 * add or remove. A raise visits the places below `joined_`; what is added meanwhile waits behind
 * them, and removed entries only lose their callback. When the outermost raise ends, Tidy drops
 * the dead, sorts the newcomers in and moves `joined_` to the end. EndRaise must follow exactly
 * where BeginRaise gave true, or `depth_` no longer tells whether a raise is under way.
 */
#include "halvorn/core/events/GameEvent.h"

#include <algorithm>
#include <cctype>
#include <climits>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/events/EventDispatcher.h"
#include "halvorn/core/events/EventResponse.h"

namespace halvorn {

RECORD(GameEvent, responses)

constexpr int kDeepestRaise = 50;

EventListener::EventListener(const AnyDelegate& callback, bool deferred, ListenerOptions options)
    : callback(callback), priority(options.first ? INT_MIN : options.priority), deferred(deferred) {
  // Without `object_` only the receiver's life counts. That is so for `alwaysActive` and for
  // receivers that aren't behaviours.
  const auto component = callback.ReceiverAs<Behaviour>();
  if (component && !options.alwaysActive) object_ = component->gameObject;
}

void GameEvent::Defer(const EventListener& listener) {
  if (auto dispatcher = EventDispatcher::Instance()) dispatcher->QueueDeferred(*this, listener);
}

GameEvent& GameEvent::operator=(const GameEvent& other) {
  responses = other.responses;
  // Assigning also drops the listeners this channel had itself.
  RemoveAllListeners();
  return *this;
}

void GameEvent::Add(const AnyDelegate& callback, bool deferred, ListenerOptions options) {
  if (!callback || Has(callback, deferred)) return;
  const EventListener listener(callback, deferred, options);
  if (depth_ > 0) {
    // This may move the whole vector, so a raise goes by index and must not use its reference to a
    // listener after calling it.
    listeners_.push_back(listener);
    return;
  }
  // Goes behind those of equal priority: with 0, 0, 5 a new 0 lands at index 2. The search needs
  // the list sorted, which it is outside a raise.
  const auto place = std::upper_bound(
      listeners_.begin(), listeners_.end(), listener,
      [](const EventListener& a, const EventListener& b) { return a.priority < b.priority; });
  listeners_.insert(place, listener);
  ++joined_;
}

void GameEvent::Remove(const AnyDelegate& callback) {
  // Compares the callback and not `deferred`, so one that was added both ways takes two calls to
  // remove.
  const auto found = std::find_if(listeners_.begin(), listeners_.end(),
                                  [&](const EventListener& it) { return it.callback == callback; });
  if (!callback || found == listeners_.end()) return;
  if (depth_ > 0) {
    found->callback = {};
    untidy_ = true;
    return;
  }
  listeners_.erase(found);
  --joined_;
}

bool GameEvent::Has(const AnyDelegate& callback, bool deferred) const {
  return callback &&
         std::any_of(listeners_.begin(), listeners_.end(), [&](const EventListener& it) {
           return it.callback == callback && it.deferred == deferred;
         });
}

void GameEvent::RemoveAllListeners() {
  for (EventListener& listener : listeners_) listener.callback = {};
  untidy_ = true;
  if (depth_ == 0) Tidy();
}

int GameEvent::ListenerCount() const {
  // Those added during a raise don't count until it has ended; inactive ones do.
  return static_cast<int>(std::count_if(listeners_.begin(), listeners_.begin() + joined_,
                                        [](const EventListener& it) { return bool(it.callback); }));
}

void GameEvent::Raise() {
  // Several raises from other threads before the next frame come out as one, since an action that
  // is waiting already isn't queued again.
  if (!IsMainThread()) return EventDispatcher::QueueAction(Bind<&GameEvent::Raise>(this));
  if (!BeginRaise()) return;
  ForEachListener(true, [this](const EventListener& listener) { Invoke(listener); });
  EndRaise();
}

bool GameEvent::BeginRaise() {
  if (TypeRegistry::IsShuttingDown()) return false;
  // Comes before the test for an empty channel, so that a raise nobody hears is logged too.
  if (logRaises) LogRaise();
  if (listeners_.empty() && responses.empty()) return false;
  // A depth of 50 still passes, so 51 raises can lie inside each other and the 52nd is refused.
  if (depth_ > kDeepestRaise) return RefuseRaise();
  ++depth_;
  return true;
}

bool GameEvent::RefuseRaise() {
  Log::Error(
      Text("The channel \"", DisplayName(), "\" is raised again and again by its listeners"));
  return false;
}

void GameEvent::EndRaise() {
  if (--depth_ == 0 && (untidy_ || joined_ < listeners_.size())) Tidy();
}

/// Drops those that are gone and lets the new ones join.
void GameEvent::Tidy() {
  std::erase_if(listeners_, [](const EventListener& it) { return !it.callback.IsAlive(); });
  // Stable, so equal priorities keep the order they were added in: a at 0, b at 5 and a newcomer c
  // at 0 become a, c, b.
  std::stable_sort(
      listeners_.begin(), listeners_.end(),
      [](const EventListener& a, const EventListener& b) { return a.priority < b.priority; });
  joined_ = listeners_.size();
  untidy_ = false;
}

// Priorities -2, -1, 0, 3 give 2. If all are negative it gives `joined_`, and the responses run
// after the last listener.
std::size_t GameEvent::PlaceOfResponses() const {
  std::size_t place = 0;
  while (place < joined_ && listeners_[place].priority < 0) ++place;
  return place;
}

void GameEvent::Respond() const { EventUtility::TriggerResponses(responses); }

bool GameEvent::IsMainThread() { return EventDispatcher::IsMainThread(); }
void GameEvent::RunOnMainThread(std::unique_ptr<Errand> errand) {
  EventDispatcher::QueueErrand(std::move(errand));
}

void GameEvent::LogRaise() {
  Log::Info(Text("Raising \"", DisplayName(), "\" for ", ListenerCount(), " listeners"));
  for (const EventListener& listener : listeners_) {
    const Ref<Object> receiver = listener.callback.ReceiverAs<Object>();
    Log::Info(Text("  ", listener.callback.Name(), receiver ? " of " : "",
                   receiver ? receiver->Name() : ""));
  }
}

const std::string& GameEvent::DisplayName() {
  if (displayName_.empty())
    displayName_ = joined_ ? NicifyName(listeners_[0].callback.Name()) : "unnamed";
  return displayName_;
}

std::string GameEvent::NicifyName(std::string_view name) {
  // Cuts everything up to and including the first "On". A space goes only between a small and a
  // capital letter, so "OnHUDReady" becomes "HUDReady".
  if (const auto on = name.find("On"); on != name.npos) name.remove_prefix(on + 2);
  std::string words;
  for (const char letter : name) {
    if (!words.empty() && std::isupper(letter) && std::islower(words.back())) words += ' ';
    words += letter;
  }
  return words;
}

}  // namespace halvorn
