#pragma once

#include "engine/input/InputDataStore.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Keeps what the player has bound himself from one start to the next.
class InputBindingStore : public InputDataStore {
 public:
  /// Reads them again. What was never bound, or can't be read, stays as it is.
  void Load() override;

 protected:
  void Awake() override { Load(); }
  void OnApplicationQuit() override;

 private:
  TYPE(InputBindingStore, InputDataStore)
};

}  // namespace halvorn
