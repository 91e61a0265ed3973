/*
 * Works off two queues of file work, one for reads and one for writes, each with at most one
 * thread at a time. Add starts a thread when its queue was empty, WorkOff runs items until none is
 * left, and then the thread ends. Callbacks for the main thread gather in a list that Update
 * empties. One lock guards the queues, that list and the failed paths, and it is never held while
 * an item or a callback runs.
 */
#include "halvorn/platform/saves/BackgroundWorker.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <system_error>
#include <thread>

#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(BackgroundWorker)

struct BackgroundWorker::Queue {
  // References to the worker's own members, so callbacks that are set after construction are seen
  // too.
  const Delegate<void()>& started;
  const Delegate<void()>& drained;
  std::deque<std::unique_ptr<WorkItem>> items{};  ///< the first one is running
  std::thread thread{};
};

struct BackgroundWorker::State {
  explicit State(const BackgroundWorker& worker)
      : reads{worker.readStarted, worker.readsDrained},
        writes{worker.writeStarted, worker.writesDrained} {}

  std::mutex lock;  ///< of all that follows
  std::condition_variable writesFinished;
  std::deque<Delegate<void()>> mainThreadActions;
  std::set<std::string> failedWrites;  ///< by path
  Queue reads, writes;
};

BackgroundWorker::BackgroundWorker() : state_(std::make_shared<State>(*this)) {}

void BackgroundWorker::Create() {
  if (Instance()) return;  // two would write the same file at once
  const auto object = GameObject::Create("BackgroundWorker");
  instance_ = object->AddComponent<BackgroundWorker>();
  DontDestroyOnLoad(object);
}

bool BackgroundWorker::AddRead(std::unique_ptr<WorkItem> item) {
  const auto worker = Instance();
  if (worker)
    worker->Add(worker->state_->reads, std::move(item), worker->threaded);
  else
    Do(*item);
  return true;
}

bool BackgroundWorker::AddWrite(std::unique_ptr<WorkItem> item) {
  const auto worker = Instance();
  if (!worker) {
    Do(*item);
    return true;
  }
  Queue& writes = worker->state_->writes;
  {
    std::lock_guard guard(worker->state_->lock);
    auto& items = writes.items;
    // With A being written and B, A waiting, a new A removes the waiting one and goes behind B.
    // One with a follow-up stays, since somebody waits to hear of it.
    const auto isOutdated = [&](const std::unique_ptr<WorkItem>& other) {
      return other->path == item->path && !other->followUp;
    };
    if (!items.empty())  // the first one is being written
      items.erase(std::remove_if(items.begin() + 1, items.end(), isOutdated), items.end());
  }
  worker->Add(writes, std::move(item), true);
  return true;
}

void BackgroundWorker::Add(Queue& queue, std::unique_ptr<WorkItem> item, bool onThread) {
  {
    std::lock_guard guard(state_->lock);
    queue.items.push_back(std::move(item));
    // An item stays in the queue while it runs, so a size of 1 means that nobody is at work here.
    // This also lets an item add to its own queue without joining its own thread below.
    if (queue.items.size() > 1) return;  // whoever works on the others will come to it
  }
  // Posted before the work begins, so that it comes ahead of the drained callback.
  PostToMainThread(queue.started);
  // Assigning to a thread that is still joinable would end the program.
  if (queue.thread.joinable()) queue.thread.join();  // it has nothing more to do
  if (onThread) {
    try {
      queue.thread = std::thread([this, &queue] {
        // Not the last of all: it would hardly get a turn where drawing takes every core.
        setpriority(PRIO_PROCESS, gettid(), 10);
        WorkOff(queue);
      });
      return;
    } catch (const std::system_error& error) {
      Log::Warning(Text("No thread for files: ", error.what()));
    }
  }
  // Reached for reads without a thread, and when none could be started: the caller then does the
  // work himself.
  WorkOff(queue);
}

void BackgroundWorker::WorkOff(Queue& queue) {
  for (;;) {
    std::unique_lock guard(state_->lock);
    // Refers to the item and not to its place in the deque, so others may add and erase behind it
    // while it runs unlocked.
    WorkItem& item = *queue.items.front();
    guard.unlock();
    const bool isDone = Do(item);
    PostToMainThread(item.followUp);

    guard.lock();
    if (&queue == &state_->writes) {
      if (isDone)
        state_->failedWrites.erase(item.path);
      else
        state_->failedWrites.insert(item.path);
    }
    queue.items.pop_front();
    if (!queue.items.empty()) continue;
    // Pushed directly, as PostToMainThread would take the lock that is already held here.
    // Follow-ups were posted earlier and so run first.
    if (queue.drained) state_->mainThreadActions.push_back(queue.drained);
    state_->writesFinished.notify_all();
    return;
  }
}

// Catches everything, since an exception that left a thread would end the program.
bool BackgroundWorker::Do(WorkItem& item) {
  try {
    item.Execute();
    return true;
  } catch (...) {
    Log::Error(Log::CurrentException());
    return false;
  }
}

bool BackgroundWorker::HasFailedWrites(std::string_view pathBegin) {
  const auto worker = Instance();
  if (!worker) return false;
  std::lock_guard guard(worker->state_->lock);
  return std::ranges::any_of(worker->state_->failedWrites,
                             [&](const std::string& path) { return path.starts_with(pathBegin); });
}

void BackgroundWorker::FinishWrites() {
  const auto worker = Instance();
  if (!worker) return;
  std::unique_lock guard(worker->state_->lock);
  // Must not be called from within a write: that item leaves the queue only after it returns.
  // Follow-ups may still wait for Update when this is done.
  worker->state_->writesFinished.wait(guard, [&] { return worker->state_->writes.items.empty(); });
}

void BackgroundWorker::PostToMainThread(Delegate<void()> action) {
  if (!action) return;
  std::lock_guard guard(state_->lock);
  state_->mainThreadActions.push_back(action);
}

void BackgroundWorker::Update() {
  auto& actions = state_->mainThreadActions;
  for (;;) {
    std::unique_lock guard(state_->lock);
    if (actions.empty()) return;
    const Delegate<void()> action = actions.front();
    actions.pop_front();
    // Unlocked before the call, so that an action may post or enqueue more. What it posts still
    // runs in this same loop.
    guard.unlock();
    if (action.IsAlive()) action();
  }
}

void BackgroundWorker::OnDestroy() {
  // Each join waits until its queue is empty, so nothing queued is lost. Reads come first because
  // their callbacks may still enqueue writes.
  for (Queue* queue : {&state_->reads, &state_->writes})
    if (queue->thread.joinable()) queue->thread.join();
  if (Instance() == Ref<BackgroundWorker>(this))
    instance_ = Ref<BackgroundWorker>();  // no thread may start any more
}

}  // namespace halvorn
