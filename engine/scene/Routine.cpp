/*
 * Runs coroutines in stretches: Start enters one in a shared list and resumes it up to its first
 * wait, and GoOn resumes it again whenever that wait is over. Nested routines form a chain whose
 * waits are all noted in the top promise, so the list needs one entry per started routine.
 * RunAfterUpdate checks frames, times and conditions, while RunWaitingFor serves fixed steps and
 * frame ends. Ended entries only lose their frame; Sweep removes them once no stretch is on the
 * stack, so indices hold until then.
 */
#include "engine/scene/Routine.h"

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/AsyncOperation.h"
#include "engine/scene/Life.h"
#include "engine/scene/Messenger.h"

namespace engine {
namespace {

using Promise = Routine::promise_type;

// The waits stand in the list itself, so that a frame passes over thousands without touching them.
struct Running {
  double due;
  Routine::Frame frame;  // null once it has ended
  Handle host;
  int since;  // the frame in which the wait began
  Promise::Wait wait;
  bool inStretch;  // on the stack right now
  bool stopped;
};

std::vector<Running> running;
std::size_t waitingForStep, waitingForEnd;  // so that passes without business are free
bool holes = false;
int depth = 0;

}  // namespace

// ---- What happens inside a routine -------------------------------------------------------------

std::suspend_always Promise::For(Wait kind, float seconds) {
  top->wait = kind;
  // At game time 10, Seconds(2) is due at 12. Waits of other kinds get a value too, but nobody
  // compares it.
  top->due = (kind == kRealTime ? Time::unscaledTime : Time::time) + static_cast<double>(seconds);
  return {};
}

std::suspend_always Promise::await_transform(std::shared_ptr<AsyncOperation> operation) {
  // Keeps the operation alive, as the top promise gets only a bare pointer to it.
  operation_ = std::move(operation);
  top->wait = kCondition;
  top->context = operation_.get();
  top->condition = [](void* context) { return static_cast<AsyncOperation*>(context)->isDone; };
  return {};
}

std::coroutine_handle<> Promise::Final::await_suspend(Frame frame) noexcept {
  Promise& promise = frame.promise();
  // With nobody to go back to, control returns to GoOn, which finds the frame done and destroys
  // it.
  if (!promise.outer) return std::noop_coroutine();
  promise.top->innermost = promise.outer;
  return promise.outer;
}

Routine::Frame Promise::Inner::await_suspend(Frame frame) {
  Promise& inner = routine.frame_.promise();
  inner.outer = frame;
  inner.top = outer.top;
  // Starts the inner routine at once, in the same stretch; no frame passes in between.
  return inner.top->innermost = routine.frame_;
}

void Promise::Inner::await_resume() {
  // Passes the failure on to the awaiting routine, which may catch it; otherwise it climbs until
  // GoOn logs it.
  if (auto failure = routine.frame_.promise().failure) std::rethrow_exception(failure);
}

// ---- What the engine does with them ------------------------------------------------------------

RoutineHandle Routines::Start(Behaviour& host, Routine routine) {
  if (!host.gameObject->activeInHierarchy()) {
    Log::Error("A routine was started on an inactive object", &host);
    return {};
  }
  host.hosts_ = true;
  // From here on the list owns the frame, and Finish destroys it.
  const Routine::Frame frame = std::exchange(routine.frame_, {});
  const RoutineHandle handle = &frame.promise();
  running.push_back({0, frame, host.Id(), Time::frameCount, Promise::kFrame, false, false});
  GoOn(running.size() - 1);
  // Empty if the routine ended before its first wait.
  return handle ? handle : RoutineHandle();
}

/// Whether one of the objects whose member functions it is made of has died.
static bool IsOrphaned(const Promise& top) {
  for (auto part = top.innermost; part; part = part.promise().outer)
    if (Slots::IsLost(part.promise().self)) return true;
  return false;
}

/// Logs the exception being handled as that of a routine.
static void Failed(Handle host) {
  const auto* object = dynamic_cast<const Object*>(Slots::Find(host));
  Log::Exception(object ? Text("A routine of ", object->Type().name) : "A routine", object);
}

void Routines::GoOn(std::size_t index) {
  const Routine::Frame frame = running[index].frame;
  Promise& top = frame.promise();
  if (IsOrphaned(top)) return Finish(index);

  // A frame can't be destroyed while it runs, so Stop and StopAll then only set `stopped`, and
  // GoOn finishes it afterwards.
  running[index].inStretch = true;
  ++depth;
  const auto* host = static_cast<const Behaviour*>(Slots::Find(running[index].host));
  const Component* const outer = std::exchange(Messenger::running, host);
  top.innermost.resume();
  Messenger::running = outer;
  --depth;
  // Looked up only now: the stretch may have started other routines and so moved the list's
  // memory.
  Running& now = running[index];
  now.inStretch = false;
  if (top.failure) {
    try {
      std::rethrow_exception(top.failure);
    } catch (...) {
      Failed(now.host);
    }
  }
  if (now.stopped || frame.done()) return Finish(index);
  now.wait = top.wait;
  now.due = top.due;
  now.since = Time::frameCount;
  // Stopping doesn't count down, so the number may be too high; that costs just a vain pass.
  waitingForStep += now.wait == Promise::kFixedStep;
  waitingForEnd += now.wait == Promise::kFrameEnd;
}

void Routines::Finish(std::size_t index) {
  // Emptied before destroying, since destructors in the frame may call back into the list.
  const Routine::Frame frame = std::exchange(running[index].frame, {});
  holes = true;
  if (frame) frame.destroy();
}

void Routines::Stop(RoutineHandle routine) {
  Promise* promise = routine.Get();
  if (!promise) return;
  const auto frame = Routine::Frame::from_promise(*promise);
  for (std::size_t i = 0; i < running.size(); ++i) {
    if (running[i].frame != frame) continue;
    if (running[i].inStretch)
      running[i].stopped = true;
    else
      Finish(i);
    return;
  }
}

void Routines::StopAll(const Behaviour& host) {
  for (std::size_t i = 0; i < running.size(); ++i) {
    if (running[i].host != host.Id() || !running[i].frame) continue;
    if (running[i].inStretch)
      running[i].stopped = true;
    else
      Finish(i);
  }
}

void Routines::RunAfterUpdate() {
  const double time = Time::time, unscaled = Time::unscaledTime;
  const int frame = Time::frameCount;
  for (std::size_t i = 0, end = running.size(); i < end; ++i) {
    const Running& routine = running[i];
    // A wait begun in this frame isn't checked before the next, even Seconds(0).
    if (routine.since == frame || !routine.frame || routine.inStretch) continue;
    bool due = false;
    switch (routine.wait) {
      case Promise::kFrame:
        due = true;
        break;
      case Promise::kGameTime:
        due = time >= routine.due;
        break;
      case Promise::kRealTime:
        due = unscaled >= routine.due;
        break;
      case Promise::kCondition: {
        const Promise& top = routine.frame.promise();
        try {
          // An orphan counts as due without its condition being asked, which might use the dead
          // object; GoOn then ends it.
          due = IsOrphaned(top) || top.condition(top.context);
        } catch (...) {
          Failed(routine.host);
          Finish(i);
        }
        break;
      }
      case Promise::kFixedStep:
      case Promise::kFrameEnd:
        break;
    }
    // The condition may have stopped its own routine.
    if (due && running[i].frame) GoOn(i);
  }
  Sweep();
}

void Routines::RunWaitingFor(Promise::Wait wait) {
  std::size_t& waiting = wait == Promise::kFixedStep ? waitingForStep : waitingForEnd;
  if (!waiting) return;
  // Reset before the loop, because GoOn counts those that wait for the same again.
  waiting = 0;
  for (std::size_t i = 0, end = running.size(); i < end; ++i)
    if (running[i].frame && running[i].wait == wait && !running[i].inStretch) GoOn(i);
  Sweep();
}

void Routines::Sweep() {
  if (!holes || depth) return;
  std::erase_if(running, [](const Running& routine) { return !routine.frame; });
  holes = false;
}

}  // namespace engine
