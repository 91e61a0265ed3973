/*
 * Works through loading tasks one after the other while the game's time stands still. Enqueue
 * stops time and raises QueueStarted for the first task; Update asks IsWaiting about the one in
 * front and calls Complete when it is over. Complete runs the callback, brings in the tasks that
 * it has added and, once the list is empty, lets time run again and raises LoadingFinished. The
 * queue owns the tasks and destroys them on completion; callers get a mere reference.
 */
#include "halvorn/core/LoadingTaskQueue.h"

#include <iterator>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/AsyncOperation.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(LoadingTaskQueue, STATICS(paused, verbose))

std::string LoadingTask::Name() const {
  if (!name.empty()) return name;
  return onComplete ? std::string(onComplete.Name()) : "Loading";
}

std::string LoadingTask::ToString() const {
  return Text("Loading task \"", Name(), "\"", instant ? ", done at once" : "");
}

Ref<LoadingTask> LoadingTaskQueue::AddInstant(Delegate<void()> onComplete, std::string name) {
  auto task = std::make_unique<LoadingTask>();
  task->onComplete = onComplete;
  task->name = std::move(name);
  task->instant = true;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::AddNamed(std::string name, Delegate<void()> onComplete) {
  auto task = std::make_unique<LoadingTask>();
  task->name = std::move(name);
  task->onComplete = onComplete;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::AddCallback(Delegate<void()> onComplete) {
  return AddNamed("", onComplete);
}

Ref<LoadingTask> LoadingTaskQueue::AddDelay(double seconds) {
  auto task = std::make_unique<LoadingTask>();
  task->minDuration = seconds;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::AddOperation(std::shared_ptr<AsyncOperation> operation,
                                                double timeout) {
  auto task = std::make_unique<LoadingTask>();
  task->asyncOperation = std::move(operation);
  task->timeout = timeout;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::AddStatus(Delegate<std::string()> statusProvider,
                                             double timeout) {
  auto task = std::make_unique<LoadingTask>();
  task->statusProvider = statusProvider;
  task->timeout = timeout;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::AddWaitWhile(std::string name, Delegate<bool()> waitCondition,
                                                double timeout) {
  auto task = std::make_unique<LoadingTask>();
  task->name = std::move(name);
  task->waitCondition = waitCondition;
  task->timeout = timeout;
  return Enqueue(std::move(task));
}

Ref<LoadingTask> LoadingTaskQueue::Enqueue(std::unique_ptr<LoadingTask> task) {
  const auto queue = Instance();
  // Without a queue the task is dropped, and its callback doesn't run.
  if (!queue) return {};
  const Ref<LoadingTask> added = task.get();
  if (queue->currentTask_) {
    queue->currentTask_->followUps_.push_back(std::move(task));
  } else {
    queue->tasks_.push_back(std::move(task));
    if (queue->tasks_.size() == 1) {
      // The next Update first announces the task, so one that isn't instant does its work a frame
      // later.
      queue->skipNextUpdate_ = true;
      Time::timeScale = 0;
      QueueStarted.Raise();
    }
  }
  if (*verbose) Log::Info(Text(added->ToString(), " is added"));
  return added;
}

bool LoadingTaskQueue::HasTasks() {
  const auto queue = Instance();
  return queue && !queue->tasks_.empty();
}

void LoadingTaskQueue::Awake() {
  PersistentSingletonBehaviour::Awake();
  isLoading_ = false;
}

void LoadingTaskQueue::Update() {
  bool goesOn = true;
  if (!tasks_.empty()) Time::timeScale = 0;  // a menu that closes meanwhile lets it go on
  while (goesOn && !tasks_.empty()) {
    if (!std::exchange(skipNextUpdate_, false)) {
      if (!std::exchange(*isLoading_, true)) {
        Log::Info("Loading begins");
        LoadingStarted.Raise();
      }
      if (*paused) return;
      LoadingTask& task = *tasks_.front();
      // Scaled time stands still here. Once a task has begun, this clock runs on even while the
      // queue is paused.
      const double now = Time::unscaledTime;
      if (task.begun_ < 0) task.begun_ = now;
      // Asked even before the least duration is over, so that a status provider can renew the
      // name.
      const bool isWaiting = IsWaiting(task);
      if (now < task.begun_ + task.minDuration) return;
      // Complete destroys `task`, so it must not be used below.
      if (!isWaiting) Complete();
      goesOn = !isWaiting;
    }
    if (tasks_.empty()) return;
    // Raised again while the front task keeps waiting, which passes a changed status on. An
    // instant task then follows in the same frame, another one in the next.
    TaskChanged.Raise(tasks_.front().get());
    goesOn = goesOn && tasks_.front()->instant;
  }
}

bool LoadingTaskQueue::IsWaiting(LoadingTask& task) {
  // An exception leaves this false: a task that fails counts as over and doesn't block the queue.
  bool isWaiting = false;
  try {
    if (task.statusProvider) {
      std::string status = task.statusProvider();
      isWaiting = !status.empty();
      if (isWaiting) task.name = std::move(status);
    } else if (task.asyncOperation) {
      isWaiting = !task.asyncOperation->isDone;
    } else if (task.waitCondition) {
      isWaiting = task.waitCondition();
    }
  } catch (...) {
    Log::Exception(task.ToString());
  }
  // A timeout of 0 means no limit for an operation, but for a status or condition it ends the wait
  // as soon as the clock has moved on. Begun at 10 with a timeout of 5, a task may still wait at
  // 15, but no longer after it.
  const bool isLimited = task.timeout > 0 || !task.asyncOperation;
  if (!isWaiting || !isLimited || Time::unscaledTime <= task.begun_ + task.timeout)
    return isWaiting;
  Log::Info(Text(task.ToString(), " is not over after ", task.timeout, " s; loading goes on"));
  return false;
}

void LoadingTaskQueue::Complete() {
  // While this is set, Enqueue hands new tasks to the running one and leaves the list alone.
  currentTask_ = tasks_.front().get();
  Log::Info(Text(currentTask_->ToString(), " is over"));
  try {
    if (currentTask_->onComplete.IsAlive()) currentTask_->onComplete();
  } catch (...) {
    Log::Exception(currentTask_->ToString());
  }
  currentTask_ = {};
  // Taken out before the erase destroys them with their task. They go to the front in their order:
  // with A and B queued, an A that adds X and Y leaves X, Y, B.
  auto followUps = std::move(tasks_.front()->followUps_);
  tasks_.erase(tasks_.begin());
  tasks_.insert(tasks_.begin(), std::make_move_iterator(followUps.begin()),
                std::make_move_iterator(followUps.end()));
  if (!tasks_.empty()) return;

  // Reset before the event is raised, so a handler that adds a task starts a new loading, and time
  // stays stopped for it.
  Time::timeScale = 1;
  isLoading_ = false;
  Log::Info("Loading is over");
  LoadingFinished.Raise();
}

}  // namespace halvorn
