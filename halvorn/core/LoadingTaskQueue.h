#pragma once

#include <memory>
#include <string>
#include <vector>

#include "halvorn/core/PersistentSingletonBehaviour.h"
#include "halvorn/core/events/GameEventChannel.h"

namespace engine {
class AsyncOperation;
}

namespace halvorn {

/// A step of loading. When what it waits for is over it calls back and makes way for the next.
/// Times are seconds of real time.
struct LoadingTask : Tracked {
  Delegate<void()> onComplete;
  std::string name;
  bool instant = false;    ///< the next one begins in the same frame
  double minDuration = 0;  ///< it takes at least so long

  // What it waits for; only the first of these that is there.
  Delegate<std::string()> statusProvider;  ///< until its text is empty; the text becomes the name
  std::shared_ptr<AsyncOperation> asyncOperation;
  Delegate<bool()> waitCondition;  ///< while it is true
  /// Longer it doesn't wait. 0 gives an operation all the time it needs.
  double timeout = 0;

  std::string Name() const;      ///< or that of its callback
  std::string ToString() const;  ///< for the log

 private:
  friend class LoadingTaskQueue;
  double begun_ = -1;                                    ///< when it was first looked at
  std::vector<std::unique_ptr<LoadingTask>> followUps_;  ///< added by its callback
};

/// Loads in steps, one after the other, while the game's time stands still:
///
///   LoadingTaskQueue::AddOperation(SceneManager::LoadSceneAsync("hall"), 60);
///   LoadingTaskQueue::AddNamed("Lights", Bind<&Hall::SwitchOn>(this));
///
/// What a task's callback adds comes next, before the tasks that wait already.
class LoadingTaskQueue : public PersistentSingletonBehaviour<LoadingTaskQueue> {
 public:
  static inline GameEventChannel<Ref<LoadingTask>> TaskChanged;  ///< the first one, every frame
  static inline GameEventChannel<> QueueStarted;                 ///< a first task was added
  static inline GameEventChannel<> LoadingStarted;
  static inline GameEventChannel<> LoadingFinished;

  static inline Static<bool> paused;   ///< no task goes on
  static inline Static<bool> verbose;  ///< tells the log of every new task

  static Ref<LoadingTask> AddInstant(Delegate<void()> onComplete, std::string name = "");
  static Ref<LoadingTask> AddNamed(std::string name, Delegate<void()> onComplete);
  static Ref<LoadingTask> AddCallback(Delegate<void()> onComplete);
  static Ref<LoadingTask> AddDelay(double seconds);
  static Ref<LoadingTask> AddOperation(std::shared_ptr<AsyncOperation> operation, double timeout);
  static Ref<LoadingTask> AddStatus(Delegate<std::string()> statusProvider, double timeout);
  static Ref<LoadingTask> AddWaitWhile(std::string name, Delegate<bool()> waitCondition,
                                       double timeout);
  /// Gives the task, which lives until it is over; none once the game is ending.
  static Ref<LoadingTask> Enqueue(std::unique_ptr<LoadingTask> task);

  static bool HasTasks();
  static bool IsLoading() { return isLoading_; }

 protected:
  void Awake() override;
  void Update() override;

 private:
  static bool IsWaiting(LoadingTask& task);
  void Complete();

  static inline Static<bool> isLoading_;
  std::vector<std::unique_ptr<LoadingTask>> tasks_;
  Ref<LoadingTask> currentTask_;  ///< the one whose callback runs
  bool skipNextUpdate_ = false;

  TYPE(LoadingTaskQueue, PersistentSingletonBehaviour<LoadingTaskQueue>)
};

}  // namespace halvorn
