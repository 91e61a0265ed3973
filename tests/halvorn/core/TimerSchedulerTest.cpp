/*
 * Schedules callbacks on small counting bells and lets world time pass to see when, how often and
 * in what order they ring. Callbacks that throw, cancel themselves, schedule anew or lose their
 * owner must not upset the others. The later tests cover the limit on calls per frame and the
 * handle through which a callback is paused, hurried or cancelled.
 */
#include "halvorn/core/TimerScheduler.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"

namespace halvorn {
namespace {

struct Bell : Tracked {
  void Ring() { ++rung; }
  void RingTimes(int times) { rung += times; }
  void Break() {
    Ring();
    throw std::runtime_error("cracked");
  }
  void RingAndCancel() {
    Ring();
    handle.Cancel();
  }
  void RingAgainLater() {
    Ring();
    // The handle still stands for the running repetition. Giving it to a new callback ends that
    // repetition, so this bell rings twice in all and not forever.
    TimerScheduler::Schedule(0, Bind<&Bell::Ring>(this), &handle);
  }

  int rung = 0;
  ScheduledCallbackHandle handle;
};

TEST(TimerScheduler, CallsOnceRepeatedlyAndWithAnArgument) {
  World world;
  Bell once, thrice, endless, loud;
  TimerScheduler::Schedule(0.95f, Bind<&Bell::Ring>(&once));
  // Rings at about 0.95, 1.45 and 1.95 s, and then no more.
  TimerScheduler::ScheduleRepeating(0.95f, Bind<&Bell::Ring>(&thrice), 3, 0.5f);
  TimerScheduler::ScheduleRepeating(0.45f, Bind<&Bell::Ring>(&endless), 0);
  TimerScheduler::ScheduleWithArgument(0.95f, Bind<&Bell::RingTimes>(&loud), 7);
  EXPECT_EQ(TimerScheduler::DescribeAt(3), "RingTimes(7)");

  world.Run(0.9f);
  EXPECT_EQ(once.rung + thrice.rung + loud.rung, 0);
  world.Run(0.1f);
  EXPECT_EQ(once.rung, 1);
  EXPECT_EQ(thrice.rung, 1);
  EXPECT_EQ(loud.rung, 7);
  world.Run(9);
  EXPECT_EQ(once.rung, 1);
  EXPECT_EQ(thrice.rung, 3);
  EXPECT_GT(endless.rung, 18);
}

TEST(TimerScheduler, GoesOnWhateverACallbackDoes) {
  World world;
  LogCapture log;
  Bell older, broken, cancelling, again;
  TimerScheduler::Schedule(0, Bind<&Bell::Ring>(&older));
  TimerScheduler::ScheduleRepeating(0, Bind<&Bell::Break>(&broken), 2);
  TimerScheduler::ScheduleRepeating(0, Bind<&Bell::RingAndCancel>(&cancelling), 0,
                                    &cancelling.handle);
  TimerScheduler::ScheduleRepeating(0, Bind<&Bell::RingAgainLater>(&again), 0, &again.handle);
  {
    // This bell dies before the first step, so its callback must be dropped without touching it.
    Bell gone;
    TimerScheduler::Schedule(0, Bind<&Bell::Ring>(&gone));
  }
  world.Step();
  EXPECT_EQ(older.rung, 1);
  EXPECT_EQ(broken.rung, 1);
  EXPECT_TRUE(log.Contains("cracked"));
  world.Run(1);
  // The exception used up one of the two calls but did not end the repetition.
  EXPECT_EQ(broken.rung, 2);
  EXPECT_EQ(cancelling.rung, 1);
  EXPECT_EQ(again.rung, 2);
  EXPECT_EQ(TimerScheduler::Counts().pending, 0);
}

TEST(TimerScheduler, SpreadsAFloodOverFrames) {
  World world;
  Bell bell, early;
  TimerScheduler::Schedule(0, Bind<&Bell::Ring>(&early));
  for (int i = 0; i < 599; ++i) TimerScheduler::Schedule(0, Bind<&Bell::Ring>(&bell));
  world.Step();
  // At most 500 of the 600 due callbacks run in one frame. The one scheduled first is among those
  // left over, so order of scheduling is no promise.
  EXPECT_EQ(bell.rung, 500);
  EXPECT_EQ(early.rung, 0);
  world.Step();
  EXPECT_EQ(bell.rung, 599);
  EXPECT_EQ(early.rung, 1);
}

TEST(ScheduledCallbackHandle, StandsForOneCallbackAtATime) {
  World world;
  Bell first, second;
  ScheduledCallbackHandle handle;
  EXPECT_FALSE(handle.IsValid());
  handle.Cancel();
  TimerScheduler::Schedule(0.1f, Bind<&Bell::Ring>(&first), &handle);
  // Reusing the handle cancels the callback it stood for, which is why the first bell stays
  // silent.
  TimerScheduler::ScheduleRepeating(2, Bind<&Bell::Ring>(&second), 3, 1, &handle);
  // The first call is 2 s away and two more follow 1 s apart: 2 + 1 + 1 = 4.
  EXPECT_FLOAT_EQ(handle.TotalTimeLeft(), 4);
  EXPECT_FLOAT_EQ(handle.TotalDuration(), 5);
  world.Run(1);
  EXPECT_EQ(first.rung, 0);
  EXPECT_NEAR(handle.Elapsed(), 1, 0.01f);

  // Among so many that each is only seen now and then, a pause still lasts.
  Bell others;
  for (int i = 0; i < 2000; ++i) TimerScheduler::Schedule(60, Bind<&Bell::Ring>(&others));
  handle.SetPaused(true);
  world.Run(3);
  handle.SetPaused(false);
  EXPECT_EQ(second.rung, 0);
  // One of the 2 s had passed before the pause, and the 3 s of pause took nothing from the other.
  EXPECT_NEAR(handle.TimeLeft(), 1, 0.02f);

  // After this call the bell rings within 0.1 s, although about 1 s was left.
  handle.StampNow();
  world.Run(0.1f);
  EXPECT_EQ(second.rung, 1);
  const ScheduledCallbackHandle old = handle;
  handle.Cancel();
  // Copies of a handle stand for the same callback, so cancelling through one invalidates the
  // other. A callback scheduled later does not revive the old copy.
  EXPECT_FALSE(old.IsValid());
  world.Run(1);
  TimerScheduler::Schedule(9, Bind<&Bell::Ring>(&second), &handle);
  EXPECT_FALSE(old.IsValid());
}

}  // namespace
}  // namespace halvorn
