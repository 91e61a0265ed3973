#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/Delegate.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Reads and writes files, each in the order in which it was asked to. Writes run on a thread, so
/// that saving never holds up a frame. After its end, while the game closes, both are done at once.
class BackgroundWorker : public Behaviour {
 public:
  BackgroundWorker();

  /// Reads run on a thread too, and so do their callbacks. Otherwise a read, with its callback, is
  /// done when EnqueueRead returns, unless that was called from the callback of another read.
  bool threaded = false;

  // Called on the main thread when there is something to do, and when all is done.
  Delegate<void()> writeStarted, writesDrained;
  Delegate<void()> readStarted, readsDrained;

  static Ref<BackgroundWorker> Instance() { return *instance_; }
  /// On an object of its own that survives scene changes; there is only one.
  static void Create();

  /// Calls `callback(read(path))`, and then `followUp` in the next frame. When the read fails,
  /// there is no callback, but a line in the log.
  template <class Read, class Callback>
  static bool EnqueueRead(std::string path, Read read, Callback callback,
                          Delegate<void()> followUp = {}) {
    return AddRead(MakeItem(
        std::move(path), [=](const std::string& path) { callback(read(path)); }, followUp));
  }
  /// Calls `write(path, content)`, on a thread, and then `followUp` in a later frame. It takes the
  /// place of an earlier one that still waits to write there and has no follow-up.
  template <class Content, class Write>
  static bool EnqueueWrite(std::string path, Content content, Write write,
                           Delegate<void()> followUp = {}) {
    return AddWrite(MakeItem(
        std::move(path),
        [content = std::move(content), write](const std::string& path) { write(path, content); },
        followUp));
  }
  /// Waits until everything is on disk.
  static void FinishWrites();
  /// Something couldn't be written whose path begins so, and nobody has tried again since then.
  static bool HasFailedWrites(std::string_view pathBegin = {});

  /// In the next frame; none does nothing. May be called from any thread.
  void PostToMainThread(Delegate<void()> action);

 protected:
  void Update() override;
  void OnDestroy() override;

 private:
  struct WorkItem {
    virtual ~WorkItem() = default;
    virtual void Execute() = 0;
    std::string path;
    Delegate<void()> followUp;
  };
  template <class Work>
  static std::unique_ptr<WorkItem> MakeItem(std::string path, Work work,
                                            Delegate<void()> followUp) {
    struct Item : WorkItem {
      explicit Item(Work work) : work(std::move(work)) {}
      void Execute() override { work(path); }
      Work work;
    };
    auto item = std::make_unique<Item>(std::move(work));
    item->path = std::move(path);
    item->followUp = followUp;
    return item;
  }

  struct Queue;
  struct State;
  static bool AddRead(std::unique_ptr<WorkItem> item);
  static bool AddWrite(std::unique_ptr<WorkItem> item);
  void Add(Queue& queue, std::unique_ptr<WorkItem> item, bool onThread);
  void WorkOff(Queue& queue);
  static bool Do(WorkItem& item);  ///< false when it failed

  static inline Static<Ref<BackgroundWorker>> instance_;
  std::shared_ptr<State> state_;

  TYPE(BackgroundWorker, Behaviour)
};

}  // namespace halvorn
