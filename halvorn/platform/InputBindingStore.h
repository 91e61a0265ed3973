#pragma once

#include "engine/input/InputDataStore.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Keeps the player's own bindings from one start to the next, in the file `bindings.json`.
class InputBindingStore : public InputDataStore {
 public:
  /// Reads the file again. One that can't be read is set aside and the bindings stay as they are.
  void Load() override;

 protected:
  void Awake() override { Load(); }

 private:
  TYPE(InputBindingStore, InputDataStore)
};

}  // namespace halvorn
