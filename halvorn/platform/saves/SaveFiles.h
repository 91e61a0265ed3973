#pragma once

#include <optional>
#include <string>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/FileStorage.h"
#include "halvorn/platform/store/PlatformService.h"

namespace halvorn {

/// Everything that outlives a run is read and written through this: plain records (RECORD, without
/// references), by name.
class SaveFiles : public SingletonBehaviour<SaveFiles> {
 public:
  /// There from the moment SaveFiles wakes.
  static PlatformService& Platform() { return *Service(); }

  static constexpr int kSlots = 3;        ///< profiles that a player can have
  static inline Static<int> CurrentSlot;  ///< the one in use

  /// Stores a copy of the record as it is now, a moment later. Costs no more than the copy.
  template <class T>
  static void WriteAsync(const std::string& name, const T& record, Delegate<void()> followUp = {}) {
    BackgroundWorker::EnqueueWrite(
        name + kExtension, record,
        [service = Service()](const std::string& file, const T& copy) {
          Write(*service, file, KindOf<T>(), &copy);
        },
        followUp);
  }
  template <class T>
  static void WriteSlot(const std::string& name, const T& record, int slot) {
    WriteAsync(FileStorage::SlotFileName(slot) + name, record);
  }

  /// Calls back with the record, as `const T*`, or with null when there is none that can be read.
  /// That happens before it returns, unless it is itself called by such a callback.
  template <class T, class Callback>
  static void ReadAsync(const std::string& name, Callback callback) {
    BackgroundWorker::FinishWrites();
    BackgroundWorker::EnqueueRead(
        name + kExtension,
        [service = Service()](const std::string& file) {
          std::optional<T> record(std::in_place);
          if (!service->Read(file, KindOf<T>(), &*record)) record.reset();
          return record;
        },
        [callback](const std::optional<T>& record) { callback(record ? &*record : nullptr); });
  }
  /// The record of a profile; below 0 of the one in use.
  template <class T, class Callback>
  static void ReadSlotAsync(const std::string& name, Callback callback, int slot = -1) {
    ReadAsync<T>(InSlot(name, slot), callback);
  }

  /// Waits until all of a profile is on disk. False when it isn't, and then the player is told.
  static bool IsStored(int slot);

  static void Delete(const std::string& name);
  static void DeleteSlotFile(const std::string& name, int slot = -1) { Delete(InSlot(name, slot)); }

 protected:
  void Awake() override;

 private:
  static constexpr const char* kExtension = ".json";

  static const std::shared_ptr<PlatformService>& Service();
  /// Tells the player when it fails.
  static void Write(PlatformService& service, const std::string& file, const Kind& kind,
                    const void* record);
  static std::string InSlot(const std::string& name, int slot);

  static inline Static<std::shared_ptr<PlatformService>> service_;

  TYPE(SaveFiles, SingletonBehaviour<SaveFiles>)
};

}  // namespace halvorn
