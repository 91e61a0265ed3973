/*
 * Queues loading work in the static LoadingTaskQueue and lets world frames carry it out, reading
 * the order from the letters that Loader's callbacks append to its notes. The first task stops
 * game time and the end of the queue restores it, so waits must run on real time. Tasks that
 * throw, overrun their limit or are held by a pause are covered too.
 */
#include "halvorn/core/LoadingTaskQueue.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/AsyncOperation.h"

namespace halvorn {
namespace {

using Queue = LoadingTaskQueue;

struct Loader : Tracked {
  void A() {
    notes += 'a';
    // Added from inside a running callback, so C has to come before tasks that were already
    // waiting.
    Queue::AddCallback(Bind<&Loader::C>(this));
  }
  void B() { notes += 'b'; }
  void C() { notes += 'c'; }
  void Fail() { throw std::runtime_error("out of clay"); }
  bool IsBusy() { return busy; }
  bool FailToTell() { throw std::runtime_error("no idea"); }
  std::string Status() { return status; }
  std::string FailToSay() { throw std::runtime_error("speechless"); }
  void OnFinished() { notes += '.'; }
  void OnStarted() {
    notes += '(';
    // The limit keeps the test finite should adding a task here announce another start.
    if (notes.size() < 5) Queue::AddCallback(Bind<&Loader::C>(this));
  }

  std::string notes, status;
  bool busy = true;
};

class LoadingTaskQueueTest : public testing::Test {
 protected:
  World world;
  LogCapture log;
  Loader loader;
};

TEST_F(LoadingTaskQueueTest, RunsWhatACallbackAddsNext) {
  Queue::LoadingFinished.AddListener(Bind<&Loader::OnFinished>(&loader));
  Queue::AddCallback(Bind<&Loader::A>(&loader));
  Queue::AddCallback(Bind<&Loader::B>(&loader));
  EXPECT_EQ(Time::timeScale, 0);
  world.Step();
  // The first step runs no callback yet.
  EXPECT_EQ(loader.notes, "");
  world.Run(0.1f);
  // A runs and adds C, which goes ahead of the waiting B, and the full stop marks the finish.
  EXPECT_EQ(loader.notes, "acb.");
  EXPECT_EQ(Time::timeScale, 1);
  EXPECT_FALSE(Queue::IsLoading());
  EXPECT_FALSE(Queue::HasTasks());
}

TEST_F(LoadingTaskQueueTest, BeginsOnceForWhoAddsATaskAsItBegins) {
  Queue::QueueStarted.AddListener(Bind<&Loader::OnStarted>(&loader));
  Queue::AddCallback(Bind<&Loader::B>(&loader));
  world.Run(0.1f);
  // One bracket means one start, although the listener itself added a task.
  EXPECT_EQ(loader.notes, "(bc");
}

TEST_F(LoadingTaskQueueTest, DoesInstantTasksInOneFrame) {
  for (int i = 0; i < 3; ++i) Queue::AddInstant(Bind<&Loader::B>(&loader));
  world.Step();
  EXPECT_EQ(loader.notes, "bbb");
}

TEST_F(LoadingTaskQueueTest, GoesOnAfterWhateverFails) {
  Queue::AddCallback(Bind<&Loader::Fail>(&loader));
  Queue::AddWaitWhile("Clay", Bind<&Loader::FailToTell>(&loader), 100);
  Queue::AddStatus(Bind<&Loader::FailToSay>(&loader), 100);
  Queue::AddCallback(Bind<&Loader::B>(&loader));
  world.Run(0.2f);
  // A condition that throws ends its wait at once. Otherwise B would be stuck behind limits of 100
  // s.
  EXPECT_EQ(loader.notes, "b");
  EXPECT_TRUE(log.Contains("out of clay"));
  EXPECT_TRUE(log.Contains("speechless"));
}

TEST_F(LoadingTaskQueueTest, WaitsInRealTime) {
  const auto operation = std::make_shared<AsyncOperation>();
  loader.status = "Digging";
  Queue::AddDelay(0.5);
  // The delay of 0.5 s comes first, so the limit of 1 s is reached at about 1.5 s: not yet at 1.45
  // s, but surely at 1.75 s.
  Queue::AddWaitWhile("Busy", Bind<&Loader::IsBusy>(&loader), 1);
  const auto status = Queue::AddStatus(Bind<&Loader::Status>(&loader), 100);
  const auto load = Queue::AddOperation(operation, 0);
  world.Run(0.45f);
  EXPECT_FALSE(log.Contains("Busy"));
  world.Run(1);
  EXPECT_FALSE(log.Contains("not over"));
  world.Run(0.3f);
  EXPECT_TRUE(log.Contains("\"Busy\" is not over"));
  EXPECT_EQ(status->Name(), "Digging");
  loader.status = "";
  world.Run(0.1f);
  // A finished task leaves its reference empty, while the load still waits for its operation.
  EXPECT_FALSE(status);
  EXPECT_TRUE(load);

  Queue::paused = true;
  // The operation is done, but a paused queue does not take note of it until it is released.
  operation->isDone = true;
  world.Run(0.1f);
  EXPECT_TRUE(Queue::HasTasks());
  Queue::paused = false;
  world.Run(0.1f);
  EXPECT_FALSE(Queue::HasTasks());
}

}  // namespace
}  // namespace halvorn
