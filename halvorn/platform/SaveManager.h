#pragma once

#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/platform/GameOptions.h"

namespace halvorn {

/// Owns what the player has reached and set.
class SaveManager : public SingletonBehaviour<SaveManager> {
 public:
  GameOptions options;

 protected:
  void Awake() override;

 private:
  void OnOptionsLoaded(const GameOptions* loaded);

  TYPE(SaveManager, SingletonBehaviour<SaveManager>)
};

}  // namespace halvorn
