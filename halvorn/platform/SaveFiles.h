#pragma once

#include <memory>

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/PlatformService.h"

namespace halvorn {

/// Everything that outlives a run is read and written through this.
class SaveFiles : public SingletonBehaviour<SaveFiles> {
 public:
  /// There from the moment SaveFiles wakes.
  static PlatformService& Platform() { return **platform_; }

  static inline Static<int> CurrentSlot;  ///< the profile in use

 protected:
  void Awake() override;

 private:
  static inline Static<std::shared_ptr<PlatformService>> platform_;

  TYPE(SaveFiles, SingletonBehaviour<SaveFiles>)
};

}  // namespace halvorn
