#pragma once

/// Calls something before the program begins, from anywhere in a .cpp; so a system makes itself
/// known without being listed anywhere:
///
///   AT_START(Frame::On(Frame::kPhysics, &StepPhysics));
#define AT_START(...)                                                     \
  [[maybe_unused]] static const bool AT_START_JOIN(isDone, __COUNTER__) = \
      ((void)(__VA_ARGS__), true)
#define AT_START_JOIN(a, b) AT_START_JOIN_AGAIN(a, b)
#define AT_START_JOIN_AGAIN(a, b) a##b
