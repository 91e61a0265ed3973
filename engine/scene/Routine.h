#pragma once

#include <coroutine>
#include <exception>
#include <memory>
#include <type_traits>
#include <utility>

#include "engine/base/Tracked.h"

namespace engine {

class AsyncOperation;

// What a routine can wait for: `co_await Seconds(2);`
struct NextFrame {};
struct Seconds {  ///< of game time; 0 goes on in the next frame
  explicit Seconds(float length) : length(length) {}
  float length;
};
struct RealSeconds {
  explicit RealSeconds(float length) : length(length) {}
  float length;
};
struct FixedStep {};   ///< after the next physics step
struct EndOfFrame {};  ///< after drawing
template <class Condition>
struct Until {  ///< asked once a frame, from the next frame on
  explicit Until(Condition condition) : condition(std::move(condition)) {}
  Condition condition;
};

/// A timed sequence that reads from top to bottom: a coroutine, started on a component with
/// StartCoroutine. It ends when it is stopped, when its host's object is deactivated or destroyed,
/// or when the object whose member function it is dies.
///
/// Take parameters by value: a reference does not survive the first wait. Inside a co_await
/// expression build no aggregate with braces; g++ 12 destroys it twice.
class Routine {
 public:
  struct promise_type;
  using Frame = std::coroutine_handle<promise_type>;

  explicit Routine(Frame frame) : frame_(frame) {}
  Routine(Routine&& other) noexcept : frame_(std::exchange(other.frame_, {})) {}
  Routine& operator=(Routine&&) = delete;
  ~Routine() {
    if (frame_) frame_.destroy();
  }

 private:
  friend class Routines;
  Frame frame_;
};

/// A started routine. Copies mean the same one; it may have ended long ago.
using RoutineHandle = Ref<Routine::promise_type>;

struct Routine::promise_type : Tracked {
  enum Wait : std::uint8_t { kFrame, kGameTime, kRealTime, kFixedStep, kFrameEnd, kCondition };

  promise_type() = default;
  /// For member functions: the object they belong to. g++ 12 takes a reference for its type.
  template <class Self, class... Arguments>
  requires std::is_convertible_v < std::remove_reference_t<Self>
  *, const Tracked* > explicit promise_type(Self& self, Arguments&&...) : self(self.Id()) {}

  Handle self;
  promise_type* top = this;  ///< the routine that was started; the one that waits for the engine
  Frame outer;               ///< the one that goes on after this
  std::exception_ptr failure;

  // Of the top one: what the innermost is waiting for.
  Frame innermost = Frame::from_promise(*this);
  Wait wait = kFrame;
  double due = 0;
  bool (*condition)(void* context) = nullptr;
  void* context = nullptr;

  Routine get_return_object() { return Routine(Frame::from_promise(*this)); }
  std::suspend_always initial_suspend() noexcept { return {}; }
  void return_void() {}
  void unhandled_exception() { failure = std::current_exception(); }

  struct Final {
    bool await_ready() noexcept { return false; }
    std::coroutine_handle<> await_suspend(Frame frame) noexcept;
    void await_resume() noexcept {}
  };
  Final final_suspend() noexcept { return {}; }

  std::suspend_always await_transform(NextFrame) { return For(kFrame, 0); }
  std::suspend_always await_transform(Seconds wait) { return For(kGameTime, wait.length); }
  std::suspend_always await_transform(RealSeconds wait) { return For(kRealTime, wait.length); }
  std::suspend_always await_transform(FixedStep) { return For(kFixedStep, 0); }
  std::suspend_always await_transform(EndOfFrame) { return For(kFrameEnd, 0); }

  template <class Condition>
  struct Asking {
    promise_type& top;
    Condition condition;
    bool await_ready() { return false; }
    void await_suspend(Frame) {
      top.wait = kCondition;
      top.context = &condition;
      top.condition = [](void* context) { return bool((*static_cast<Condition*>(context))()); };
    }
    void await_resume() {}
  };
  template <class Condition>
  Asking<Condition> await_transform(Until<Condition> until) {
    return {*top, std::move(until.condition)};
  }
  auto await_transform(RoutineHandle other) {
    return await_transform(Until([other] { return !other; }));
  }
  /// Waits until a load has ended.
  std::suspend_always await_transform(std::shared_ptr<AsyncOperation> operation);

  struct Inner {
    promise_type& outer;
    Routine routine;
    bool await_ready() { return false; }
    Frame await_suspend(Frame frame);
    void await_resume();
  };
  Inner await_transform(Routine routine) { return {*this, std::move(routine)}; }

 private:
  std::suspend_always For(Wait wait, float seconds);
  std::shared_ptr<AsyncOperation> operation_;
};

}  // namespace engine
